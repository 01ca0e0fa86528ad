/*
 * Drives a PhaseRunner through cuts, limits, failing replies and replaced seats, on a clock that
 * moves only by hand. runnerWith builds a fresh runner, version and seat map, and hands back the
 * gate that releases the seat's reply and the marks that the seat was given. Tests that depend on
 * timing start a run without awaiting it, move the clock or open the gate, and only then await the
 * result; awaiting first would hang. What happened is then read from the run's result, the version
 * and the timing rows.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { Gate } from '../../../../test/support/gate'
import { HandClock } from '../../../../test/support/hand-clock'
import { Script } from '../../../../test/support/scripted/seats'
import type { SeatCallMarks } from '../../seats/call/call-marks'
import type { ChatSeat } from '../../seats/chat-seat'
import { SeatFailure } from '../../seats/seat-failure'
import { initialRequest } from '../prompts/requests/answer'
import { createSnapshot } from '../version/snapshot'
import { newVersionState } from '../version/version-state'
import { QUICK_BUDGET } from './budget'
import type { PhaseCall, PhaseRunnerDeps } from './phase-call'
import { PhaseRunner } from './phase-runner'
import { TimingRecorder } from './timing-recorder'
import { sleepOn } from './waiting'

const snapshot = createSnapshot({ question: 'Why?', language: 'en', tier: 'quick', web: 'off' })
const CAP = QUICK_BUDGET.hardCapMs

/** Seat A answers when the gate opens, and is deaf to any abort. */
function runnerWith(deps: Partial<PhaseRunnerDeps> = {}, seat: Partial<ChatSeat> = {}) {
  const clock = new HandClock()
  const gate = new Gate()
  const timing = new TimingRecorder(clock.now)
  const marks: SeatCallMarks[] = []
  const read: string[] = []
  // The abort signal, a third argument, is left out, so a cut cannot settle this call and the
  // runner's grace period becomes visible. The marks are kept in the order of the calls: marks[0]
  // belongs to the first.
  const answer: ChatSeat['call'] = (_request, given) => {
    marks.push(given)
    return gate.pass().then(() => 'reply')
  }
  // The overrides come after `call`, so a test can put in its own. The runner reads this same
  // object, so a test can add or replace a seat later.
  const seats = { A: { ...new Script().seat('A'), call: answer, ...seat } }
  const runner = new PhaseRunner({
    seats,
    timing,
    budget: QUICK_BUDGET,
    now: clock.now,
    sleep: sleepOn(clock.after),
    interjected: () => false,
    stopped: () => false,
    captureIdentity: (_slot, producer) => () => producer.identity(),
    emit: () => {},
    ...deps,
  })
  // Sets the window's start to the clock's present time, so that exactly CAP milliseconds remain.
  runner.openWindow()
  const call: PhaseCall<unknown> = {
    slot: 'A',
    phase: 'initial',
    request: initialRequest(snapshot, 'A', QUICK_BUDGET),
    // push returns the new length, so the first reply read has the value 1. That is the 1 in the
    // expected results.
    parse: () => read.push('parsed'),
    onLate: () => read.push('late'),
  }
  // Moving the clock only makes timers due. The setImmediate lets the promise callbacks behind
  // them run before the test looks.
  const pass = (ms: number) => {
    clock.advance(ms)
    return setImmediate()
  }
  // Reads the recorder made here. A test that passes its own `timing` in `deps` must read that one
  // instead.
  const rows = () => timing.report().phases
  const version = newVersionState(snapshot, 'A')
  return { runner, version, call, gate, clock, pass, read, rows, timing, seats, marks }
}

test('a cut group is waited for 200 ms, and what comes after the cut is never read', async () => {
  const { runner, version, call, gate, pass, read, rows } = runnerWith()
  const result = runner.run(version, [call])
  await pass(CAP)
  // The cut came at CAP and the grace is 200 ms, so at 199 the step still waits and one more
  // millisecond releases it.
  await pass(199)
  expect(runner.inFlight()).toBe(true)
  await pass(1)
  expect(await result).toEqual({ results: {}, interrupted: true })
  expect(version).toMatchObject({ stoppedBy: 'boundary', stoppedIn: 'initial' })

  gate.open()
  // No time passes; this only lets the late reply reach onLate. It ends 200 ms after the abort,
  // which the row records.
  await pass(0)
  expect(read).toEqual(['late'])
  expect(rows()).toMatchObject([{ outcome: 'aborted', consumedAfterAbortMs: 200 }])
})

test('an answer that arrived while the machine slept past the cap is read', async () => {
  const { runner, version, call, gate, clock, read } = runnerWith()
  const result = runner.run(version, [call])
  // The deadline is noticed 3,600,000 ms late, far beyond the 5,000 that count as sleep, so the
  // runner grants another 1,000 ms in which the gate opens.
  clock.sleep(CAP + 3_600_000)
  await setImmediate()
  gate.open()
  expect(await result).toEqual({ results: { A: 1 }, interrupted: false })
  expect(read).toEqual(['parsed'])
  // There is no time for another call.
  await runner.run(version, [call])
  // The first run left no mark on the version. This one comes from the second, which is refused
  // before any call is launched.
  expect(version.stoppedBy).toBe('boundary')
})

const softCut = { code: 'own_deadline', slot: null, detail: '' }
// The window's end is compared with the group's deadline. At CAP - 1 the group's own end comes
// first and its softCut is noted; at CAP + 1 the window has ended, which stops the version only if
// it needs the group. Without a softCut, the default diagnostic is noted.
test.each([
  { deadline: CAP - 1, isNeeded: true, softCut, stoppedBy: undefined, noted: ['own_deadline'] },
  { deadline: CAP + 1, isNeeded: true, softCut, stoppedBy: 'boundary', noted: [] },
  { deadline: CAP + 1, isNeeded: false, stoppedBy: undefined, noted: ['source_confirm_soft_deadline'] },
])(
  'a group with $deadline ms of its own leaves $stoppedBy and $noted',
  async ({ deadline, stoppedBy, noted, ...terms }) => {
    const { runner, version, call, gate, pass } = runnerWith()
    const result = runner.run(version, [call], {}, { ...terms, deadline: runner.deadlineAfter(deadline) })
    await pass(Math.min(deadline, CAP))
    // The reply lands within the grace period, yet the run still counts as interrupted because the
    // cut came first.
    gate.open()
    expect((await result).interrupted).toBe(true)
    expect(version.stoppedBy).toBe(stoppedBy)
    expect(version.diagnostics.map(({ code }) => code)).toEqual(noted)
  },
)

test('nothing starts at a limit, and only a group that the version needs holds it', async () => {
  const limitHit = () =>
    ({ slot: 'A', kind: 'usd', spent: 1, cap: 2, next: 2, metering: 'unavailable' }) as const
  const { runner, version, call, rows } = runnerWith({ limitHit })
  // An empty list returns before the limit is looked at, so it is not interrupted even here.
  expect((await runner.run(version, [])).interrupted).toBe(false)
  expect((await runner.run(version, [call], {}, { isNeeded: false })).interrupted).toBe(true)
  expect(version.stoppedIn).toBeNull()
  await runner.run(version, [call])
  expect(version.spendHold).toEqual({
    slot: 'A',
    spentUsd: 1,
    capUsd: 2,
    nextUsd: 2,
    metering: 'unavailable',
  })
  expect(rows()).toEqual([])
})

test('a missing seat, a landing that throws and a reply that was empty are noted, never thrown', async () => {
  const { runner, version, call, gate } = runnerWith({}, { replyFailure: () => 'empty_reply' })
  // Acts as a reader does: it notes reply_invalid and returns null. The call then rewrites that
  // entry in place as reply_empty, because the seat knows the cause.
  const unusable = () => {
    version.diagnostics.push({ code: 'reply_invalid', slot: 'A', detail: 'expected an object' })
    return null
  }
  gate.open()
  const calls = [{ ...call, slot: 'B' as const }, call, { ...call, parse: unusable }]
  const result = await runner.run(version, calls, () => Promise.reject(new Error('disk full')))
  // The value stays although its landing threw, and the unusable reply does not overwrite it.
  expect(result).toEqual({ results: { A: 1 }, interrupted: false })
  expect(version.diagnostics).toEqual([
    { code: 'seat_call_failed', slot: 'B', detail: 'chat_seat_missing: B' },
    { code: 'reply_empty', slot: 'A', detail: 'reply_empty cause=empty_reply' },
    { code: 'source_ledger_failed', slot: 'A', detail: 'disk full' },
  ])
})

test('an answer that breaks off is asked for once more, and other replies are not', async () => {
  const failure = new SeatFailure('unreachable', 'stream_server_error', { retryable: true })
  // Both marks are needed for a repeat without `repeatsLater`: the failure must be retryable and
  // the reply cut. Even then only an answer phase is repeated, so the cross check is not.
  const cut = Object.assign(failure, { hasCutReply: true })
  const { runner, version, call, rows } = runnerWith({}, { call: () => Promise.reject(cut) })
  await runner.run(version, [call, { ...call, phase: 'cross_check' }])
  expect(rows().map(({ phase }) => phase)).toEqual(['initial', 'cross_check', 'initial'])
  // Three rows give two entries, since a failed call that another replaces notes nothing. The
  // repeat fails alike and is not repeated again.
  expect(version.diagnostics.map(({ code }) => code)).toEqual(['seat_call_failed', 'seat_call_failed'])
})

test('a reply that is cut stays as far as it was written, that of the seat that began first before the other', async () => {
  const { runner, version, call, pass, marks, seats } = runnerWith()
  Object.assign(seats, { B: { ...seats.A, slot: 'B' } })
  const result = runner.run(version, [call, { ...call, slot: 'B' }])
  // The calls are launched before run first yields, so both marks exist by now.
  marks[1]?.draft?.({ lead: 'Begun', points: [] })
  marks[0]?.draft?.({ lead: 'Whole.', points: [] })
  marks[0]?.summary?.({ lead: 'Whole.', points: [] })
  marks[1]?.draft?.({ lead: 'Begun first', points: [] })
  await pass(CAP)
  await pass(200)
  await result
  // Rewriting a key keeps its place in the object, so B stays first although its last text came
  // after A's.
  expect(Object.entries(version.summaryStreams ?? {}).map(([slot, { lead }]) => [slot, lead])).toEqual([
    ['B', 'Begun first'],
    ['A', 'Whole.'],
  ])
})

test('a seat that was replaced tells the user nothing more, and does not speak for its slot', async () => {
  const waits: number[] = []
  const { runner, version, call, gate, rows, timing, seats, marks } = runnerWith({
    waiting: ({ ms }) => waits.push(ms),
  })
  const result = runner.run(version, [call])
  marks[0]?.waiting?.({ ms: 1 })
  // The running call compares its seat with this entry at each mark and at its end, so the swap
  // silences it at once.
  seats.A = new Script().seat('A')
  marks[0]?.waiting?.({ ms: 2 })
  marks[0]?.summary?.({ lead: 'Stale.', points: [] })
  gate.open()
  await result
  expect(waits).toEqual([1])
  expect(version.summaryStreams).toBeUndefined()
  // The row still tells who answered, but the replaced seat's identity is not entered for the
  // slot.
  expect(rows()).toMatchObject([{ outcome: 'completed', identity: { vendor: 'anthropic' } }])
  expect(timing.report().identities).toEqual([])
})

test('a seat that can search has read the web once it has answered, whatever it reported, and after a restart too', async () => {
  const timing = new TimingRecorder(Date.now)
  const access = {
    writesFiles: false,
    runsCommands: false,
    web: 'read_only_search',
    workspace: null,
  } as const
  const captureIdentity: PhaseRunnerDeps['captureIdentity'] = (_slot, seat) => () => ({
    ...seat.identity(),
    access,
  })
  const { runner, version, call, gate } = runnerWith({ timing, captureIdentity })
  const result = runner.run(version, [call])
  // A call under way does not count; only a completed row whose access allows search does.
  expect(runner.hasReadWeb()).toBe(false)
  gate.open()
  await result
  expect(runner.hasReadWeb()).toBe(true)

  // The new runner has nothing but the restored rows, which shows that the answer rests on the
  // report and not on the runner's memory.
  const restored = TimingRecorder.fromReport(timing.report(), Date.now, Date.now())
  expect(runnerWith({ timing: restored }).runner.hasReadWeb()).toBe(true)
  expect(runnerWith().runner.hasReadWeb()).toBe(false)
})
