/** How the browser and the process that owns it end. */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { processesWith } from '../support/processes'

const CHILD = join(import.meta.dirname, '../support/shell/shell-child.ts')

let folder: string

beforeEach(() => {
  // Each test gets a new folder, and its unique path is also what tells this browser's processes
  // from all others.
  folder = mkdtempSync(join(tmpdir(), 'shell-process-'))
  writeFileSync(join(folder, 'bridge.js'), '')
  writeFileSync(join(folder, 'page.html'), '<title>Page</title>')
})
// The browser still writes there while it ends.
afterEach(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }))

/**
 * Only output can be reassigned, since it grows while the child runs and the tests poll it.
 */
type Started = { readonly child: ChildProcess; output: string; readonly ended: Promise<number | null> }

function start(task = '', env: Record<string, string> = {}): Started {
  const run = `import { runnerImport } from 'vite'; await runnerImport(${JSON.stringify(CHILD)})`
  // Being detached makes the child the leader of its own process group, so a signal to that group
  // reaches it and its children but not the test runner. The folder and the task are passed as
  // arguments.
  const child = spawn(process.execPath, ['--input-type=module', '-e', run, folder, task], {
    cwd: import.meta.dirname,
    env: { ...process.env, KESTRANE_E2E_HEADLESS: '1', ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  })
  // 'close' comes after both streams have ended, so the output is complete once ended has
  // resolved.
  const started: Started = {
    child,
    output: '',
    ended: new Promise((resolve) => child.once('close', resolve)),
  }
  // Both streams go into one string, so an exact comparison also excludes stray text on either of
  // them.
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      started.output += text
    })
  }
  return started
}

/** The browser's processes name the folder of its settings. */
function browserProcesses(): number {
  return processesWith(`--user-data-dir=${folder}`).length
}

test('the browser ends with its process, also when that is killed', async () => {
  const { child, ended } = start()
  // Without this wait the final count of 0 could merely mean that the browser had not started yet.
  await expect.poll(browserProcesses).toBeGreaterThan(0)
  // SIGKILL cannot be handled, so no code of the process gets a chance to close the browser, which
  // has to end all the same.
  child.kill('SIGKILL')
  await ended
  await expect.poll(browserProcesses).toBe(0)
})

test('an interrupt from the terminal leaves the window standing until the process closes it', async () => {
  const started = start()
  await expect.poll(() => started.output).toContain('loaded')
  const { pid = 0 } = started.child
  // The terminal sends it to the whole group.
  process.kill(-pid, 'SIGINT')
  // Once the process has reported the signal, the browser, which was hit by it too, must still be
  // running and the window not yet closed.
  await expect.poll(() => started.output).toContain('interrupted')
  expect(browserProcesses()).toBeGreaterThan(0)
  expect(started.output).not.toContain('window closed')
  started.child.kill('SIGTERM')
  await started.ended
})

test('without a display an error box goes to the standard error stream and counts as closed', async () => {
  const started = start('error-box')
  expect(await started.ended).toBe(0)
  // The text has to arrive as it was given, with its quotes, ampersand and angle brackets
  // unescaped. 'closed' after it tells that the call returned although no box could be drawn.
  expect(started.output).toBe('It failed\nBecause of "this" & <that>\nclosed\n')
})

test('without a browser the process says what to install, and ends', async () => {
  const started = start('', { PALIMORE_BROWSER: '/nowhere/browser' })
  expect(await started.ended).toBe(1)
  // Allows exactly one line: neither part can cross a line break, and nothing may follow the last
  // one, so a stack trace would fail.
  expect(started.output).toMatch(/^[^\n]+install Chromium or Google Chrome[^\n]+\n$/)
})
