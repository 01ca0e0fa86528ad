/*
 * Plays whole questions through a `QuestionRun` and checks what a user message, a stop and the
 * dollar line do to their versions. Most tests hold a scripted call or a page fetch at a gate,
 * start the run, use a control while the call hangs, and then let the run settle. What happened is
 * read back from three places: how each version closed, the outcomes in the timing rows, and the
 * list of calls made. A gate that is never opened is deliberate: its call must be aborted, or must
 * still be running at the end.
 */
import { describe, expect, test } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../test/support/questions/question-run'
import { storyIn } from '../../../../test/support/scripted/story'
import { QUICK_BUDGET } from '../runner/budget'

/**
 * Gives one string per version, in order, with `null` for one still open. Numbers may be missing:
 * `['1 superseded', '3 committed']` means that version 2 was never opened, because two messages
 * came before the loop could move on.
 */
const closes = (run: QuestionRun) =>
  run.view().versions.map(({ snapshot, closedAs }) => `${snapshot.questionVersion} ${closedAs}`)
/**
 * Rows of other versions fall out through the empty array, and the rest keep the order of the
 * report. The expected lists therefore depend on the order in which phases were started.
 */
const outcomesOf = (run: QuestionRun, version: number) =>
  run.view().timing.phases.flatMap((row) => (row.questionVersion === version ? row.outcome : []))

describe('a user message', () => {
  test.each(['quick', 'deep', 'single'] as const)('after a %s answer is responded to', async (tier) => {
    const run = new QuestionRun({ tier })
    await run.engine.run()
    // The first run has committed, so nothing is interrupted here: `interject` only builds the
    // next snapshot, and the second `run` answers it. The id counts the additions, hence `u1`.
    expect(run.engine.interject('We rent the house.')).toMatchObject({ id: 'u1', text: 'We rent the house.' })
    await run.engine.run()

    expect(closes(run)).toEqual(['1 committed', '2 committed'])
    expect(run.version.notices).toEqual([])
    expect(run.version.changes?.[0]).toMatchObject({ claimId: 'A.c1.v1', newClaimId: 'A.c1.v2' })
    // A single question has no seat B, so A's claim is all the message can affect.
    expect(run.version.affectedClaimIds).toEqual(tier === 'single' ? ['A.c1.v1'] : ['A.c1.v1', 'B.c1.v1'])
  })

  test('soft, with both answers in, opens its version at once while the checks finish into the old one', async () => {
    const run = new QuestionRun()
    const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
    await run.start()
    run.engine.interject('And in winter?')
    await run.pass(0)
    expect(closes(run)).toEqual(['1 superseded', '2 committed'])
    // The old version is closed while its checks still hang at the gate, so `checked` is null
    // until they land below.
    expect(run.view().versions[0]?.checked).toBeNull()

    checks.open()
    await run.pass(0)
    expect(run.view().versions[0]).toMatchObject({ committed: false, answer: { planUsed: 'organizer' } })
    // Being superseded aborts nothing of version 1: the two held checks complete after version 2
    // has committed.
    expect(outcomesOf(run, 1)).toEqual(Array(5).fill('completed'))
  })

  // Both checks prefer B's answer, so the place of the reader's text is at stake in each case.
  // While the checks are held, the reader has A's draft: a mere preference leaves it, but an
  // `incorrect` verdict on A's conclusion hands the place to B. In the third case the checks are
  // in before the message comes, B has already taken over, and so B stays.
  test.each([
    ['gives its place to none that is merely better', 'cross_check', 'supported', 'A'],
    ['gives its place to the other where it is wrong as a whole', 'cross_check', 'incorrect', 'B'],
    ['stays, though it had taken the place of a draft', 'organize', 'supported', 'B'],
  ] as const)('leaves the reply that was read, which %s', async (_, awaited, verdict, from) => {
    const run = new QuestionRun()
    run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({ ...reply, better: 'other' }))
    run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((each) =>
        each.targetClaimId === 'A.conclusion.v1' ? { ...each, verdict } : each,
      ),
      better: 'own',
    }))
    // The held phase decides what had been read when the message came, since everything before it
    // has finished.
    const call = run.script.hold({ phase: awaited, questionVersion: 1 })
    await run.start()
    run.engine.interject('And in winter?')
    await run.pass(0)
    call.open()
    await run.pass(0)
    expect(run.view().versions[0]?.answer).toMatchObject({ summaryFrom: [from] })
  })

  test('soft waits for the answer that is being written, and has both checked beside the next one', async () => {
    const run = new QuestionRun()
    const answer = run.script.hold({ slot: 'B', phase: 'initial' })
    await run.start()
    run.engine.interject('First.')
    run.engine.interject('Second.')
    await run.pass(60_000)
    // A whole minute changes nothing: a soft message never cuts off an answer in flight, so
    // version 1 stays open until B's gate does.
    expect(closes(run)).toEqual(['1 null'])

    answer.open()
    await run.pass(0)
    // Each message makes a snapshot of its own, 2 and then 3, but the loop opens the newest alone,
    // which holds both messages.
    expect(closes(run)).toEqual(['1 superseded', '3 committed'])
    expect(run.calls.slice(0, 3)).toEqual(['A initial', 'B initial', 'A respond'])
    expect(run.view().versions[0]).toMatchObject({ committed: false, answer: { tier: 'quick' } })
    // The fourth call is B's response. It gets the later message and builds on B's own answer from
    // version 1, although that version never committed.
    expect(run.script.calls[3]).toMatchObject({
      latestUserMessage: { id: 'u2' },
      previousAnswer: { slot: 'B', questionVersion: 1 },
    })
  })

  test("soft lets the organiser's last call land, in a version that no longer commits", async () => {
    const run = new QuestionRun({ tier: 'deep' })
    const review = run.script.hold({ phase: 'incremental_review', questionVersion: 1 })
    await run.start()
    run.engine.interject('One more thing.')
    review.open()
    await run.pass(0)
    expect(closes(run)).toEqual(['1 superseded', '2 committed'])
    expect(run.view().versions[0]).toMatchObject({ committed: false, reviews: [{ reviewer: 'B' }] })
  })

  // Neither gate is ever opened. The soft message opens version 2 beside the held checks of
  // version 1, and the hard one then hits the two held responses. That the checks still read
  // `running` shows that the abort did not reach them.
  test('hard aborts the answers in flight and writes no stop, but leaves the checks of a draft to finish', async () => {
    const run = new QuestionRun()
    run.script.hold({ phase: 'cross_check', questionVersion: 1 })
    run.script.hold({ phase: 'respond', questionVersion: 2 })
    await run.start()
    run.engine.interject('Soft.')
    await run.pass(0)
    run.engine.interject('Hard.', 'hard')
    await run.pass(0)

    expect(closes(run)).toEqual(['1 superseded', '2 superseded', '3 committed'])
    expect(outcomesOf(run, 1)).toEqual(['completed', 'completed', 'running', 'running', 'completed'])
    expect(outcomesOf(run, 2)).toEqual(['aborted', 'aborted'])
    // An abort by a message is no stop and no failure of a seat, so the version must carry no
    // trace of either.
    expect(run.view().versions[1]).toMatchObject({ stoppedIn: null, diagnostics: [] })
  })

  test('can be made hard once; a later soft one makes it soft again', async () => {
    const run = new QuestionRun()
    run.script.hold({ phase: 'initial' })
    await run.start()
    expect(run.engine.interruptNow()).toBe('none')
    run.engine.interject('Soft.')
    expect([run.engine.interruptNow(), run.engine.interruptNow()]).toEqual(['escalated', 'already_escalated'])
    run.engine.interject('Soft again.')
    // The second message overwrote the waiting mode with `soft`, so there is something to escalate
    // again. Without that, the answer would be `already_escalated`.
    expect(run.engine.interruptNow()).toBe('escalated')
    await run.pass(0)
    expect(closes(run)).toEqual(['1 superseded', '3 committed'])
  })

  test('together with a stop waits for the next run', async () => {
    const run = new QuestionRun()
    run.script.hold({ phase: 'initial' })
    await run.start()
    run.engine.interject('Wait.')
    run.engine.stop()
    await run.pass(0)
    // The stop wins over the waiting message: version 1 closes as stopped, not as superseded. The
    // message is already in the snapshot, so the continue below answers it in version 2 and leaves
    // version 1 as it is.
    expect(closes(run)).toEqual(['1 stopped_at_boundary'])
    await run.engine.continueCheck()
    expect(closes(run)).toEqual(['1 stopped_at_boundary', '2 committed'])
  })
})

describe('a stop', () => {
  test('is accepted once, and only while something runs', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    expect(run.engine.stop()).toBe(false)
    run.script.hold({ slot: 'B', phase: 'initial', times: 1 })
    await run.start()
    // The second call returns false because the first has set `stopRequested` and is still being
    // carried out. It must emit no second event either.
    expect([run.engine.stop(), run.engine.stop()]).toEqual([true, false])
    await run.pass(0)
    expect(run.events.filter(({ type }) => type === 'stop_requested')).toHaveLength(1)
    expect(run.view().versions[0]).toMatchObject({ stoppedBy: 'user', stoppedIn: 'initial' })

    run.script.reset()
    await run.engine.continueCheck()
    // A's first answer was in before the stop and is not asked for again. The work resumes with
    // B's aborted answer and goes on through the phases that had not begun.
    expect(run.calls).toEqual([
      'B initial',
      'A cross_check',
      'A evidence',
      'B evidence',
      'A organize',
      'B incremental_review',
    ])
    expect(closes(run)).toEqual(['1 committed'])
  })

  test.each([
    ['version_opened', []],
    ['phase_started', ['A initial']],
  ])('from the listener of the first "%s" lets no further call start', async (type, calls) => {
    // The type has to be written out, as the initializer refers to `run` itself. The engine emits
    // synchronously, so the stop lands inside the very step that announces the version or the
    // phase.
    const run: QuestionRun = new QuestionRun({
      options: { onEvent: (event) => event.type === type && run.engine.stop('host') },
    })
    expect((await run.engine.run()).status).toBe('stopped_at_boundary')
    expect(run.calls).toEqual(calls)
    // Stopped at `version_opened`, no phase has a row; at the first `phase_started`, A's call has
    // one and is aborted, and B's never begins.
    expect(outcomesOf(run, 1)).toEqual(calls.map(() => 'aborted'))
  })

  test('leaves a single answer that only waits for its pages as it is', async () => {
    const run = new QuestionRun({ tier: 'single', staging: { pages: true } })
    const pages = run.sources.hold()
    await run.start()
    run.engine.stop()
    await run.pass(0)
    expect(run.version).toMatchObject({
      stoppedIn: 'initial',
      stoppedBy: 'user',
      notices: ['not_auto_upgraded'],
    })

    pages.open()
    await run.engine.continueCheck()
    // The answer itself was already written, so `continueCheck` keeps the version and waits for
    // the pages again. A second `A initial` would mean that the answer was paid for twice.
    expect(run.calls).toEqual(['A initial'])
    expect(run.version.answer).toMatchObject({ tier: 'single', claims: run.version.initial.A?.claims })
    expect(closes(run)).toEqual(['1 committed'])
  })

  test('makes a single answer that was being written start over, with the pages of its question', async () => {
    const [page] = storyIn('en').pages
    const run = new QuestionRun({ tier: 'single', question: `What does ${page.url} say?` })
    // The hold catches one call only, so the restarted answer gets through.
    run.script.hold({ times: 1 })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    await run.engine.continueCheck()
    const shown = run.script.calls.map((call) => call.pages.map(({ url }) => url))
    expect(shown).toEqual([[page.url], [page.url]])
    // The restart replaces the record of version 1 under the same number, so no stopped version is
    // left beside the committed one.
    expect(closes(run)).toEqual(['1 committed'])
  })
})

describe('the dollar line', () => {
  /** Each first answer costs its seat more than 2 dollars and less than 4; the other calls cost next to nothing. */
  async function heldAfterAnswers(setup: RunSetup = {}) {
    // An object, because the engine asks for the line again later: a test can change `usd` after
    // the question was built.
    const line = { usd: 2 }
    const run = new QuestionRun({
      ...setup,
      staging: { usage: { input: 0, output: setup.tier === 'deep' ? 120_000 : 200_000 } },
      options: { spendCapUsdFor: () => line.usd },
    })
    await run.engine.run()
    // This also empties the list of calls, so what a test reads afterwards was called after the
    // hold.
    run.script.reset({})
    return { run, line }
  }

  // The hold was made at 2 dollars and needs 4. A line of 2 reaches that with one raise, and a
  // line of 10 needs none. A line of 1.9 is below the one the hold was made at, so `raisesAfter`
  // grants one more raise without working out whether it reaches 4.
  test.each([
    { setting: 2, raises: 1 },
    { setting: 10, raises: 0 },
    { setting: 1.9, raises: 1 },
  ])(
    'holds the version; with the line at $setting a continue grants $raises raises',
    async ({ setting, raises }) => {
      const { run, line } = await heldAfterAnswers()
      expect(run.view().run.offers).toEqual(['view_current', 'continue_check'])
      expect(run.version).toMatchObject({
        stoppedBy: 'spend',
        stoppedIn: 'cross_check',
        spendHold: { slot: 'A', capUsd: 2, nextUsd: 4 },
      })
      // With no `wrap_up` among the offers, the call has to refuse as well and leave the version
      // held.
      expect(run.engine.wrapUp()).toBeNull()

      line.usd = setting
      await run.engine.continueCheck()
      expect(run.view().versions[0]).toMatchObject({ committed: true, spendRaises: raises })
      expect(run.version.spendHold).toBeUndefined()
    },
  )

  test('of a single-seat question is lifted by a continue, and stays lifted after a stop', async () => {
    const run = new QuestionRun({ tier: 'single', options: { spendCapUsdFor: () => 0 } })
    await run.engine.run()
    expect(run.version.spendHold).toMatchObject({ capUsd: 0, nextUsd: 2 })
    expect(run.calls).toEqual([])

    run.script.hold({ times: 1 })
    // Not awaited, since the held call would keep this promise open until the stop below.
    void run.engine.continueCheck()
    await run.pass(0)
    run.engine.stop()
    await run.pass(0)
    // This time the version was stopped by the user, so no raise is added; the one granted before
    // is carried over to the restarted record. Were it lost, the line of 0 would hold the question
    // again before its call.
    await run.engine.continueCheck()
    expect(run.calls).toEqual(['A initial', 'A initial'])
    expect(run.view().versions).toMatchObject([{ committed: true, spendRaises: 1 }])
  })

  test('can be wrapped up with what there is, without a call', async () => {
    const { run } = await heldAfterAnswers({ tier: 'deep' })
    expect(run.view().run.offers).toContain('wrap_up')
    expect(run.engine.wrapUp()).toMatchObject({ status: 'committed', offers: [] })
    expect(run.calls).toEqual([])
    expect(run.view().versions[0]).toMatchObject({ committed: true, auto: { level: 'L3' } })
    expect(run.version.notices).toEqual(['cross_check_incomplete', 'organizer_unfinished'])
  })

  test('keeps the host from standing in for the organiser', async () => {
    const line = { usd: 2 }
    const run = new QuestionRun({ tier: 'deep', web: 'off', options: { spendCapUsdFor: () => line.usd } })
    const checks = run.script.hold({ phase: 'cross_check' })
    await run.start()
    // The line drops while the checks are out. They may finish, but the organiser's call is then
    // refused, and no answer is put together until the user asks for it with `wrapUp`.
    line.usd = 0
    checks.open()
    await run.pass(0)
    expect(run.view().versions[0]).toMatchObject({ stoppedIn: 'organize', stoppedBy: 'spend', answer: null })
    expect(run.engine.wrapUp()?.version.auto?.level).toBe('L2')
    expect(closes(run)).toEqual(['1 committed'])
  })

  test('can be waived for one version only', async () => {
    const run = new QuestionRun({ options: { spendCapUsdFor: () => 0.001 } })
    expect(run.engine.continueWithoutLine()).toBeNull()
    await run.engine.run()
    await run.engine.continueWithoutLine()
    expect(run.engine.isSpendWaived()).toBe(true)
    run.engine.interject('More.')
    await run.engine.run()
    // The waiver names a version number. The message moved the snapshot on to 2, so the line holds
    // that version again.
    expect(run.engine.isSpendWaived()).toBe(false)
    expect(closes(run)).toEqual(['1 committed', '2 stopped_at_boundary'])
  })

  test('is not the output cap, which counts one window only', async () => {
    const run = new QuestionRun({ options: { budget: { ...QUICK_BUDGET, seatOutputTokenCap: 500 } } })
    await run.engine.run()
    expect(run.version).toMatchObject({ stoppedBy: 'boundary', stoppedIn: 'cross_check' })
    await run.pass(1)
    // No raise is needed here: the continue opens a new window, and the tokens of the old one no
    // longer count against the cap of 500.
    await run.engine.continueCheck()
    expect(closes(run)).toEqual(['1 committed'])
  })
})
