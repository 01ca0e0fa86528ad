import { describe, expect, test } from 'vitest'
import { QuestionRun, type RunSetup, sampleView } from '../../../../test/support/questions/question-run'
import { storyIn } from '../../../../test/support/scripted/story'
import { PHASE_ORDER } from '../../../shared/question/vocabulary'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import { TIER_HARD_CAP_MS } from '../runner/budget'

const story = storyIn('en')
const codes = (run: QuestionRun) => run.version.diagnostics.map(({ code }) => code)

describe('a question that runs undisturbed', () => {
  const answers = ['A initial', 'B initial', 'B cross_check', 'A cross_check']
  test.each<[string, RunSetup, string[]]>([
    ['single', { tier: 'single', staging: { pages: true } }, ['A initial']],
    ['quick', { staging: { pages: true } }, [...answers, 'A organize']],
    ['quick with web off', { web: 'off', language: 'zh' }, [...answers, 'A organize']],
    ['deep', { tier: 'deep', web: 'off' }, [...answers, 'A organize', 'B incremental_review']],
    [
      'deep with all there is',
      { tier: 'deep', staging: { pages: true, disagreement: true, statement: true, revision: true } },
      [
        ...answers,
        'A evidence',
        'B evidence',
        'B source_confirm',
        'A organize',
        'B incremental_review',
        'A revise',
        'B incremental_review',
      ],
    ],
  ])('%s commits after the calls of its tier', async (_name, setup, calls) => {
    const run = new QuestionRun(setup)
    const outcome = await run.engine.run()

    expect(run.calls).toEqual(calls)
    expect(outcome).toMatchObject({ status: 'committed', offers: [], history: [] })
    expect(run.events[0]?.type).toBe('version_opened')
    expect(run.events.at(-1)).toMatchObject({ type: 'outcome', status: 'committed' })
    const { versions, timing } = run.view()
    expect(versions).toMatchObject([
      { committed: true, closedAs: 'committed', answer: { tier: setup.tier ?? 'quick' } },
    ])
    // The scripted decision section has a fact without a source.
    expect(codes(run).filter((code) => code !== 'decision_fact_without_source')).toEqual([])
    expect(timing.phases.map((row) => row.outcome)).toEqual(calls.map(() => 'completed'))
    expect(timing.windows).toMatchObject([{ finalStableAt: run.clock.now(), endedAt: run.clock.now() }])
  })

  test('every phase is reached by some step', async () => {
    const staging = { pages: true, disagreement: true, statement: true, revision: true }
    const { timing } = await sampleView({ tier: 'deep', staging }, ['And in a flat?'])
    expect(PHASE_ORDER.filter((phase) => !timing.phases.some((row) => row.phase === phase))).toEqual([])
  })

  test('there is never a second loop, and a committed version is never run again', async () => {
    const run = new QuestionRun()
    const outcome = run.engine.run()
    expect(run.engine.run()).toBe(outcome)
    expect(run.engine.continueCheck()).toBe(outcome)
    await outcome
    const told = run.events.length

    expect((await run.engine.continueCheck()).status).toBe('committed')
    expect(run.events.slice(told).map(({ type }) => type)).toEqual(['outcome'])
    expect(run.view().timing.windows).toHaveLength(1)
  })

  test('drafts name their call, and a listener that throws breaks nothing', async () => {
    const run = new QuestionRun({
      options: {
        onEvent: () => {
          throw new Error('listener')
        },
      },
    })
    expect((await run.engine.run()).status).toBe('committed')
    expect(run.drafts).toMatchObject([
      { slot: 'A', call: 1, phase: 'initial', summary: story.summaries.A },
      { slot: 'B', call: 2 },
    ])
    expect(run.view().versions[0]?.summaryStreams).toMatchObject(story.summaries)
  })

  test("the single tier's answer cites pages only, with its quotes tested", async () => {
    const question = `What about ${story.pages[0].url}?`
    const [version] = (await sampleView({ tier: 'single', question })).versions
    expect(version?.answer).toMatchObject({
      organizer: 'A',
      citedSourceIds: ['S1'],
      decisionConditions: null,
    })
    expect(version?.sources).toMatchObject([
      { sourceId: 'S1', citedBy: ['A'], quotes: [{ status: 'verbatim' }] },
    ])
  })

  test('a clock that is set back during a call leaves the question readable', async () => {
    const run = new QuestionRun()
    run.script.hold({ slot: 'B', phase: 'initial', times: 1 })
    await run.start()
    run.clock.advance(1_000)
    run.engine.stop()
    await run.pass(-6_000)
    const gate = run.script.hold({ slot: 'B', phase: 'initial' })
    const outcome = run.engine.continueCheck()
    await run.pass(-5_000)
    gate.open()

    expect((await outcome).status).toBe('committed')
    for (const row of run.view().timing.phases) expect(row.endedAt).toBeGreaterThanOrEqual(row.startedAt)
  })
})

describe("at the window's cap", () => {
  async function cutIn(setup: RunSetup, cue: Parameters<QuestionRun['script']['hold']>[0]) {
    const run = new QuestionRun(setup)
    run.script.hold({ ...cue, times: 1 })
    await run.start()
    await run.pass(TIER_HARD_CAP_MS[setup.tier ?? 'quick'] - 1)
    expect(run.view().run.status).toBe('running')
    await run.pass(1)
    return run
  }

  test('the version stops in the earliest phase that ran, and a continue asks only for the rest', async () => {
    const run = await cutIn({}, { slot: 'A', phase: 'cross_check' })
    expect(run.view().run).toMatchObject({
      status: 'stopped_at_boundary',
      offers: ['view_current', 'continue_check'],
    })
    expect(run.version).toMatchObject({
      stoppedIn: 'cross_check',
      stoppedBy: 'boundary',
      notices: ['cross_check_incomplete', 'not_auto_upgraded'],
    })
    expect(run.version.auto).toBeUndefined()

    run.script.reset()
    expect((await run.engine.continueCheck()).status).toBe('committed')
    expect(run.calls).toEqual(['A cross_check'])
    expect(run.view().versions[0]).toMatchObject({ stoppedIn: null, notices: [] })
  })

  test.each(['quick', 'deep'] as const)(
    'the host lays out a %s answer when pages keep the organiser from starting',
    async (tier) => {
      const run = new QuestionRun({ tier, staging: { pages: true } })
      run.sources.hold()
      await run.start()
      await run.pass(20_000)
      expect(run.events.at(-1)?.type).toBe('sources_settling')
      await run.pass(TIER_HARD_CAP_MS[tier])
      expect(run.view().versions[0]).toMatchObject({ committed: true, answer: { tier } })
      expect(run.version.notices).toContain('organizer_not_in_time')
    },
  )

  test('a deep version keeps its synthesis, and says that it is not reviewed', async () => {
    const run = await cutIn({ tier: 'deep' }, { phase: 'incremental_review' })
    expect(run.view().versions[0]).toMatchObject({
      closedAs: 'stopped_at_boundary',
      stoppedIn: 'incremental_review',
      answer: null,
      notices: ['not_auto_upgraded', 'final_review_missing'],
    })
    run.script.reset()
    await run.engine.continueCheck()
    expect(run.calls).toEqual(['B incremental_review'])
    expect(run.view().versions[0]).toMatchObject({ notices: [], answer: { review: 'approved' } })
  })

  test('a deep organiser that overruns its own share is asked again, in the same window', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    run.script.hold({ phase: 'organize', times: 1 })
    await run.start()
    await run.pass(TIER_HARD_CAP_MS.deep / 2)
    expect(run.view().run.status).toBe('committed')
    expect(codes(run)).toContain('organizer_attempt_cut')
    expect(run.events.map(({ type }) => type)).not.toContain('boundary_reached')
  })
})

describe('a seat that fails', () => {
  test('fails the version; another seat in its place does only what is left', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    run.script.fail({ slot: 'B', phase: 'initial' }, 'quota')
    expect((await run.engine.run()).status).toBe('failed')
    expect(run.events).toContainEqual(
      expect.objectContaining({ type: 'phase_ended', slot: 'B', outcome: 'failed', cause: 'quota' }),
    )
    expect(run.view().failure).toMatchObject({ reason: 'seat_failed', slots: ['B'] })
    expect(run.version.notices).toEqual(['cross_check_incomplete'])

    run.script.reset()
    run.switchSeat('B', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
    expect(run.version.seatDiagnosticStarts).toEqual({ B: 2 })
    expect((await run.engine.continueCheck()).status).toBe('committed')
    // The old seat's check of A is not the new seat's word.
    expect(run.calls.slice(0, 3)).toEqual(['B initial', 'A cross_check', 'B cross_check'])
    expect(run.view().timing.identities.map(({ vendor }) => vendor)).toEqual(['anthropic', 'deepseek'])
  })

  test('takes along only what it had not finished when it is replaced', async () => {
    const run = new QuestionRun()
    run.script.hold({ slot: 'A', phase: 'initial' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    const read = () => Object.keys(run.version.summaryStreams ?? {})
    expect(read()).toEqual(['A', 'B'])
    run.switchSeat('B', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
    expect(read()).toEqual(['A', 'B'])
    run.switchSeat('A', DEFAULT_CHAT_SEATS.deep.A)
    expect(read()).toEqual(['B'])
  })

  test.each(['quick', 'single'] as const)('leaves what a stop has cut of its %s answer', async (tier) => {
    const run = new QuestionRun({ tier })
    run.script.hold({ slot: 'A', phase: 'initial' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    run.script.reset()
    run.script.fail({ slot: 'A' })
    expect((await run.engine.continueCheck()).status).toBe('failed')
    expect(run.version.summaryStreams?.A).toEqual(story.summaries.A)
  })

  test('cannot be replaced while calls run, nor in a slot that the tier lacks', async () => {
    const run = new QuestionRun({ tier: 'single' })
    expect(() => run.engine.replaceSeat('B', run.script.seat('B'))).toThrow('chat_seat_not_in_tier: B')
    run.script.hold({})
    await run.start()
    expect(() => run.engine.replaceSeat('A', run.script.seat('A'))).toThrow('chat_seat_replace_while_running')
  })

  test('a step that throws rejects the run without an outcome, and a later run goes on', async () => {
    const run = new QuestionRun({ tier: 'single', question: story.pages[0].url })
    const { locateQuote } = run.sources
    run.sources.locateQuote = () => Promise.reject(new Error('disk gone'))
    await expect(run.engine.run()).rejects.toThrow('disk gone')
    expect(run.view().versions[0]?.closedAs).toBeNull()

    run.sources.locateQuote = locateQuote
    expect((await run.engine.run()).status).toBe('committed')
    expect(run.calls).toEqual(['A initial'])
  })
})
