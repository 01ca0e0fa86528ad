import { expect, test } from 'vitest'
import { type BrowserLaunch, browserArguments, browserEnvironment } from './browser-command'

const LAUNCH: BrowserLaunch = {
  program: '/usr/bin/chromium',
  profile: '/data/browser',
  crashDumps: '/data/crashes',
  applicationName: 'Palimore',
  width: 1440,
  height: 900,
  backgroundThrottling: false,
  headless: false,
  debugPort: null,
  asRoot: false,
}

test('an ordinary window keeps its sandbox and opens no port', () => {
  const given = browserArguments(LAUNCH)
  expect(given).toContain('--remote-debugging-pipe')
  expect(given.join(' ')).not.toMatch(/--no-sandbox|--remote-debugging-port|--headless/)
})

test('a covered window keeps the pace of its timers, and still counts as hidden', () => {
  const given = browserArguments(LAUNCH)
  expect(given).toContain('--disable-background-timer-throttling')
  expect(given).not.toContain('--disable-backgrounding-occluded-windows')
})

test('a test driver reaches the browser on this machine only', () => {
  const given = browserArguments({ ...LAUNCH, debugPort: 9333 })
  expect(given).toContain('--remote-debugging-port=9333')
  expect(given).toContain('--remote-debugging-address=127.0.0.1')
})

test('the browser gets what its window needs, and no secret', () => {
  const needed = {
    DISPLAY: ':0',
    XDG_RUNTIME_DIR: '/run/user/1',
    LC_ALL: 'C.UTF-8',
    LANGUAGE: 'zh_CN',
    XMODIFIERS: '@im=fcitx',
  }
  const kept = { ANTHROPIC_API_KEY: 'k', KESTRANE_E2E_USER_DATA: '/x', HTTPS_PROXY: 'http://me:secret@proxy' }
  expect(browserEnvironment({ ...needed, ...kept }, '/data/crashes')).toEqual({
    ...needed,
    BREAKPAD_DUMP_LOCATION: '/data/crashes',
  })
})
