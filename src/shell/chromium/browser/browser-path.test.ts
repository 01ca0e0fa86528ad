/*
 * Runs findBrowser against a made-up list of existing paths, so the result does not depend on the
 * machine's own browsers.
 */
import { expect, test } from 'vitest'
import { findBrowser } from './browser-path'

const chrome = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'
const ownChromium = '/Users/me/Applications/Chromium.app/Contents/MacOS/Chromium'

// In the first row /b/google-chrome wins although /a comes earlier in PATH: the order of the known
// names counts before the order of the folders.
test.each([
  [
    'the first known name in PATH',
    'linux',
    { PATH: '/a:/b' },
    ['/a/chromium', '/b/google-chrome'],
    '/b/google-chrome',
  ],
  ['no program of a relative PATH entry', 'linux', { PATH: 'bin:' }, ['bin/chromium', 'chromium'], null],
  ['a chosen name', 'linux', { PATH: '/a', PALIMORE_BROWSER: 'mine' }, ['/a/chromium', '/a/mine'], '/a/mine'],
  [
    'nothing in place of a chosen path that is missing',
    'linux',
    { PATH: '/a', PALIMORE_BROWSER: '/x' },
    ['/a/chromium'],
    null,
  ],
  ['an application of everybody', 'darwin', { HOME: '/Users/me' }, [chrome], chrome],
  [
    'a browser that is not the everyday one',
    'darwin',
    { HOME: '/Users/me' },
    [chrome, ownChromium],
    ownChromium,
  ],
  ['an application of the user alone', 'darwin', { HOME: '/Users/me' }, [ownChromium], ownChromium],
] as const)('finds %s', (_, platform, env, installed, found) => {
  // The cast widens the literal tuples that `as const` makes, whose `includes` would not accept an
  // arbitrary string.
  const isProgram = (path: string) => (installed as readonly string[]).includes(path)
  expect(findBrowser(env, platform, isProgram)).toBe(found)
})
