/*
 * Checks, as pure functions on fixed inputs, how addresses are planned and brought to one form,
 * and which signals are read from a page or its headers.
 */
import { expect, test } from 'vitest'
import { declaresPaywall, feedLinks, parseRefresh } from './fetch/page-signals'
import { retryAfterMs } from './network/headers'
import { canonicalSourceUrl, planSourceUrl } from './source-url'

const BASE = 'https://example.com/a/'

test('a plan keeps the trailing dot in the address only, and counts the length after trimming', () => {
  expect(planSourceUrl(' https://Example.com.:443/a?b#c ')).toEqual({
    ok: true,
    target: {
      href: 'https://example.com./a?b',
      protocol: 'https:',
      hostname: 'example.com',
      port: 443,
      path: '/a?b',
    },
  })
  expect(planSourceUrl('http://[2a00:1::1]/')).toMatchObject({ target: { literal: '2a00:1::1', port: 80 } })
  // Trimming comes first: with its two spaces this text has 2050 characters, yet it passes at
  // exactly 2048.
  expect(planSourceUrl(` ${BASE.padEnd(2048, 'x')} `).ok).toBe(true)
  expect(planSourceUrl(BASE.padEnd(2049, 'x'))).toEqual({
    ok: false,
    refusal: 'url_too_long',
    detail: '2049 > 2048',
  })
})

// Removing a parameter rewrites the query, which turns `%20` into `+`. `utm_` alone has nothing
// after the underscore, so it is no tracking parameter and the query stays untouched.
test.each([
  ['https://EXAMPLE.com./a?UTM_x=1&q=a%20b&fbclid=2#c', 'https://example.com/a?q=a+b'],
  ['https://example.com/a?q=a%20b&utm_=1', 'https://example.com/a?q=a%20b&utm_=1'],
  ['https://example.com/a?gclid=1', 'https://example.com/a'],
  ['no address', 'no address'],
])('the canonical form of %s', (href, canonical) => expect(canonicalSourceUrl(href)).toBe(canonical))

test.each([
  [`0; URL='b' c`, { delaySeconds: 0, url: `${BASE}b` }],
  ['1.5,/c', { delaySeconds: 1.5, url: 'https://example.com/c' }],
  ['30', null],
  ['1.2.3;url=b', null],
  ['0;url b', null],
])('the refresh %s', (content, refresh) => expect(parseRefresh(content, BASE)).toEqual(refresh))

test('a paywall is declared close to its key', () => {
  const values = ['": "False"', ':false', '": true', `"${' '.repeat(20)}:false`]
  expect(values.filter((value) => declaresPaywall(`"isAccessibleForFree${value}`))).toEqual(
    values.slice(0, 2),
  )
})

// The foreign feed is dropped before the count, so it takes none of the three places.
test('the first three feeds of the own origin count', () => {
  const links = ['//other.com/0', '1?a&amp;b', '2', '3', '4'].map(
    (href) => `<link rel="x Alternate" type="application/rss+xml" href="${href}">`,
  )
  expect(feedLinks(links.join(''), BASE)).toEqual([`${BASE}1?a&b`, `${BASE}2`, `${BASE}3`])
})

test('how long a site asks to wait', () => {
  const at = (ms: number) => new Date(ms).toUTCString()
  // The clock stands at 10,000 ms, so the date at 13,000 means 3000 and a past one 0. Values that
  // cannot be read give 1000, five seconds are accepted, and six are too long.
  const values = [undefined, 'soon', '1.5', ['5', '1'], '6', '9999999', at(13_000), at(0)]
  expect(values.map((value) => retryAfterMs(value, 10_000))).toEqual([
    1000,
    1000,
    1000,
    5000,
    null,
    null,
    3000,
    0,
  ])
})
