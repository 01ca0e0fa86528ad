/** What the application says on its terminal and in its log, also when the one is closed or the run ends badly. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { findBrowser } from '../../src/shell/chromium/browser/browser-path'
import { applicationUnderTest, REPOSITORY } from '../support/app/application'
import { driveWindow } from '../support/app/shell-driver'
import { freePort } from '../support/servers/free-port'

/**
 * Only a type for the functions that are evaluated in the page, where the bridge exists; in the
 * test process there is no such variable.
 */
declare const kestrane: WindowBridge

const onLinux = test.runIf(process.platform === 'linux')
/**
 * This is the built program, so the tests need a build to have been made before.
 */
const MAIN = join(REPOSITORY, 'dist/main/index.js')
/** The last step of `npm start`. */
const START = [
  '--input-type=module',
  '-e',
  `import { runQuietly } from './scripts/run-quietly.mjs'
  process.exitCode = await runQuietly(${JSON.stringify(MAIN)}, [])`,
]

const application = applicationUnderTest()
/**
 * The test of the uncaught exception has its own folder and profile, so its log holds nothing from
 * the other runs.
 */
const fatal = applicationUnderTest()

/**
 * The environment is listed by name and not copied from the test process, so other variables set
 * there cannot change what appears on the terminal. The shared profile lets two launches meet each
 * other.
 */
function inTerminal(args: readonly string[], env: Readonly<Record<string, string>> = {}) {
  const child = spawn(process.execPath, args, {
    cwd: REPOSITORY,
    env: {
      PATH: process.env['PATH'],
      PALIMORE_BROWSER: process.env['PALIMORE_BROWSER'],
      HOME: join(application.folder, 'home'),
      KESTRANE_E2E_USER_DATA: application.profile,
      KESTRANE_E2E_HEADLESS: '1',
      ...env,
    },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  let shown = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    shown += text
  })
  // 'close' waits for the end of the error stream, so the text is complete when it is read here.
  const ended = once(child, 'close').then(([code]) => ({ code, shown }))
  // Registered at once, so that the process is ended also when the test fails halfway.
  onTestFinished(async () => {
    child.kill('SIGTERM')
    await ended
  })
  return { child, ended }
}

async function withWindow(args: readonly string[]) {
  const port = await freePort()
  const run = inTerminal(args, { KESTRANE_E2E_DEBUG_PORT: String(port) })
  const { page } = await driveWindow(port)
  // The address alone is not enough: the tests call the bridge, so the wait lasts until that is
  // there too.
  await page.waitForFunction(() => location.pathname.endsWith('/index.html') && 'kestrane' in window)
  return { ...run, page }
}

test('a second launch and an ordinary quit leave the terminal of the start script empty', async () => {
  const first = await withWindow(START)
  // The first launch still runs with the same profile. The second has to end by itself with code
  // 0, or this await would not return.
  expect(await inTerminal(START).ended).toEqual({ code: 0, shown: '' })
  first.child.kill('SIGINT')
  expect(await first.ended).toEqual({ code: 0, shown: '' })
})

test('a run whose browser crashes has failed, and the start script shows its records', async () => {
  const { page, ended } = await withWindow(START)
  const browser = await page.context().browser()?.newBrowserCDPSession()
  // The crash takes the connection down with it, so the command may fail instead of being
  // answered. That is ignored here, and the exit code further down is the real result.
  browser?.send('Browser.crash').catch(() => {})
  expect(await ended).toEqual({ code: 1, shown: expect.stringContaining('main process exiting (code=1) {') })
})

onLinux('with a closed terminal, the warning about the missing keychain goes to the log alone', async () => {
  // Starts the main program directly, without the start script between, so the stream closed below
  // is the application's own.
  const { child, page, ended } = await withWindow([MAIN])
  // Closed before the key is stored, so the warning that follows is written to a pipe that nobody
  // reads. The process has to survive that and still quit with code 0.
  child.stderr.destroy()
  await page.evaluate(() =>
    kestrane.invoke('credentials.set', { provider: 'openai', value: 'sk-0123456789' }),
  )
  await application.logged('API keys are protected by file permissions only, not by a system keychain')
  child.kill('SIGTERM')
  expect(await ended).toMatchObject({ code: 0 })
})

onLinux('an uncaught exception is in the log by the time its box shows', async () => {
  const programs = join(fatal.folder, 'programs')
  const seen = join(fatal.folder, 'seen')
  mkdirSync(programs)
  // Writes an executable file and returns its path, so that the call can stand right where an
  // environment variable needs the path.
  const write = (name: string, text: string) => {
    writeFileSync(join(programs, name), text, { mode: 0o755 })
    return join(programs, name)
  }
  // Records its arguments and the log at the moment when the box would show. A record written to
  // the log only afterwards would be missing from the copy, which is how the order is proved.
  write('zenity', `#!/bin/sh\n{ echo "$@"; cat '${fatal.profile}'/logs/*.log; } > '${seen}'`)
  // Boxes show only where the application believes that it has a display.
  const run = await fatal.start({
    KESTRANE_E2E_HEADLESS: '',
    DISPLAY: ':none',
    PALIMORE_BROWSER: write(
      'browser',
      `#!/bin/sh\nDISPLAY= exec '${findBrowser(process.env)}' --headless "$@"`,
    ),
    PATH: programs + delimiter + process.env['PATH'],
    NODE_OPTIONS: `--require ${write('fault.cjs', `process.on('SIGUSR2', () => { throw new Error('a fault') })`)}`,
  })
  if (run.pid === undefined) throw new Error('no process')
  // The preloaded fault.cjs answers this signal by throwing inside its handler, where nothing
  // catches the error. The display named above exists only in the application's belief: the
  // browser script clears it again and runs headless.
  process.kill(run.pid, 'SIGUSR2')
  expect(await run.ended).toEqual({ code: 1, signal: null })
  expect(readFileSync(seen, 'utf8')).toContain('--title=Palimore has to close')
  // A dot does not match a line break, so the event and its error have to stand in the same
  // record, in this order.
  expect(readFileSync(seen, 'utf8')).toMatch(/"event":"main\.uncaught_exception".*"error":"a fault"/)
})
