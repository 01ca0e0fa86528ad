/*
 * Checks systemLocale for Linux: an empty LC_ALL gives way to LC_MESSAGES, and "C.UTF-8" loses its
 * encoding before the fallback applies.
 */
import { expect, test } from 'vitest'
import { systemLocale } from './locale'

test.each([
  [{ LANG: 'zh_CN.UTF-8' }, 'zh_CN'],
  [{ LANG: 'zh_CN.UTF-8', LC_MESSAGES: 'en_GB', LC_ALL: '' }, 'en_GB'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'de_DE@euro' }, 'de_DE'],
  [{ LC_ALL: 'C.UTF-8' }, 'en-US'],
  [{}, 'en-US'],
])('%j means %s', (env, locale) => {
  expect(systemLocale(env, 'linux')).toBe(locale)
})
