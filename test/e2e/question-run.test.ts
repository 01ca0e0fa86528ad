/** Questions from the page's own requests to the vendors and the disk, and what the user can do while they run. */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { validateCommonSaved } from '../../src/core/chat/store/validation/saved-question'
import { type AskingRun, askingApplication } from '../support/app/asking'

/**
 * One application, one script and one disk serve the whole file, so what a test changes outlives
 * it. Whatever the next test must not inherit is set anew in `beforeEach`.
 */
const { script, start, onDisk, askUntilMidCheck } = await askingApplication()
let run: AskingRun
beforeAll(async () => {
  run = await start()
})
beforeEach(async () => {
  // Several tests count `script.calls` from zero, such as the 2 first calls before an interjection
  // and the empty list under a cap of 0. They depend on this reset having emptied the list.
  script.reset({})
  // The cap is a saved setting, and one test below lowers it to 0. Without this line the questions
  // after that test would be held before their first call.
  await run.invoke('settings.set', { key: 'apiSpendCapUsd', value: 2 })
})

/**
 * Callers note `script.calls.length` first and pass it in. With 5 calls recorded and a count of 3,
 * the result is the last two, each written like "B initial".
 */
const callsSince = (count: number) => script.calls.slice(count).map(({ slot, phase }) => `${slot} ${phase}`)

async function eventsOf(questionId: string) {
  const heard = await run.heard(questionId)
  return heard.flatMap((push) => (push.channel === 'chat.event' ? [push.payload.event] : []))
}

test.each([
  ['quick', ['initial', 'cross_check', 'organize']],
  ['deep', ['initial', 'cross_check', 'organize', 'incremental_review', 'revise']],
  ['single', ['initial']],
] as const)('a %s question is answered, and the page hears only what is on disk', async (tier, phases) => {
  script.reset({ disagreement: true, revision: true })
  const gate = script.hold({ phase: 'initial' })
  const questionId = await run.ask({ tier })
  await expect
    .poll(async () => (await run.heard(questionId)).find(({ channel }) => channel === 'chat.stream')?.payload)
    .toMatchObject({ seq: 1, phase: 'initial', summary: { lead: expect.stringMatching(/\w/) } })
  // The order matters: what the page was told is counted first, and the disk is read after it. The
  // disk may get ahead in between, which `>=` allows, whereas the other order could fail although
  // each event was saved before it was pushed.
  const toldSoFar = (await eventsOf(questionId)).length
  expect(toldSoFar).toBeGreaterThan(0)
  expect(onDisk(questionId).eventSeq).toBeGreaterThanOrEqual(toldSoFar)
  gate.open()

  const view = await run.finished(questionId)
  expect(view.run.status).toBe('committed')
  expect(view.versions).toMatchObject([{ answer: expect.any(Object), revisions: tier === 'deep' ? 1 : 0 }])
  // `arrayContaining` ignores order and repeats, since two seats may call in either order. Calls
  // of other phases would not fail this line.
  expect(script.calls.map(({ phase }) => phase)).toEqual(expect.arrayContaining([...phases]))
  validateCommonSaved(onDisk(questionId))

  const told = async () =>
    (await run.heard(questionId)).flatMap((push) => {
      if (push.channel === 'chat.stream') return []
      return push.channel === 'chat.event'
        ? `event ${push.payload.seq}`
        : `view ${push.payload.view?.eventSeq}`
    })
  const { eventSeq } = onDisk(questionId)
  // Each event is followed by the view that includes it. With an `eventSeq` of 2 the page hears
  // view 0, event 1, view 1, event 2, view 2, and then view 2 once more at the end.
  const pairs = Array.from({ length: eventSeq }, (_, index) => [`event ${index + 1}`, `view ${index + 1}`])
  await expect.poll(told).toEqual(['view 0', ...pairs.flat(), `view ${eventSeq}`])
  expect((await run.invoke('chat.listPage', { limit: 1 })).items).toMatchObject([
    { questionId, tier, status: 'committed' },
  ])
})

test.each([
  ['soft', 'completed'],
  ['hard', 'aborted'],
] as const)(
  'after a %s message the calls in flight end %s, and the next version answers',
  async (mode, outcome) => {
    // Nobody has read an answer by then.
    const gate = script.hold({ phase: 'initial', questionVersion: 1 }, 0.05)
    const questionId = await run.ask()
    // Both first calls must be under way before the message is sent, or there would not be two
    // rows with an outcome to compare below.
    await expect.poll(() => script.calls.length).toBe(2)
    expect(await run.invoke('chat.interject', { questionId, text: 'We have two children.', mode })).toEqual({
      messageId: 'u1',
      questionVersion: 2,
    })
    // A soft message lets the held calls run to their end, so the gate has to open. After a hard
    // one it stays shut, and the calls must end without it.
    if (mode === 'soft') gate.open()

    const { versions, timing } = await run.finished(questionId)
    expect(versions.map(({ closedAs }) => closedAs)).toEqual(['superseded', 'committed'])
    const first = timing.phases.filter(({ questionVersion }) => questionVersion === 1)
    expect(first.map((row) => row.outcome)).toEqual([outcome, outcome])
    expect(script.calls.at(-1)?.prompt).toContain('We have two children.')
  },
)

test('a stopped question goes on without asking for the first answers again', async () => {
  const questionId = await askUntilMidCheck(run)
  expect(await run.invoke('chat.stop', { questionId })).toEqual({ stopped: true })
  expect(await run.finished(questionId)).toMatchObject({
    run: { status: 'stopped_at_boundary', offers: ['view_current', 'continue_check'] },
    versions: [{ stoppedBy: 'user', stoppedIn: 'cross_check' }],
  })
  expect(await run.invoke('chat.stop', { questionId })).toEqual({ stopped: false, reason: 'not_running' })

  const before = script.calls.length
  expect(await run.invoke('chat.continueCheck', { questionId })).toEqual({ started: true })
  expect((await run.finished(questionId)).run.status).toBe('committed')
  expect(callsSince(before).filter((call) => call.endsWith('initial'))).toEqual([])
})

test.each(['quick', 'single'] as const)(
  'a %s question held at a line of 0 goes on under the next',
  async (tier) => {
    await run.invoke('settings.set', { key: 'apiSpendCapUsd', value: 0 })
    const { questionId, versions } = await run.askAndWait({ tier })
    expect(versions).toMatchObject([{ stoppedBy: 'spend', spendHold: { capUsd: 0, nextUsd: 2 } }])
    expect(script.calls).toEqual([])

    // The hold named 2 as its next line. Going on accepts that line in place of 0, which the
    // version records as one raise.
    await run.invoke('chat.continueCheck', { questionId })
    expect(await run.finished(questionId)).toMatchObject({
      run: { status: 'committed' },
      versions: [{ spendRaises: 1 }],
    })
  },
)

test('a question held at the dollar line is wrapped up without another call', async () => {
  // Two million input tokens in the reported usage take the question over the cap of 2 that
  // `beforeEach` has set.
  script.reset({ usage: { input: 2_000_000, output: 500 } })
  const held = await run.askAndWait({ tier: 'deep' })
  expect(held.run).toMatchObject({
    status: 'stopped_at_boundary',
    offers: expect.arrayContaining(['wrap_up']),
  })

  const { questionId } = held
  const before = script.calls.length
  expect(await run.invoke('chat.wrapUp', { questionId })).toEqual({ wrapped: true })
  // The disk is read without polling, so the wrapped-up answer has to be saved by the time
  // `chat.wrapUp` returns.
  expect(onDisk(questionId)).toMatchObject({ run: { status: 'committed' }, versions: [{ answer: {} }] })
  expect(callsSince(before)).toEqual([])
  validateCommonSaved(onDisk(questionId))
})

test('a seat that failed is switched, and the other seat does not answer twice', async () => {
  script.fail({ vendor: 'openai' }, 'bad_key')
  const { questionId, failure } = await run.askAndWait()
  expect(failure).toMatchObject({ reason: 'seat_failed', slots: ['B'] })

  const seat = { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' } as const
  // Two refusals come before the switch that works: a seat that has not failed is reported in the
  // result, while a vendor that already sits in the other slot makes the call throw. Neither may
  // use up the failed state, since the same question is switched right after.
  expect(await run.invoke('chat.switchSeat', { questionId, slot: 'A', seat })).toMatchObject({
    reason: 'seat_not_failed',
  })
  await expect(
    run.invoke('chat.switchSeat', { questionId, slot: 'B', seat: { ...seat, vendor: 'anthropic' } }),
  ).rejects.toThrow('SEAT_VENDOR_DUPLICATE')
  expect(await run.invoke('chat.switchSeat', { questionId, slot: 'B', seat })).toEqual({
    switched: true,
    reason: null,
    resumed: true,
  })

  expect(await run.finished(questionId)).toMatchObject({
    run: { status: 'committed' },
    seats: { B: { provider: seat, identity: { vendor: 'deepseek' } } },
    seatSwitches: [{ slot: 'B', from: { vendor: 'openai' }, to: seat }],
  })
  // The failed call of the old seat counts here too, hence three names. A second "anthropic" would
  // mean that seat A had been asked again. The names are sorted because the seats answer side by
  // side.
  const answering = script.calls.filter(({ phase }) => phase === 'initial').map(({ vendor }) => vendor)
  expect(answering.sort()).toEqual(['anthropic', 'deepseek', 'openai'])
  validateCommonSaved(onDisk(questionId))
})
