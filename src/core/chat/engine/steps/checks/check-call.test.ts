/*
 * Runs whole questions with scripted vendor failures and a clock that moves only when a test moves
 * it, to pin down when a failed check is asked for again. Failures are scripted before the run
 * starts, because the checks begin as soon as the answers are in. Time is then passed up to, or
 * exactly onto, the moment a repeat is due, and the calls made so far are counted together with
 * the question's status. Two paths lead to another call: the wait inside the call itself, and the
 * next step, which asks once more for a check that is missing.
 */
import { expect, test } from 'vitest'
import { QuestionRun } from '../../../../../../test/support/questions/question-run'
import { QUESTION_TIERS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { leadingSlot } from '../../../../../shared/rules/dispute'
import type { WaitingNote } from '../../../runner/phase-call'

const checksBy = ({ calls }: QuestionRun, slot: SeatSlot) =>
  calls.filter((call) => call === `${slot} cross_check`).length
const statusOf = (run: QuestionRun) => run.view().run.status
/**
 * Takes the last matching phase, so a repeated check hides the outcome of the call before it.
 */
const latestOutcome = (run: QuestionRun, slot: SeatSlot) =>
  run.view().timing.phases.findLast((call) => call.slot === slot && call.phase === 'cross_check')?.outcome

test.each(QUESTION_TIERS.filter((tier) => tier !== 'single'))(
  'a %s question keeps its checks where both vendors are overloaded for a moment, and they count as running meanwhile',
  async (tier) => {
    const run = new QuestionRun({ tier })
    // No slot is named, so the two failures are shared: each seat loses its first check, and its
    // repeat succeeds.
    run.script.fail({ phase: 'cross_check', times: 2 }, 'unreachable')
    await run.start()
    await run.pass(9_999)
    expect([checksBy(run, 'A'), checksBy(run, 'B')]).toEqual([1, 1])
    expect([latestOutcome(run, 'A'), latestOutcome(run, 'B')]).toEqual(['running', 'running'])
    await run.pass(1)
    expect(statusOf(run)).toBe('committed')
    expect(run.version.checked).not.toBeNull()
    expect([checksBy(run, 'A'), checksBy(run, 'B')]).toEqual([2, 2])
    expect(run.version.diagnostics.map(({ code }) => code)).not.toContain('seat_call_failed')
    // Nobody hears that the check has ended without hearing at once that it goes on.
    const told = run.events.map(({ type }) => type)
    // Picks the event that directly follows each failed end; with one failure per seat, two starts
    // are expected.
    const ends = run.events.flatMap((event, at) =>
      event.type === 'phase_ended' && event.outcome === 'failed' ? [told[at + 1]] : [],
    )
    expect(ends).toEqual(['phase_started', 'phase_started'])
  },
)

// An overloaded vendor gets three calls: the first, its repeat after 10,000 ms, and the one made
// by the next step, which does not wait again because a failure is already on record. A refused
// key skips the repeat, which leaves two.
test.each([
  ['waits once while its vendor stays overloaded', 'unreachable', 10_000, 3],
  ['does not wait where the key is refused', 'bad_key', 0, 2],
] as const)('a check %s', async (_, refusal, waitMs, calls) => {
  const run = new QuestionRun()
  run.script.fail({ slot: 'B', phase: 'cross_check' }, refusal)
  await run.start()
  await run.pass(waitMs)
  expect(statusOf(run)).toBe('failed')
  expect(checksBy(run, 'B')).toBe(calls)
  // A retry waits again.
  await run.pass(1)
  // Not awaited, since in the overloaded case it is still waiting when the status is read. The
  // millisecond passed before it keeps the old failures out of the new window: a failed call that
  // started at the very moment the window opens would count as its own, and no wait would be
  // granted.
  void run.engine.continueCheck()
  await run.pass(0)
  expect(statusOf(run)).toBe(waitMs > 0 ? 'running' : 'failed')
})

// The wait is the time the vendor names, but no less than 10,000 ms: 5,000 becomes 10,000, while
// 40,000 stays as it is. Beyond 60,000 ms there is no wait at all.
test.each([
  [5_000, 10_000, []],
  [40_000, 40_000, [40_000]],
  [60_000, 60_000, [60_000]],
  // Asked again by the next step, at once.
  [61_000, 0, []],
])(
  'a check whose vendor asks for %i ms is made again after %i ms, and the user is told how long: %j',
  async (namedMs, waitMs, told) => {
    const notes: WaitingNote[] = []
    const run = new QuestionRun({ options: { onWaiting: (note) => notes.push(note) } })
    run.script.fail({ slot: 'B', phase: 'cross_check', times: 1 }, 'quota', namedMs)
    await run.start()
    if (waitMs > 0) {
      await run.pass(waitMs - 1)
      expect([checksBy(run, 'B'), latestOutcome(run, 'B')]).toEqual([1, 'running'])
      await run.pass(1)
    }
    expect([statusOf(run), checksBy(run, 'B')]).toEqual(['committed', 2])
    expect(notes.map(({ ms }) => ms)).toEqual(told)
  },
)

// The window lasts 300,000 ms. With 55,000 left, a wait of 10,000 still leaves 45,000 for the
// repeat, so the check waits. With 54,999 it does not wait, but the next step still asks at once,
// hence two calls. With 44,999 the next step gives the seat up too.
test.each([
  [55_000, 'running', 1],
  [54_999, 'failed', 2],
  [44_999, 'failed', 1],
] as const)('a check that fails with %i ms left is %s, after %i calls', async (leftMs, status, calls) => {
  const run = new QuestionRun()
  const check = run.script.hold({ slot: 'B', phase: 'cross_check' })
  run.script.fail({ slot: 'B', phase: 'cross_check' }, 'unreachable')
  await run.start()
  await run.pass(300_000 - leftMs)
  check.open()
  await run.pass(0)
  expect([statusOf(run), checksBy(run, 'B')]).toEqual([status, calls])
})

test('nothing is asked for once the machine has slept through the wait', async () => {
  const run = new QuestionRun()
  run.script.fail({ slot: 'B', phase: 'cross_check' }, 'unreachable')
  await run.start()
  // Only 20,000 ms of the window are left on waking, too few for another call, so both the repeat
  // and the next step's call are dropped.
  run.clock.sleep(280_000)
  await run.pass(0)
  expect([statusOf(run), checksBy(run, 'B')]).toEqual(['failed', 1])
})

test('nobody waits for the check of a seat that has no answer', async () => {
  const run = new QuestionRun({ tier: 'deep' })
  // A's answer is held back so that B has already failed to answer by the time its check of A
  // could be asked for. Passing 0 ms is then enough for the question to fail, which shows that no
  // wait was begun.
  const answer = run.script.hold({ slot: 'A', phase: 'initial' })
  run.script.fail({ slot: 'B' }, 'unreachable')
  await run.start()
  answer.open()
  await run.pass(0)
  expect(statusOf(run)).toBe('failed')
})

/** Where the vendor names no time, and where it names the longest that is waited for. */
const WAITS = [
  { namedMs: undefined, passedMs: 5_000 },
  { namedMs: 60_000, passedMs: 55_000 },
]

test.each(WAITS)(
  'a stop after $passedMs ms ends the wait, and going on asks for the check at once',
  async ({ namedMs, passedMs }) => {
    const run = new QuestionRun()
    run.script.fail({ slot: 'B', phase: 'cross_check', times: 1 }, 'unreachable', namedMs)
    await run.start()
    await run.pass(passedMs)
    run.engine.stop()
    await run.pass(0)
    expect(statusOf(run)).toBe('stopped_at_boundary')
    expect(latestOutcome(run, 'B')).toBe('aborted')
    // Longer than either wait, so a repeat that had outlived the stop would show up as a second
    // call.
    await run.pass(60_000)
    expect(checksBy(run, 'B')).toBe(1)
    await run.engine.continueCheck()
    expect([statusOf(run), checksBy(run, 'A'), checksBy(run, 'B')]).toEqual(['committed', 1, 2])
  },
)

test.each(WAITS.flatMap((wait) => (['soft', 'hard'] as const).map((mode) => ({ ...wait, mode }))))(
  'a $mode message after $passedMs ms ends the wait, and the draft is checked beside the next answer',
  async ({ mode, namedMs, passedMs }) => {
    const run = new QuestionRun()
    run.script.fail({ slot: 'B', phase: 'cross_check', times: 1 }, 'unreachable', namedMs)
    // The next answer stays open, so the draft's check has to finish without it. The draft is read
    // as the first version, since the message starts another one.
    run.script.hold({ phase: 'respond' })
    await run.start()
    await run.pass(passedMs)
    expect(checksBy(run, 'B')).toBe(1)
    run.engine.interject('And then?', mode)
    await run.pass(0)
    expect([checksBy(run, 'A'), checksBy(run, 'B')]).toEqual([1, 2])
    expect(run.view().versions[0]?.checked).not.toBeNull()
    await run.pass(60_000)
    expect(checksBy(run, 'B')).toBe(2)
  },
)

test('a question that is paused at its spend cap meanwhile asks nobody', async () => {
  let line = 100
  const run = new QuestionRun({ options: { spendCapUsdFor: () => line } })
  run.script.fail({ slot: 'B', phase: 'cross_check', times: 1 }, 'unreachable')
  await run.start()
  // The cap is a function that reads `line` anew, so lowering it during the wait takes effect when
  // the repeat falls due at 10,000 ms.
  line = 0
  await run.pass(10_000)
  expect([run.version.stoppedBy, checksBy(run, 'B')]).toEqual(['spend', 1])
  line = 100
  await run.engine.continueCheck()
  expect([statusOf(run), checksBy(run, 'B')]).toEqual(['committed', 2])
})

test.each(WAITS)(
  'a check that the end of the application has cut after a wait of $passedMs ms is asked for again',
  async ({ namedMs, passedMs }) => {
    const run = new QuestionRun()
    run.script.fail({ slot: 'B', phase: 'cross_check' }, 'unreachable', namedMs)
    await run.start()
    await run.pass(passedMs)
    run.restart()
    expect(latestOutcome(run, 'B')).toBe('aborted')
    await run.engine.continueCheck()
    // The list of calls starts afresh with the restart. It holds B's check alone, so A's stored
    // check was kept and not paid for twice. The scripted failure does not outlive the restart
    // either, or this call would fail as well.
    expect([statusOf(run), ...run.calls]).toEqual(['committed', 'B cross_check'])
  },
)

test('the reply that was chosen for its only check gives its place back where another model objects to it', async () => {
  const run = new QuestionRun()
  const sayBetter = (better: 'own' | 'other') =>
    run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({ ...reply, better }))
  // B's check fails throughout, so A's is the only one that can decide which reply leads, and the
  // question stays failed both times.
  run.script.fail({ slot: 'B', phase: 'cross_check' }, 'bad_key')
  sayBetter('other')
  await run.start()
  expect([statusOf(run), leadingSlot(run.version)]).toEqual(['failed', 'B'])
  run.switchSeat('A', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
  // Has to be in place before the question goes on, as the new model's check is what moves the
  // lead from B back to A.
  sayBetter('own')
  await run.engine.continueCheck()
  expect([statusOf(run), leadingSlot(run.version)]).toEqual(['failed', 'A'])
})
