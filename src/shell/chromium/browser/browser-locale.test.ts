/*
 * Checks which environments utf8Locale leaves alone and which it overrides, against a fixed list
 * of installed locales.
 */
import { expect, test } from 'vitest'
import { utf8Locale } from './browser-locale'

/**
 * Neither fr_FR nor zh_CN is listed, so an LC_TIME of fr_FR.UTF-8 is enough to replace an
 * otherwise good LANG.
 */
const installed = () => ['C', 'C.utf8', 'POSIX', 'de_DE.iso88591', 'en_GB.utf8']

test.each([
  [{ LANG: 'en_GB.UTF-8' }, null],
  [{ LANG: 'en_GB.UTF-8', LC_COLLATE: 'C' }, null],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'en_GB.utf8' }, null],
  [{}, 'en_US'],
  [{ LANG: 'zh_CN.UTF-8' }, 'zh_CN'],
  [{ LANG: 'de_DE.ISO-8859-1', LANGUAGE: 'de:en' }, 'de:en'],
  [{ LANG: 'en_GB.UTF-8', LC_TIME: 'fr_FR.UTF-8' }, 'en_GB'],
  [{ LANG: 'en_GB.UTF-8', LC_ALL: 'C' }, 'en_US'],
])('the locale of %j is kept, or replaced with the language kept: %s', (env, language) => {
  expect(utf8Locale(env, installed)).toEqual(
    language === null ? {} : { LC_ALL: 'C.UTF-8', LANGUAGE: language },
  )
})
