/** How the application starts and ends: once, in order, by force, on damaged settings, and as a packaged build. */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { applicationUnderTest, REPOSITORY } from '../support/app/application'
import { invokerOf } from '../support/app/launch'
import { roomOf } from '../support/app/room'
import { eventually } from '../support/eventually'
import { sampleFile } from '../support/materials/sample-files'
import { processesWith } from '../support/processes'
import { freePort } from '../support/servers/free-port'

/**
 * Launches real processes of the application and judges them by exit code, signal, log lines and
 * what they leave on disk or in the process table. Tests that change settings, environment or
 * installed files use a handle of their own. The handle `application` serves three tests in turn,
 * and each of them has to end its runs before the next one starts, since a second launch beside a
 * living one would only hand over to it.
 */
const ORDERLY = { code: 0, signal: null }

const application = applicationUnderTest()
const damaged = applicationUnderTest()
const packaged = applicationUnderTest()
const reading = applicationUnderTest()
const leaving = applicationUnderTest()

test('a second launch ends and brings the window of the first one back, which quits in order', async () => {
  const run = await application.start()
  // The state of the window is read and set over the DevTools protocol, by the id of the window
  // that holds the page.
  const browser = await run.page.context().newCDPSession(run.page)
  const { windowId } = await browser.send('Browser.getWindowForTarget')
  const windowState = async () =>
    (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
  await expect.poll(windowState).toBe('minimized')
  // A page under a driver counts as visible, whatever becomes of its window, and does not raise this by itself.
  await run.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))

  // Nothing asks this launch to quit, so code 0 means that it gave way by itself. The change from
  // minimized to normal then shows that the first run noticed it.
  expect(await application.launch().ended).toEqual(ORDERLY)
  await expect.poll(windowState).toBe('normal')

  expect(await run.quit()).toEqual(ORDERLY)
  expect(await application.logged('app shutdown steps')).toMatchObject({ unfinished: [] })
})

test('a quit does not wait for a reader that hangs, and ends it', async () => {
  const temporary = join(reading.folder, 'temporary')
  const programs = join(reading.folder, 'programs')
  for (const folder of [temporary, programs]) mkdirSync(folder)
  // The script ignores SIGTERM and loops without end, so a quit that only asks politely would
  // leave it in the process list that is checked at the end.
  writeFileSync(join(programs, 'pandoc'), '#!/bin/sh\ntrap "" TERM\nwhile :; do sleep 1; done', {
    mode: 0o755,
  })
  const run = await reading.start({ TMPDIR: temporary, KESTRANE_E2E_OFFICE_BIN: programs })
  // Readers are recognised by the temporary folder in their command line. That folder belongs to
  // this test alone, so processes of other runs do not match.
  const readers = () => processesWith(join(temporary, 'kestrane-'))
  await roomOf(run.page).drop(sampleFile('lease.docx'), sampleFile('scanned.pdf'))
  // Without this wait the quit could come before a reader exists, and the empty list afterwards
  // would prove nothing.
  await eventually(() =>
    expect(readers().map(({ command }) => command)).toContainEqual(expect.stringContaining('pandoc')),
  )

  expect(await run.quit()).toEqual(ORDERLY)
  expect(await reading.logged('app shutdown steps')).toMatchObject({ unfinished: [] })
  expect(readers()).toEqual([])
  expect(readdirSync(temporary).filter((name) => name.startsWith('kestrane-'))).toEqual([])
})

test('a quit waits neither for the browser that a link has started nor for an open save panel', async () => {
  const opener = join(leaving.folder, process.platform === 'darwin' ? 'open' : 'xdg-open')
  // The shell writes its own process id beside the script, and `exec` keeps that id for the
  // `sleep` that takes its place. The number read later therefore names the process that lives for
  // 60 seconds.
  writeFileSync(opener, '#!/bin/sh\necho $$ > "$0.pid"\nexec sleep 60', { mode: 0o755 })
  // The folder stands first in `PATH`, so this script is found before an opener of the system.
  const run = await leaving.start({ PATH: [leaving.folder, process.env['PATH']].join(delimiter) })
  await run.page.keyboard.press('ControlOrMeta+,')
  // The answer is not awaited, since the call may still be open when the application quits. The
  // catch keeps a late rejection from counting as unhandled.
  void invokerOf(run.page)('shell.open', { url: 'https://example.org/' }).catch(() => {})
  const browser = await eventually(() => Number(readFileSync(`${opener}.pid`, 'utf8')))
  onTestFinished(() => void process.kill(browser))
  await run.page.getByRole('button', { name: 'Export my data' }).click()
  await run.driver.fill('Save as:', 'mine.json')

  expect(await run.quit()).toEqual(ORDERLY)
  const { totalMs } = await leaving.logged('app shutdown steps')
  // The limit lies far below the 60 seconds of the opener, so a quit that waited for it could not
  // pass.
  expect(totalMs).toBeLessThan(8_000)
})

test('a killed run takes its browser along, and the next start reports it', async () => {
  const killed = await application.start()
  // A browser has to be seen first, or its absence after the kill would say nothing.
  expect(application.browserProcesses()).not.toEqual([])
  expect(await killed.kill()).toEqual({ code: null, signal: 'SIGKILL' })
  await application.browserGone()

  const next = await application.start()
  // The process id ties the report to the run that was killed, not to an earlier run of the same
  // profile.
  const report = { previousRun: expect.objectContaining({ pid: killed.pid, verdict: 'unnarrated' }) }
  await eventually(() => expect(application.logs()).toContainEqual(expect.objectContaining(report)))
  await next.quit()
})

test('damaged settings end the start with a message, and stay as they are', async () => {
  const settingsFile = join(damaged.profile, 'settings.json')
  // Both braces are left open, so the text cannot be parsed. The last check compares the file with
  // this same text, which a repair or a reset to defaults would change.
  const content = '{ "appearance": { "theme": "dark" '
  writeFileSync(settingsFile, content)

  const failed = damaged.launch()
  expect(await failed.ended).toEqual({ code: 1, signal: null })
  expect(failed.stderr()).toContain(
    `Palimore could not start\nThe settings file could not be read (it may be damaged). Move or delete ${settingsFile}, then open Palimore again; your questions are not affected`,
  )
  expect(readFileSync(settingsFile, 'utf8')).toBe(content)
})

test('a browser that does not start ends the application with the reason', async () => {
  // `false` is the standard command that exits at once with a failure, so it stands for a browser
  // that never comes up.
  const failed = application.launch({ env: { PALIMORE_BROWSER: 'false' } })
  expect(await failed.ended).toEqual({ code: 1, signal: null })
  expect(failed.stderr()).toContain('Palimore cannot show its window\nThe browser did not start')
})

test('a packaged build ignores what only tests may set', async () => {
  // What people are given: the built files without those that they are built with.
  const appPath = join(packaged.folder, 'installed')
  mkdirSync(appPath)
  for (const name of ['package.json', 'dist']) {
    cpSync(join(REPOSITORY, name), join(appPath, name), { recursive: true })
  }
  symlinkSync(join(REPOSITORY, 'node_modules'), join(appPath, 'node_modules'))

  const ignored = join(packaged.folder, 'ignored')
  const run = packaged.launch({
    appPath,
    args: [`--user-data-dir=${packaged.profile}`],
    env: { KESTRANE_E2E_USER_DATA: ignored, KESTRANE_E2E_DEBUG_PORT: String(await freePort()) },
  })
  expect(await packaged.logged('packaged env denylist applied')).toMatchObject({ deniedCount: 3 })
  // The browser must be listed before its arguments are searched, because an empty list would lack
  // the port flag as well.
  await expect.poll(packaged.browserProcesses).not.toEqual([])
  expect(packaged.browserProcesses().join('\n')).not.toContain('--remote-debugging-port')
  expect(await run.quit()).toEqual(ORDERLY)
  // The folder was named only in the environment, so its existence would show that the variable
  // had been obeyed.
  expect(existsSync(ignored)).toBe(false)
})
