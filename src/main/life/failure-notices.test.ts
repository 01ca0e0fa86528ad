/*
 * Checks what the user, the log and the process get when the application fails to start or has to
 * close. Each test loads the module through loadFrame and reads the boxes shown from its stand.
 * Records and exit codes go into one list, told, so their order can be checked too.
 */
import { expect, test } from 'vitest'
import { loadFrame } from '../../../test/support/shell/frame'
import type { FailureNoticeDeps } from './failure-notices'

async function load(deps: Partial<FailureNoticeDeps> = {}) {
  const frame = await loadFrame(() => import('./failure-notices'))
  const told: unknown[] = []
  // The folders contain '$&', which String.replace would expand to the matched text when given it
  // in a replacement string. The notices must show it unchanged.
  const notice: FailureNoticeDeps = {
    exit: (code) => void told.push(code),
    locale: () => 'en',
    logDirectory: '/logs/$&',
    settingsPath: '/settings.json',
    userData: '/data/$&',
    // Fails by default, so that trouble with stopping processes cannot keep the exit code from
    // arriving.
    terminateOwnedProcesses: () => {
      throw new Error('no permission')
    },
    record: (reason, detail) => void told.push([reason, detail]),
    interactive: () => true,
    ...deps,
  }
  return { ...frame, told, notice }
}

// The last case has no prototype and thus no toString: turning it into text throws, and it must
// still end as 'other'.
test.each([
  [new Error('SettingsInvalid: expected valid JSON'), 'settings', 'The settings file could not be read'],
  [
    new Error('Unsupported database schema version 9'),
    'database_newer',
    'This data was last opened by a newer',
  ],
  [new Error('UserDataUnwritable: EACCES'), 'user_data', 'cannot write into its data folder /data/$&.'],
  ['out of memory', 'other', 'Palimore could not start because of an unexpected error.'],
  [Object.create(null), 'other', 'Palimore could not start because of an unexpected error.'],
])('a start that fails is recorded, told and ends the process (%#)', async (error, kind, text) => {
  const { stand, told, notice, reportStartupFailure } = await load()
  reportStartupFailure(error, notice)
  expect(told).toEqual([['startup failed', expect.objectContaining({ kind })], 1])
  expect(stand.calls.errorBoxes).toEqual([
    { title: 'Palimore could not start', body: expect.stringContaining(text) },
  ])
})

test('the notice of a fatal error names the log folder and leaves the end to its caller', async () => {
  const { stand, told, notice, reportFatalExit } = await load({ locale: () => 'ZHX' })
  reportFatalExit(notice)
  // Neither a record nor an exit code: both are left to the caller.
  expect(told).toEqual([])
  expect(stand.calls.errorBoxes).toEqual([
    { title: 'Palimore 需要关闭', body: expect.stringMatching(/。\n\n详细信息见日志文件夹：\/logs\/\$&$/) },
  ])
})

test('before the application is ready there is no box, and the process ends all the same', async () => {
  const { stand, told, notice, reportStartupFailure } = await load({ interactive: () => false })
  reportStartupFailure(new Error('x'), notice)
  expect(stand.calls.errorBoxes).toEqual([])
  expect(told.at(-1)).toBe(1)
})
