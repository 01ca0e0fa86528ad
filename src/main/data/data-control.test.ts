/*
 * Runs whole clears, exports and recoveries against a profile of files and judges them by the
 * answer, the recorded steps and the names left on the disk. `controlOf` plays one run of the
 * application, with outer ports that mostly write their names into a shared list; `startAgain`
 * plays the next start on the same profile. Two runs share nothing but those files, so what a
 * later one knows it has from the marker. Many tests let one disk operation fail through
 * `refusing`, start again with the same or a sound disk, and compare `profile.left()`.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import {
  DATA_FILES,
  dataProfile,
  failingPort,
  KEY_FILES,
  STRANGERS,
} from '../../../test/support/data-profile'
import type { MessageBoxOptions, ShellRequest } from '../../shell/shell'
import { CLEAR_ITEM_IDS } from './clear/items'
import { PENDING_MARKER_FILE } from './clear/marker'
import { createClearApiKeys } from './clear/removals'
import { buildClearTargets, type DataControlConfig } from './clear/targets'
import { createDataControl, type DataControlPorts } from './data-control'
import { createClearLabels } from './labels'
import { dataControlConfig } from './layout'
import { recoverPendingClear } from './wiring'

type Profile = ReturnType<typeof dataProfile>

const REQUEST: ShellRequest = { window: null }
/**
 * Sorted, because it is compared in order with the names that `left()` gives.
 */
const EVERYTHING = [...DATA_FILES, ...KEY_FILES, ...STRANGERS].sort()
/**
 * Button 1 goes on and button 0 cancels. The ticked box asks for the keys to be deleted too; `NO`
 * has it ticked as well, so a cancel shows in the button alone.
 */
const YES = { response: 1, checkboxChecked: true }
const NO = { response: 0, checkboxChecked: true }

function controlOf(
  profile: Profile,
  ports: Partial<DataControlPorts> = {},
  changes: Partial<DataControlConfig> = {},
) {
  const config = { ...dataControlConfig(profile.layout), ...changes }
  // Taken out of the ports first, so that the removal of the keys meets the same failing disk as
  // the rest of the clear.
  const { fs = profile.fs } = ports
  const steps: string[] = []
  // The name is recorded when the port is called, not when it is built, so the list shows the
  // order of the calls.
  const step = (name: string) => async () => void steps.push(name)
  const control = createDataControl(
    {
      fs,
      confirm: async () => YES,
      exporter: { exportAll: async () => ({ status: 'done', conversations: 0 }) },
      freeze: freezes(steps),
      stopChat: () => step('stopChat')().then(() => ({ stopped: true })),
      closeDb: step('closeDb'),
      clearApiKeys: createClearApiKeys(
        fs,
        buildClearTargets(config).find(({ id }) => id === 'keys'),
      ),
      clearWebStorage: step('clearWebStorage'),
      relaunch: step('relaunch'),
      quit: step('quit'),
      // This number ends the names of the folders that a clear sets aside, as in
      // "chat.clearing-7".
      now: () => 7,
      randomId: () => 'id',
      // Log lines go into the same list as the steps, so an empty list also proves that nothing
      // was said.
      say: (line) => steps.push(line),
      ...ports,
    },
    config,
    { clear: createClearLabels(() => 'en') },
  )
  return { control, steps }
}

function freezes(steps: string[] = []) {
  // `push` answers the new length, which is at least 1, so one expression records the name and
  // reports the writer as frozen.
  const freeze = (name: string) => async () => ({ frozen: steps.push(name) > 0 })
  return {
    folders: freeze('folders'),
    consent: freeze('consent'),
    credentials: freeze('credentials'),
    lastBreath: freeze('lastBreath'),
    logger: freeze('logger'),
    settings: freeze('settings'),
  }
}

/**
 * By default the disk works again at this start; a test passes its failing port once more when the
 * obstacle is to last.
 */
async function startAgain({ layout, fs: sound }: Profile, fs = sound, whenWindowsPrepared = async () => {}) {
  const said: string[] = []
  const say = (line: string) => said.push(line)
  const { status } = await recoverPendingClear({
    layout,
    fs,
    whenWindowsPrepared,
    clearWebStorage: async () => {},
    randomId: () => 'r',
    say,
  })
  return { status, said }
}

const markerOf = ({ at }: Profile) => JSON.parse(readFileSync(at(PENDING_MARKER_FILE), 'utf8'))
/**
 * The part may stand anywhere in the path, so "/chat" also fits "/chat-seats" and what lies below
 * either.
 */
const refusing = ({ fs }: Profile, refused: string, part: string) =>
  failingPort(fs, (operation, path) => operation === refused && path.includes(part))

test.each([true, false])(
  'a clear stills every writer, removes all, and restarts (keys too: %s)',
  async (keys) => {
    const profile = dataProfile()
    const { control, steps } = controlOf(profile, {
      confirm: async () => ({ ...YES, checkboxChecked: keys }),
    })
    const clearing = control.clearAll(REQUEST)
    // Nothing is awaited since the first call, so these two are refused only because the state
    // turns to "clearing" before the first await.
    const meanwhile = [control.clearAll(REQUEST), control.exportAll(REQUEST)]
    expect(await Promise.all(meanwhile)).toMatchObject([{ phase: 'busy' }, { reason: 'clear_running' }])
    expect(await clearing).toMatchObject({ status: 'done', keysDeleted: keys })
    // The whole text is compared: an extra step, a log line or another order fails. Writers are
    // frozen before the chat stops, and the database closes after that.
    expect(steps.join(' ')).toBe(
      'settings logger lastBreath credentials consent folders stopChat closeDb clearWebStorage relaunch',
    )
    expect(profile.left()).toEqual([...STRANGERS, ...(keys ? [] : KEY_FILES)].sort())
    // A finished clear does not return the control to "idle"; until the restart a further one is
    // refused.
    expect(await control.clearAll(REQUEST)).toMatchObject({ phase: 'busy' })
  },
)

test.each([
  ['the first box is cancelled', () => vi.fn().mockResolvedValueOnce(NO), { status: 'canceled' }],
  [
    'the second is',
    () => vi.fn().mockResolvedValueOnce(YES).mockResolvedValueOnce(NO),
    { status: 'canceled' },
  ],
  ['no box can be shown', () => vi.fn().mockRejectedValue(new Error('no window')), { phase: 'dialog' }],
])('nothing is frozen or removed when %s', async (_when, confirm, result) => {
  const profile = dataProfile()
  const { control, steps } = controlOf(profile, { confirm: confirm() })
  expect(await control.clearAll(REQUEST)).toMatchObject(result)
  // Back in "idle", the control would take a new clear or an export, unlike after a failure that
  // comes once the freezing has begun.
  expect([control.state(), steps, profile.left()]).toEqual(['idle', [], EVERYTHING])
})

test('folders that look wrong end a clear before its first box', async () => {
  const profile = dataProfile()
  // A home folder equal to the data folder is what makes this configuration unacceptable.
  const { control, steps } = controlOf(profile, {}, { homeDir: profile.userData })
  expect(await control.clearAll(REQUEST)).toMatchObject({ phase: 'precondition' })
  expect(steps).toEqual(['The configuration was not acceptable. Nothing was deleted.'])
  expect([control.state(), profile.left()]).toEqual(['idle', EVERYTHING])
})

test.each<[string, (profile: Profile) => Partial<DataControlPorts>]>([
  [
    'a writer does not freeze',
    () => ({ freeze: { ...freezes(), consent: async () => ({ frozen: false }) } }),
  ],
  ['the chat does not stop in time', () => ({ stopChat: () => new Promise(() => {}) })],
  ['the stop fails', () => ({ stopChat: () => Promise.reject(new Error('sync')) })],
  ['the marker cannot be flushed', (profile) => ({ fs: refusing(profile, 'sync', PENDING_MARKER_FILE) })],
])('nothing is removed when %s', async (_when, ports) => {
  const profile = dataProfile()
  // One millisecond, because the stop that never settles can be ended by the deadline alone.
  const { control } = controlOf(profile, ports(profile), { stopChatDeadlineMs: 1 })
  expect(await control.clearAll(REQUEST)).toEqual({ status: 'failed', phase: 'precondition', items: [] })
  // An export runs only in "idle". This refusal shows that the failed clear left the state behind
  // it, although no file is gone.
  expect(await control.exportAll(REQUEST)).toMatchObject({ phase: 'cleared_state' })
  expect(profile.left()).toEqual(EVERYTHING)
})

test('a marker that does not read back is not left for the next start to act on', async () => {
  const profile = dataProfile()
  const { control } = controlOf(profile, { fs: refusing(profile, 'readText', PENDING_MARKER_FILE) })
  expect(await control.clearAll(REQUEST)).toMatchObject({ phase: 'precondition' })
  // The list has no marker in it, so the clear took back the one it had written; left there, it
  // would have the next start remove everything.
  expect(profile.left()).toEqual(EVERYTHING)
})

test('an application that cannot restart quits', async () => {
  // This port replaces the recording one, so "relaunch" is missing from the steps and "quit" comes
  // last.
  const { control, steps } = controlOf(dataProfile(), { relaunch: () => Promise.reject(new Error('spawn')) })
  expect(await control.clearAll(REQUEST)).toMatchObject({ status: 'done' })
  expect(steps.at(-1)).toBe('quit')
})

test('a retry offers the earlier choice, and carries the earlier marker on', async () => {
  const profile = dataProfile()
  const boxes: MessageBoxOptions[] = []
  let time = 7
  const { control, steps } = controlOf(profile, {
    fs: refusing(profile, 'unlink', 'Palimore.'),
    // `push` never answers less than 0, so this keeps the box for later and leaves the keys
    // unticked in one go.
    confirm: async (box) => ({ response: 1, checkboxChecked: boxes.push(box) < 0 }),
    // Each clear gets its own number: 7 for the first and 8 for the second, as the set-aside names
    // below show.
    now: () => time++,
  })
  expect(await control.clearAll(REQUEST)).toMatchObject({ status: 'partial' })
  // The first clear moved the chat folder away; without a new one the second would have nothing to
  // rename there.
  profile.put('chat/again')
  await control.clearAll(REQUEST)

  // Two boxes for each clear, the first without a checkbox. The keys are offered ticked at first,
  // then unticked as the user had left them.
  expect(boxes.map((box) => box.checkboxChecked)).toEqual([undefined, true, undefined, false])
  // A box without a default button would look up index -1, find undefined and fail here.
  for (const box of boxes) expect(box.buttons[box.defaultId ?? -1]).toBe('Cancel')
  const renamed = [
    { from: 'chat', to: 'chat.clearing-7' },
    { from: 'chat-seats', to: 'chat-seats.clearing-7' },
    { from: 'chat', to: 'chat.clearing-8' },
  ]
  // The creation time stays 7 and the first two renames are kept, with the third added, so folders
  // set aside by either clear can still be found. As text, the order of the keys counts too.
  expect(readFileSync(profile.at(PENDING_MARKER_FILE), 'utf8')).toBe(
    `${JSON.stringify({ version: 1, createdAtMs: 7, deleteKeys: false, itemIds: CLEAR_ITEM_IDS, renamed })}\n`,
  )
  expect(steps).not.toContain('relaunch')
})

test('an export that is not whole must be accepted before the clear that follows it', async () => {
  const profile = dataProfile()
  // The first answer goes to the question about the export. The later ones cover that question
  // again and then both boxes of the clear.
  const confirm = vi.fn().mockResolvedValueOnce(NO).mockResolvedValue(YES)
  const { control } = controlOf(profile, {
    confirm,
    exporter: {
      exportAll: async () => ({ status: 'partial', conversations: 1, skipped: [], unreadable: [] }),
    },
  })
  expect(await control.exportThenClear(REQUEST)).toEqual({ status: 'canceled' })
  expect(confirm.mock.lastCall?.[0].buttons).toEqual(['Cancel', 'Clear anyway'])
  expect(await control.exportThenClear(REQUEST)).toMatchObject({ status: 'done' })
})

test('cut off before any one operation on the disk, a clear has removed nothing or is finished at the next start', async () => {
  const cutAfter = async (lifetime: number) => {
    const profile = dataProfile()
    let operations = 0
    let begun = false
    const fs = failingPort(profile.fs, (operation, path) => {
      // With a lifetime of 3, three operations work and the fourth and all later ones fail, as if
      // the process had ended there.
      const dead = ++operations > lifetime
      // A look at the chat folder that still worked marks the start of the removal. From then on
      // the old files must all be gone in the end, even if no marker is left.
      begun ||= !dead && operation === 'lstat' && path === profile.at('chat')
      return dead
    })
    const { status } = await controlOf(profile, { fs }).control.clearAll(REQUEST)
    // Read before the next start, which removes the marker when it finishes the clear.
    const marked = profile.left().includes(PENDING_MARKER_FILE)
    expect(await startAgain(profile)).toEqual({ status: marked ? 'done' : 'none', said: [] })
    // A write of the marker that was cut off can leave its temporary file, whose name carries the
    // "id" from `controlOf`.
    const left = profile.left().filter((name) => name !== `${PENDING_MARKER_FILE}.id.tmp`)
    // The folder that an earlier clear had set aside goes at a start even without a marker.
    const untouched = EVERYTHING.filter((name) => !name.startsWith('chat.clearing-5'))
    expect(left, `after ${lifetime} operations`).toEqual(marked || begun ? STRANGERS : untouched)
    return status
  }
  const endings = new Set<string>()
  // Side by side, since a slow disk takes its time for each.
  for (let lifetime = 0; !endings.has('done'); lifetime += 20) {
    // Lifetimes 0 to 19, then 20 to 39, and so on, until one is long enough for a whole clear.
    const lifetimes = Array.from({ length: 20 }, (_, more) => lifetime + more)
    for (const status of await Promise.all(lifetimes.map(cutAfter))) endings.add(status)
  }
  // All three must occur, which proves that the cuts fell before the removal, within it and after
  // it.
  expect(endings).toEqual(new Set(['failed', 'partial', 'done']))
})

// The last column holds the items still in the marker after one restart; null means that there is
// no marker. Logs may be tried again, while the settings are given up, since a later try would hit
// new ones. A marker that cannot be deleted is emptied instead.
test.each([
  ['a log', 'unlink', 'Palimore.', 'logs', ['logs']],
  ['the settings', 'unlink', 'settings.json', 'settings', null],
  ['the consent', 'unlink', 'consent.json', 'consent', null],
  ['the questions', 'rename', '/chat', 'chat', null],
  ['their set-aside folder', 'rmTree', '/chat.clearing', 'chat', null],
  ['the marker', 'unlink', PENDING_MARKER_FILE, 'pending-marker', []],
])(
  'when %s can never be removed, what the user makes afterwards survives',
  async (_what, operation, part, id, retried) => {
    const profile = dataProfile()
    const fs = refusing(profile, operation, part)
    await controlOf(profile, { fs }).control.clearAll(REQUEST)
    const first = await startAgain(profile, fs)
    expect(first.status).toBe('partial')
    expect(first.said).toContain(`clear recovery could not remove ${id}: io`)
    expect(profile.left().includes(PENDING_MARKER_FILE) ? markerOf(profile).itemIds : null).toEqual(retried)

    // Logs, crash data and set-aside folders are left out of what the user makes anew, as a later
    // start may still remove those.
    const made = [...DATA_FILES, ...KEY_FILES].filter((name) => !/^(logs|Crashpad|chat\.clearing)/.test(name))
    for (const name of made) profile.put(name)
    await startAgain(profile, fs)
    // The second start has a sound disk, where a removal still on the list would now succeed and
    // take the new files.
    await startAgain(profile)
    expect(profile.left()).toEqual([...made, ...STRANGERS].sort())
  },
)

test('a start waits for the browser only when it has a clear to finish, and before it removes anything', async () => {
  const profile = dataProfile()
  const browserStarts = vi.fn(async () => {
    // Gives way for a turn, so that a recovery that did not wait would already have removed the
    // settings when the next line looks.
    await nextTurn()
    expect(profile.left()).toContain('settings.json')
    // Stands for what the browser writes as it starts; the clear must remove it as well, hence the
    // wait.
    profile.put('Crashpad/new/settings.dat')
  })
  await startAgain(profile, profile.fs, browserStarts)
  expect(browserStarts).not.toHaveBeenCalled()

  await controlOf(profile, { fs: refusing(profile, 'unlink', 'settings.json') }).control.clearAll(REQUEST)
  expect(await startAgain(profile, profile.fs, browserStarts)).toEqual({ status: 'done', said: [] })
  expect([browserStarts.mock.calls.length, profile.left()]).toEqual([1, STRANGERS])
})

test('a marker that cannot be read at one start does not clear, at a later one, what was made since', async () => {
  const profile = dataProfile()
  await controlOf(profile, { fs: refusing(profile, 'unlink', 'Palimore.') }).control.clearAll(REQUEST)
  const first = await startAgain(profile, refusing(profile, 'readText', PENDING_MARKER_FILE))
  profile.put('chat/new')
  await startAgain(profile)
  expect(profile.left()).toContain('chat/new')
  expect(first).toEqual({
    status: 'failed',
    said: ['clear recovery gave up a marker that it could not read'],
  })
})

test('a clear that could not start leaves no whole marker in the place of a shortened one', async () => {
  const profile = dataProfile()
  const stuckLog = refusing(profile, 'unlink', 'Palimore.')
  await controlOf(profile, { fs: stuckLog }).control.clearAll(REQUEST)
  // This start cuts the marker down to the logs, so the new chat file is no longer covered by it.
  await startAgain(profile, stuckLog)
  profile.put('chat/new')
  let reads = 0
  // Only reads are counted. The first works, and the second, with which the new marker would be
  // checked, fails; had that marker stayed, the next start would remove the new chat.
  const fs = failingPort(profile.fs, (operation) => operation === 'readText' && ++reads > 1)
  expect(await controlOf(profile, { fs }).control.clearAll(REQUEST)).toMatchObject({ phase: 'precondition' })
  await startAgain(profile)
  expect(profile.left()).toContain('chat/new')
})

test('with a damaged marker only what a clear had set aside goes, and it stays until a clear replaces it', async () => {
  const profile = dataProfile()
  writeFileSync(profile.at(PENDING_MARKER_FILE), '{"version":1')
  const resumed = controlOf(profile).control
  expect(await resumed.resumePendingClear()).toEqual({ status: 'failed', phase: 'resume', items: [] })
  const kept = EVERYTHING.filter((name) => !name.startsWith('chat.clearing-5'))
  // "clear-pending" refuses an export but lets `clearAll` through, which is how the user gets out
  // of this state.
  expect([resumed.state(), profile.left()]).toEqual(['clear-pending', [...kept, PENDING_MARKER_FILE].sort()])
  expect(await resumed.clearAll(REQUEST)).toMatchObject({ status: 'done' })
})
