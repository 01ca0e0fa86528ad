import { expect, test } from 'vitest'
import { apiSpendCapUsdFor, chatWebSourcesEnabled, firstRunLanguage } from './settings'

test('a vendor has its own spend cap, else the common one, else the built-in one', () => {
  const byVendor = { openai: 5, deepseek: -1, moonshot: 0, minimax: Number.NaN }
  const caps = ['openai', 'deepseek', 'moonshot', 'minimax', 'constructor'].map((vendor) =>
    apiSpendCapUsdFor(7, byVendor, vendor),
  )
  expect(caps).toEqual([5, 7, 0, 7, 7])
  expect(apiSpendCapUsdFor('7', byVendor, 'deepseek')).toBe(2)
  expect(apiSpendCapUsdFor(1000, [5], '0')).toBe(1000)
  expect(apiSpendCapUsdFor(1000.01, null, 'openai')).toBe(2)
})

test('only a stored boolean turns a switch off', () => {
  expect([false, undefined, null, 'no', 0].map(chatWebSourcesEnabled)).toEqual([
    false,
    true,
    true,
    true,
    true,
  ])
})

test.each([
  ['zh_CN', 'zh'],
  [' ZH ', 'zh'],
  ['zh-Hant-TW', 'zh'],
  ['zhx', 'en'],
  ['en-GB', 'en'],
  ['', 'en'],
])('a first run with the locale "%s" shows %s', (locale, language) => {
  expect(firstRunLanguage(locale)).toBe(language)
})
