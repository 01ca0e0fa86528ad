/*
 * Checks the process owner from outside by giving it small Node scripts as its helper. Each script
 * lands in a scratch resources folder, where `helperPath` finds it; the owner then starts it, the
 * script writes a receipt to descriptor 4 and, where a test needs it, reads the owner's control
 * line from descriptor 3. What is asserted is the result of the run and whether `closed` agrees
 * with it. The receipt's numbers, the choice of helper and the sandbox profile are also tested
 * directly, without a process.
 */
import { existsSync, mkdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import type { BoundedRunRequest } from '../tools/runners/bounded-run'
import { runBounded } from '../tools/runners/run-bounded'
import { helperPath } from './helper-path'
import { officeLeafProfile } from './leaf-profile'
import { createOfficeProcessOwner } from './owner'
import { readReceipt } from './receipt'

const OFFICE = '/Applications/Office.app/Contents/MacOS/soffice'

/** What a scripted helper has at hand: `drained(status)` and `withheld` are true receipts. */
const HELPER_HEAD = `#!${process.execPath}
const fs = require('node:fs')
const { pid, ppid } = process
const line = (...words) => words.join(' ') + '\\n'
const ids = line('supervisor', pid, 1, 0, pid, ppid, process.getuid()) + line('born', pid + 1, 1, 0, pid, pid, process.getuid())
const drained = (status) => ids + 'policy-result 1 policy 1 1 1\\n' + line('drained', status, 1, 0, 1)
const withheld = ids + 'not-admitted\\ndrained 18432 0 0 0\\n'
const hand = (receipt) => fs.writeSync(4, receipt)
const controlLine = () => { const bytes = Buffer.alloc(99); return bytes.toString('utf8', 0, fs.readSync(3, bytes)) }
`

/**
 * `change` is spread last, so a test can replace any field, even set `installation` to undefined.
 * The script is spawned directly, so it needs the executable mode and a first line with Node's
 * full path: the helper's environment need not have a `PATH`.
 */
function requestWith(script: string, change: Partial<BoundedRunRequest> = {}): BoundedRunRequest {
  const resourcesFolder = scratchFolder()
  mkdirSync(join(resourcesFolder, 'office-owner'))
  writeFileSync(join(resourcesFolder, 'office-owner/office-owned-process'), HELPER_HEAD + script, {
    mode: 0o755,
  })
  return {
    executable: '/opt/tools/reader',
    args: ['in.doc'],
    timeoutMs: 3_600_000,
    stopDeadline: { remaining: () => 60_000 },
    installation: { packaged: true, resourcesFolder },
    ...change,
  }
}

// `helperPath` reads the environment at each call, so a variable left behind would choose the
// helper of the next test.
afterEach(() => vi.unstubAllEnvs())

test('a bounded run with a stop deadline goes through the helper', async () => {
  // Wait status 256 is exit code 1: 256 % 128 is 0, so no signal, and 256 / 256 is 1.
  const script = `console.log(JSON.stringify({ args: process.argv.slice(2), env: process.env })); hand(drained(256))`
  const result = await runBounded(requestWith(script, { env: { A: '1', HOME: '/home' }, ownedRoot: '/own' }))
  expect(result).toMatchObject({
    exitCode: 1,
    terminationConfirmed: true,
    terminationReason: 'owned_leaf_drained',
  })
  const { args, env } = JSON.parse(result.stdout)
  // The stop deadline of 60,000 ms is below the budget of an hour, so it is the time handed over,
  // followed by the same moment as a clock time in milliseconds.
  expect(args).toEqual([
    '--supervise',
    expect.stringContaining('(deny default)'),
    expect.stringMatching(/^60000:\d{13}$/),
    '/opt/tools/reader',
    'in.doc',
  ])
  // The owned root wins over the caller's `HOME`, and nothing of this process's own environment is
  // passed on.
  expect(env).toMatchObject({ A: '1', HOME: '/own', TMPDIR: '/own' })
  expect(env).not.toHaveProperty('PATH')
})

const UNKNOWN = { terminationConfirmed: false, terminationReason: 'owned_native_unknown' }

// The first three receipts check out. The others fail for one reason each: a non-zero exit of the
// helper, one newline too many for the pattern, a text over 4,096 bytes, and no receipt at all,
// where the helper's own signal is reported.
test.each<[string, object]>([
  ['hand(drained(9))', { exitCode: null, signal: 'SIGKILL', terminationConfirmed: true }],
  ['hand(drained(100))', { signal: 'UNKNOWN_SIGNAL_100', terminationConfirmed: true }],
  ['hand(withheld)', { exitCode: null, cancelled: true, terminationReason: 'not_admitted' }],
  ['hand(drained(0)); process.exit(1)', UNKNOWN],
  ['hand(drained(0) + "\\n")', UNKNOWN],
  ['hand(drained("0".repeat(4096)))', UNKNOWN],
  ['process.kill(pid, "SIGKILL")', { ...UNKNOWN, signal: 'SIGKILL' }],
])('a helper that does %s', async (script, expected) => {
  const owner = createOfficeProcessOwner(requestWith(script))
  const result = await owner.start()
  expect(result).toMatchObject(expected)
  if (result.terminationConfirmed) await owner.closed
  else await expect(owner.closed).rejects.toThrow('OfficeOwnedTerminationUnconfirmed')
})

test('every number of a receipt that can be checked is checked', () => {
  // A text that does not parse gives undefined here, not false, so every `toBe(false)` below also
  // proves that the receipt was well formed and refused for its numbers.
  const fits = (supervisor: string, born: string) =>
    readReceipt(`supervisor ${supervisor}\nborn ${born}\nnot-admitted\ndrained 18432 0 0 0\n`, {
      helper: 20,
      parent: 10,
      user: 501,
    })?.fitsIds
  // Helper 20 leads group 20 under parent 10, and its child 21 shares group and user; 999999 is
  // the highest third number allowed.
  const [supervisor, born] = ['20 7 999999 20 10 501', '21 7 0 20 20 501']
  expect(fits(supervisor, born)).toBe(true)
  // These three pairs change both lines alike, so parent and child still agree and only the
  // comparison with the helper's known pid, group or user can fail.
  expect(fits('22 7 0 22 10 501', '21 7 0 22 22 501')).toBe(false)
  expect(fits('20 7 0 19 10 501', '21 7 0 19 20 501')).toBe(false)
  expect(fits('20 7 0 20 10 0', '21 7 0 20 20 0')).toBe(false)
  for (const wrong of ['20 7 0 20 11 501', '20 7 1000000 20 10 501']) expect(fits(wrong, born)).toBe(false)
  // In turn: the helper's own pid, another group, another parent, another user.
  for (const wrong of ['20 7 0 20 20 501', '21 7 0 21 20 501', '21 7 0 20 10 501', '21 7 0 20 20 0']) {
    expect(fits(supervisor, wrong)).toBe(false)
  }
})

// Some rows fix the order of the checks or their edge: an aborted signal is reported before the
// forbidden working folder, one millisecond over an hour is too much, and a negative remainder
// counts as no time left. The null byte gets as far as `spawn`, which throws.
test.each<[Partial<BoundedRunRequest>, object]>([
  [{ timeoutMs: 3_600_001 }, { spawnError: 'OfficeOwnedBudgetInvalid' }],
  [{ timeoutMs: Number.NaN }, { spawnError: 'OfficeOwnedBudgetInvalid' }],
  [{ signal: AbortSignal.abort(), cwd: '/' }, { cancelled: true }],
  [{ stopDeadline: { remaining: () => -1 } }, { cancelled: true }],
  [{ cwd: '/' }, { spawnError: 'OfficeOwnedWorkingDirectoryForbidden' }],
  [{ installation: undefined }, { spawnError: 'OfficeOwnedHelperMissing' }],
  [{ ownedRoot: 'own' }, { spawnError: 'OfficeOwnedRootInvalid' }],
  [{ ownedRoot: '/own/../etc' }, { spawnError: 'OfficeOwnedRootInvalid' }],
  [{ args: ['\0'] }, { spawnError: expect.stringContaining('null bytes') }],
])('nothing is started for %o', async (change, expected) => {
  const owner = createOfficeProcessOwner(requestWith('', change))
  expect(await owner.start()).toMatchObject({
    ...expected,
    terminationConfirmed: true,
    terminationReason: 'no_spawn',
  })
  await owner.closed
})

test('a helper that cannot be run is a failed start', async () => {
  // A folder passes the check that the helper exists, so the failure comes later, as an error
  // event on a child without a pid.
  vi.stubEnv('KESTRANE_OFFICE_OWNER', scratchFolder())
  const result = await runBounded(requestWith('', { installation: { packaged: false } }))
  expect(result).toMatchObject({
    terminationReason: 'no_spawn',
    spawnError: expect.stringContaining('EACCES'),
  })
})

test('a cancel before the start starts nothing; after it, it tells the helper by when to stop', async () => {
  // `controlLine` blocks until the owner writes, so the receipt cannot come before the cancel;
  // status 15 is SIGTERM.
  const script = 'console.log(controlLine()); hand(drained(15))'
  const early = createOfficeProcessOwner(requestWith(script))
  early.cancel()
  expect(await early.start()).toMatchObject({ cancelled: true, terminationReason: 'no_spawn' })

  const abort = new AbortController()
  const running = runBounded(requestWith(script, { signal: abort.signal }))
  // The abort must find the helper already started, or the run would end as `no_spawn` with
  // nothing printed.
  await vi.dynamicImportSettled()
  abort.abort()
  const result = await running
  expect(result).toMatchObject({
    cancelled: true,
    signal: 'SIGTERM',
    timedOut: false,
    terminationConfirmed: true,
  })
  expect(result.stdout).toMatch(/^cancel \d{13}\n/)
})

test.each([
  ['its budget', { timeoutMs: 1_000 }, undefined],
  ['the deadline of a cancel', {}, { remaining: () => 0 }],
])('the answer at %s does not wait for the helper', async (_, change, stopDeadline) => {
  const hold = scratchFolder()
  // The helper polls until the folder is gone and only then reads the control line and hands over
  // its receipt, so an answer before `rmdirSync` cannot have come from it.
  const script = `const end = () => { controlLine(); hand(drained(9)) }
    const wait = () => fs.existsSync(${JSON.stringify(hold)}) ? setTimeout(wait, 10) : end()
    wait()`
  const owner = createOfficeProcessOwner(requestWith(script, change))
  const result = owner.start()
  if (stopDeadline) owner.cancel(stopDeadline)
  expect(await result).toMatchObject({
    timedOut: true,
    cancelled: true,
    terminationReason: 'owned_native_deadline',
  })
  // Lets the helper end. `closed` then resolves and the late receipt is readable, although the
  // result was given long before.
  rmdirSync(hold)
  await owner.closed
  expect(owner.nativeReceipt).toContain('drained 9')
})

test('the office program gets a folder for its socket while it runs', async () => {
  // Index 6 follows Node, the script, `--supervise`, the profile, the time and the leaf. The
  // folder's path is printed only if it exists during the run.
  const script = `const [name, folder] = process.argv[6].split('=')
    if (name === '-env:OSL_SOCKET_PATH' && fs.existsSync(folder)) process.stdout.write(folder)`
  const prefix = join(scratchFolder(), 'ipc-')
  const { stdout } = await createOfficeProcessOwner(
    requestWith(script, { executable: OFFICE }),
    prefix,
  ).start()
  expect([stdout.startsWith(prefix), existsSync(stdout)]).toEqual([true, false])
})

test('a packaged build takes no helper from its environment or its working folder', () => {
  const resourcesFolder = scratchFolder()
  expect(helperPath({ packaged: false })).toBe(join(process.cwd(), 'out-office-owner/office-owned-process'))
  vi.stubEnv('KESTRANE_OFFICE_OWNER', 'planted')
  // A relative override is resolved against the working folder, and goes before the shipped helper
  // in an unpackaged build.
  expect(helperPath({ packaged: false, resourcesFolder })).toBe(join(process.cwd(), 'planted'))
  expect(helperPath({ packaged: true, resourcesFolder })).toBeNull()
})

test('the profile lets the leaf write its own folders, load no code from them, and quotes every path', () => {
  const rulesOf = (profile: string, operation: string) =>
    profile.split('\n').filter((rule) => rule.startsWith(`(allow ${operation}`))
  // Pasted in without escaping, this folder name would close its string and add a rule that allows
  // everything.
  const office = officeLeafProfile(OFFICE, '/app/helper', '/jobs/a") (allow default', '/ipc')
  expect(rulesOf(office, 'file-write*')).toEqual([
    '(allow file-write* (literal "/dev/null") (subpath "/jobs/a\\") (allow default") (subpath "/ipc"))',
  ])
  expect(rulesOf(office, 'file-map-executable')[0]).toMatch(
    /\(subpath "\/Applications\/Office.app"\) \(subpath "\/app"\)\)$/,
  )
  // Folders directly under the root have no ancestor to list, and `/private`, reached from two
  // system roots, appears once.
  expect(rulesOf(office, 'file-read-data')[0]?.match(/".*?"/g)).toEqual([
    '"/private"',
    '"/private/var"',
    '"/Applications"',
    '"/jobs"',
  ])
  expect(office).toMatch(/mach-register.*network-bind.*windowserver/s)
  expect(officeLeafProfile('/opt/tools/reader', '/app/helper')).not.toMatch(
    /mach-register|network|windowserver/,
  )
})
