/** Controls, failures and the clock in orders that nobody would write down: what must hold after all of them. */
import { expect, test } from 'vitest'
import type { Gate } from '../../../../test/support/gate'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { QuestionRun } from '../../../../test/support/questions/question-run'
import { PHASE_ORDER, QUESTION_TIERS, SEAT_SLOTS } from '../../../shared/question/vocabulary'

const SEEDS = 30
const MOVES = 16

/**
 * A small repeatable generator, so that a failing seed replays the same choices. Seed 1 starts at
 * 7919, and its first step gives 7919 * 48271 = 382258049, which picks index 2 from a list of
 * three. The modulus is prime and the products stay far below the largest exact integer, so the
 * value never sticks at 0.
 */
function chooser(seed: number) {
  let value = seed * 7919
  return <Choice>(choices: readonly Choice[]): Choice => {
    value = (value * 48_271) % 2_147_483_647
    const choice = choices[value % choices.length]
    if (choice === undefined) throw new Error('Nothing to choose from')
    return choice
  }
}

test.each(Array.from({ length: SEEDS }, (_, index) => index + 1))(
  'a question stays readable throughout, and can be brought to an answer: seed %i',
  async (seed) => {
    const choose = chooser(seed)
    let lineUsd = 2
    const run = new QuestionRun({
      tier: choose(QUESTION_TIERS),
      staging: { pages: true, disagreement: true, statement: true, revision: true },
      options: { spendCapUsdFor: () => lineUsd },
    })
    const gates: Gate[] = []
    // A random pair may name a call that never comes in this tier; such a cue simply has no
    // effect.
    const cue = () => ({ slot: choose(SEAT_SLOTS), phase: choose(PHASE_ORDER), times: 1 })
    const hinder = () => {
      for (let count = 0; count < 5; count += 1) gates.push(run.script.hold(cue()))
    }
    const moves = [
      hinder,
      () => gates.push(run.sources.hold()),
      () => gates.shift()?.open(),
      () => gates.splice(0).map((gate) => gate.open()),
      () => run.script.fail(cue(), choose(['bad_key', 'unreachable'])),
      () => run.script.rewrite(cue(), () => null),
      () => run.clock.advance(choose([-5_000, 20_000, 300_000, 1_800_000])),
      () => run.engine.interject('More.', choose(['soft', 'hard'])),
      () => run.engine.interruptNow(),
      () => run.engine.stop(),
      () => run.engine.continueCheck(),
      () => run.engine.continueCheck(),
      () => run.engine.wrapUp(),
      () => run.restart(),
      () => {
        // Read through the closure by `spendCapUsdFor`, so the change also counts for a run
        // already under way.
        lineUsd = choose([0, 2, 2])
      },
    ]

    hinder()
    void run.engine.run()
    for (let move = 0; move < MOVES; move += 1) {
      // Now and then a move falls between two steps of the engine.
      const ticks = choose([0, 3, 10, 30, 100, null, null, null])
      // `null` lets the run settle before the move. A number waits for that many microtasks
      // instead, which places the move between two awaits of the engine.
      if (ticks === null) await run.pass(0)
      for (let tick = 0; tick < (ticks ?? 0); tick += 1) await null
      choose(moves)()
    }

    // Every hindrance is lifted first, so that whatever state the moves left behind, one continue
    // has to reach a commit.
    lineUsd = 100
    run.script.reset()
    for (const gate of gates) gate.open()
    // A call may wait for its vendor.
    await run.pass(10_000)
    expect((await run.engine.continueCheck()).status).toBe('committed')
    await run.pass(0)

    const { versions, timing, snapshot } = run.view()
    expect(versions.at(-1)).toMatchObject({ snapshot, stoppedIn: null })
    expect(versions.map(({ closedAs }) => closedAs)).not.toContain(null)
    expect(timing.phases.map(({ outcome }) => outcome)).not.toContain('running')
    expect(run.engine.stop()).toBe(false)
  },
)

test.each(['soft', 'hard'] as const)(
  'whoever writes on, at whatever moment, learns what the checks find in what was read: %s',
  async (mode) => {
    const edits = [{ passage: '4 days', text: '4 weeks' }]
    const part = { says: 'It takes 4 days.', edits }
    // Each round sends the message one event later than the last. The loop ends with the first
    // round in which no second version was opened, because the message came too late or was never
    // sent.
    for (let moment = 1, isOvertaken = true; isOvertaken; moment += 1) {
      let saved: unknown
      const onEvent = () => {
        // `interject` emits an event and so calls this listener again, but by then the count has
        // passed `moment`, and the message is sent once.
        if (run.events.length === moment) run.engine.interject('More.', mode)
        // Overwritten at each event, so what remains is what the last event let a listener see. An
        // answer put on the version without a later event would be missed here.
        saved = run.engine.state.history[0]?.answer?.tier
      }
      const run: QuestionRun = correctedQuestion(part, part, { web: 'off', options: { onEvent } })
      await run.engine.run()
      await run.pass(0)
      const { versions, timing } = run.view()
      const [first, second] = versions
      isOvertaken = second !== undefined
      const hasBoth = first?.initial.A !== undefined && first.initial.B !== undefined
      // Moments before anything was read, or before both answers were in, promise nothing about
      // the checks. The loop still goes on from them, as `isOvertaken` is already set.
      if (!isOvertaken || first?.readFrom === undefined || !hasBoth) continue
      const calls = timing.phases.filter(
        ({ questionVersion, phase }) => questionVersion === 1 && phase !== 'organize',
      )
      const words = [first.crossChecks.A, first.crossChecks.B].map((check) => check?.edits?.[0]?.word?.right)
      // Two answers, two checks and two last words: nothing is paid for twice.
      const outcomes = calls.map(({ outcome }) => outcome)
      // The moment is part of the comparison, so that a failure tells which event the message
      // followed.
      expect([moment, saved, ...outcomes, ...words]).toEqual([
        moment,
        'quick',
        ...Array(6).fill('completed'),
        'text',
        'text',
      ])
    }
  },
)
