/*
 * Runs real shells and programs through the three runners, to fix how each reports its endings.
 * The bounded runner puts every failure into its result, whereas the tool and extractor runners
 * throw an extraction code. The cases cover output caps, timeouts, cancelling, the environment a
 * program is given, and processes that would outlive their parent.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { farDeadline, PATIENCE_MS } from '../../../../../test/support/patience'
import { livingProcesses, processesWith } from '../../../../../test/support/processes'
import { scratchFolder } from '../../../../../test/support/scratch-folder'
import { setSignalDeliveryReporter } from '../../../processes/signal-reports'
import { runBounded } from './run-bounded'
import { runExtractor } from './run-extractor'
import { runTool } from './run-tool'

const shell = (script: string) => ({ executable: '/bin/sh', args: ['-c', script], timeoutMs: PATIENCE_MS })
const PRINT_ENVIRONMENT = '/usr/bin/env'

beforeEach(() => setSignalDeliveryReporter(() => {}))
afterEach(() => {
  vi.unstubAllEnvs()
})

/** Runs a script until it has made the file "$1", and cancels it then. */
async function cancelledWhenReady(script: string) {
  const ready = join(scratchFolder(), 'ready')
  const stop = new AbortController()
  // The script is also handed over as `$0`, so that it can start itself again; the file's path is
  // `$1`.
  const run = runBounded({ ...shell(''), args: ['-c', script, script, ready], signal: stop.signal })
  // Cancelling earlier could hit a shell that has not yet set its trap or started its children.
  await expect.poll(() => existsSync(ready)).toBe(true)
  stop.abort()
  return run
}

describe('the bounded runner', () => {
  test('keeps both streams up to exactly one cap, and lets the program finish', async () => {
    const run = await runBounded({
      ...shell('printf abc >&2; printf 123456; exit 3'),
      maxOutputBytes: 7,
    })
    // Nine bytes meet a cap of seven: if `abc` is read first, four digits still fit; if the digits
    // are, one letter does. The exit code shows that the program ran on to its end.
    expect(run).toMatchObject({ exitCode: 3, timedOut: false })
    // Either stream may be read first.
    expect(['abc|1234', 'a|123456']).toContain(`${run.stderr}|${run.stdout}`)
  })

  // The missing program is reported by the child's error event, while the null character makes
  // `spawn` itself throw. Both must end up in `spawnError`.
  test.each([
    ['a missing program', { executable: '/no/such/program' }],
    ['an argument that cannot be passed', { args: ['\0'] }],
  ])('answers %s with a result', async (_, fault) => {
    const run = await runBounded({ ...shell(''), ...fault })
    expect(run).toMatchObject({ exitCode: null, spawnError: expect.any(String) })
  })

  test('starts nothing for a caller that has already cancelled', async () => {
    const run = await runBounded({ ...shell('echo ran'), signal: AbortSignal.abort() })
    expect(run).toMatchObject({ cancelled: true, terminationConfirmed: true, stdout: '' })
  })

  test('kills a whole tree that ignores being asked to end', async () => {
    // The sleeping child inherits the ignored TERM, and its id is printed so that the list of
    // killed processes can be compared with it.
    const run = await cancelledWhenReady(`trap '' TERM; sleep 600 & echo $!; : > "$1"; wait`)
    expect(run).toMatchObject({ cancelled: true, timedOut: false, signal: 'SIGKILL' })
    expect(run.killed).toEqual([run.pid, Number(run.stdout)])
    expect(livingProcesses().filter(({ pid }) => run.killed?.includes(pid))).toEqual([])
  })

  test('still ends the child when its tree is too deep to be listed', async () => {
    // The innermost lives, without our pipes, until the test's folder is removed.
    const linger = `: > "$1"; while [ -e "$1" ]; do sleep 0.2; done`
    // Each shell raises `n` and starts the next, until the eleventh lingers. The final `:` keeps a
    // shell from replacing itself with its last command, which would flatten the tree.
    const nest = `exec >/dev/null 2>&1; n=$((n+1)); export n; if [ $n -gt 10 ]; then ${linger}; else sh -c "$0" "$0" "$1"; fi; :`
    const run = await cancelledWhenReady(nest)
    // Listing the descendants fails, so the second attempt signals the root alone, and TERM
    // suffices there. The script has sent its own error stream away, so the text in `stderr` is
    // the fault that the runner appended.
    expect(run).toMatchObject({ killed: [run.pid], signal: 'SIGTERM' })
    expect(run.stderr).toContain('OfficeDescendantDepthUnconfirmed')
  })
})

test('no runner hands on our environment', async () => {
  vi.stubEnv('VENDOR_KEY', 'secret')
  const executable = PRINT_ENVIRONMENT
  // Without `env` in the request the child gets an empty environment, so there is nothing to
  // print.
  expect((await runBounded({ executable, args: [], timeoutMs: PATIENCE_MS })).stdout).toBe('')
  const ofTool = await runTool({
    executable,
    args: [],
    deadline: farDeadline(),
    maxOutputBytes: 9_999,
    env: { A: '1' },
  })
  expect(ofTool.match(/^\w+/gm)).toEqual(['PATH', 'HOME', 'LANG', 'A'])
  const { stdout } = await runExtractor(executable, [], { deadline: farDeadline() })
  expect(stdout).toContain('PYTHONDONTWRITEBYTECODE=1')
  expect(stdout).not.toContain('secret')
})

// The cap is four bytes. `1234` fills it exactly and counts as cut; after a warning of two bytes
// only `12` of `123` is kept, which again makes four. The exit code is looked at before the size,
// so eight bytes with exit 1 are a failure and not a limit.
test.each([
  ['a relative path', { executable: 'sh' }, 'EXTRACTOR_UNAVAILABLE'],
  ['a file that is no program', { executable: import.meta.filename }, 'EXTRACTOR_UNAVAILABLE'],
  ['a deadline that has passed', { deadline: 0 }, 'EXTRACTION_TIMEOUT'],
  ['a program that hangs', { ...shell('sleep 600'), ms: 200 }, 'EXTRACTION_TIMEOUT'],
  ['a failure after too much text', shell('printf 12345678; exit 1'), 'EXTRACTION_FAILED'],
  ['a death by a signal', shell('kill -9 $$'), 'EXTRACTION_FAILED'],
  ['an output of exactly the cap', shell('printf 1234'), 'EXTRACTION_LIMIT'],
  ['an output cut short by a warning', shell('printf ab >&2; sleep 0.2; printf 123'), 'EXTRACTION_LIMIT'],
])('a tool fails with its code for %s', async (_, fault, code) => {
  // The table is built before the tests run, so a deadline of 200 ms written there could pass
  // before its case begins.
  const deadline = 'ms' in fault ? Date.now() + fault.ms : farDeadline()
  await expect(runTool({ ...shell(''), deadline, maxOutputBytes: 4, ...fault })).rejects.toThrow(code)
})

describe('the extractor runner', () => {
  // A code counts only if it is all that the error stream holds, apart from surrounding white
  // space. In the last case 20 and 21 bytes exceed the cap of 40 by one, which ends the run
  // without waiting for the sleep.
  test.each([
    ['echo ATTACHMENT_NO_TEXT >&2; exit 1', 'ATTACHMENT_NO_TEXT'],
    ['echo ATTACHMENT_NO_TEXT here >&2; exit 1', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['printf %020d 0; printf %021d 0 >&2; sleep 600', 'ATTACHMENT_EXTRACTION_LIMIT'],
  ])('%s gives %s', async (script, code) => {
    await expect(
      runExtractor('/bin/sh', ['-c', script], { deadline: farDeadline(), maxBytes: 40 }),
    ).rejects.toThrow(code)
  })

  // The sleep inherits both pipes, so they close only because the group is killed when the shell
  // exits. Four bytes under a cap of four pass here, unlike with a tool: this runner objects only
  // to bytes it had to drop.
  test('ends when the child does, although something it started holds the pipes', async () => {
    const run = runExtractor('/bin/sh', ['-c', 'sleep 600 & printf done'], {
      deadline: farDeadline(),
      maxBytes: 4,
    })
    expect((await run).stdout).toBe('done')
  })

  test('kills an extractor whose time is up', async () => {
    // Passed as `$0`, the random name marks this shell in the process list.
    const name = randomUUID()
    const run = runExtractor('/bin/sh', ['-c', 'sleep 600; :', name], { deadline: Date.now() + 1_000 })
    await expect(run).rejects.toThrow('ATTACHMENT_EXTRACTION_TIMEOUT')
    await expect.poll(() => processesWith(name)).toEqual([])
  })
})
