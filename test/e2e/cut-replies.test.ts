/** Replies that a stop, a vendor or a crash cuts short, with the default seats: none of them ends a question. */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { SeatPhase } from '../../src/shared/question/vocabulary'
import { type AskingRun, askingApplication } from '../support/app/asking'
import { roomOf } from '../support/app/room'

/**
 * The application, its script and the run started below are shared by the tests of this file. What
 * a test changes in the application therefore outlasts it; only the script is put back before the
 * next one.
 */
const { script, start, onDisk } = await askingApplication()
let run: AskingRun
beforeAll(async () => {
  run = await start()
})
beforeEach(() => script.reset({}))

/**
 * Takes up a question that has ended without its answer. The check for started comes first, so
 * that a refused continuation shows as such and not as a wait that runs out.
 */
async function continued(questionId: string) {
  expect(await run.invoke('chat.continueCheck', { questionId })).toEqual({ started: true })
  return await run.finished(questionId)
}

test.each(['quick', 'deep', 'single'] as const)(
  'a %s question that is stopped during the first answers goes on to its answer',
  async (tier) => {
    // The hold has to stand before the question is asked, or the first answers could be through
    // before anything waits for them.
    const gate = script.hold({ phase: 'initial' })
    const questionId = await run.ask({ tier })
    await gate.reached
    // The gate may be reached by one seat while the other has not called yet. Waiting for both
    // calls, or for the one of a single question, makes sure that the stop cuts that many, which
    // the count of bound entries below relies on.
    await expect.poll(() => script.calls.length).toBe(tier === 'single' ? 1 : 2)
    await run.invoke('chat.stop', { questionId })
    await run.finished(questionId)
    // This also lifts the hold; otherwise the first answers would be held again when the question
    // goes on.
    script.reset()

    const { run: end, timing } = await continued(questionId)
    expect(end.status).toBe('committed')
    // A stopped call reports no final usage, so its entry carries bound: what the call could have
    // cost at most. One such entry is expected for each call that was out, two for a quick or deep
    // question and one for a single one.
    const cut = timing.phases.filter(({ outcome }) => outcome === 'aborted').flatMap(({ usage }) => usage)
    expect(cut.map(({ bound }) => bound)).toEqual(tier === 'single' ? [true] : [true, true])
  },
)

test.each<SeatPhase>(['initial', 'cross_check', 'organize', 'incremental_review'])(
  'a vendor that is overloaded once in the phase "%s" is asked again, and the question is answered',
  async (phase) => {
    // Both slots are prepared, whichever of them the phase asks. With times at 1 only the first
    // call is turned away, and the second attempt goes through.
    for (const slot of ['A', 'B'] as const) script.cut({ slot, phase, times: 1 }, 'overloaded')
    const { run: end, timing } = await run.askAndWait({ tier: 'deep' })
    expect(end.status).toBe('committed')
    // What was refused cost nothing.
    expect(timing.phases.flatMap(({ usage }) => usage).filter(({ bound }) => bound)).toEqual([])
  },
)

test.each(['quick', 'single'] as const)(
  'a first answer of a %s question that breaks off is asked for once more, and both are counted',
  async (tier) => {
    // A single question asks one seat for its first answer, so the cut for B is then left unused.
    for (const slot of ['A', 'B'] as const) script.cut({ slot, phase: 'initial', times: 1 }, 'broken')
    const { run: end, timing, versions } = await run.askAndWait({ tier })
    expect(end.status).toBe('committed')
    expect(versions[0]?.diagnostics).toEqual([])
    const answers = timing.phases.filter(({ slot, phase }) => slot === 'A' && phase === 'initial')
    // Unlike a refusal, a stream that breaks off may have cost something, so the failed attempt
    // keeps an entry marked bound. The second attempt has the vendor's own figures and no such
    // mark.
    expect(answers.map(({ outcome, usage }) => [outcome, usage.map(({ bound }) => bound)])).toEqual([
      ['failed', [true]],
      ['completed', [undefined]],
    ])
  },
)

test('after a broken stream another seat takes over, and is not held for what the first one cost', async () => {
  // Without times the cut also hits the second attempt, so seat B fails for good. It stays in
  // force to the end, and the new seat gets through because its vendor is another one.
  script.cut({ vendor: 'openai' }, 'broken')
  const { questionId, failure } = await run.askAndWait()
  expect(failure).toMatchObject({ reason: 'seat_failed', slots: ['B'] })

  const seat = { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' } as const
  // Switching the seat sets the question going again by itself; no chat.continueCheck is needed
  // before waiting for its end.
  await run.invoke('chat.switchSeat', { questionId, slot: 'B', seat })
  expect((await run.finished(questionId)).run.status).toBe('committed')
})

test('a source confirmation that takes too long costs no question its answer', async () => {
  script.reset({ pages: true, statement: true })
  // This gate is never opened: the application's own time limit has to end the call, which is why
  // its outcome is aborted and its usage a bound.
  const gate = script.hold({ phase: 'source_confirm' })
  const questionId = await run.ask()
  await gate.reached
  const { run: end, timing, versions } = await run.finished(questionId)
  expect(end.status).toBe('committed')
  expect(versions[0]?.answer).not.toBeNull()
  const [confirmation] = timing.phases.filter(({ phase }) => phase === 'source_confirm')
  expect(confirmation).toMatchObject({ outcome: 'aborted', usage: [{ bound: true }] })
})

test('a deep question that loses the network while it is organised keeps its reply, and Retry asks for the rest', async () => {
  script.rewrite({ phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead: 'Here is the letter.', points: [] },
    analysis: '> Dear landlord, the heating has been off since Monday.',
  }))
  // Every attempt to organise breaks until the script is reset before Retry is clicked.
  script.cut({ phase: 'organize' }, 'broken')
  const room = roomOf(run.page)
  await room.ask('Write to my landlord: the heating is off.', 'Deep')
  const retry = room.button('Retry')
  await retry.waitFor()
  // The s flag lets the dots run across line breaks. The order counts too: the lead, then the
  // letter, then the message about the connection.
  await expect.poll(() => room.card.textContent()).toMatch(/Here is the letter\..*Dear landlord.*connection/s)
  // Two parts after the split mean that the words stand in the card exactly once, although both
  // seats wrote the same letter.
  expect((await room.card.textContent())?.split('Dear landlord')).toHaveLength(2)

  script.reset()
  await retry.click()
  await room.card.locator('.answer-page').waitFor()
  // The reset emptied the list of calls, so these are the ones that Retry caused. The first
  // answers and cross-checks were kept and not paid for twice.
  expect(script.calls.map(({ phase }) => phase)).toEqual(['organize', 'incremental_review'])
})

test('what a call can cost is on disk before its request leaves', async () => {
  const gate = script.hold({ phase: 'initial' })
  const questionId = await run.ask()
  await expect.poll(() => script.calls.length).toBeGreaterThan(0)
  // The file is read while the gate still holds the reply, so what it says of the cost cannot come
  // from the vendor's answer.
  const { phases, identities } = onDisk(questionId).timing
  expect(phases.find(({ slot }) => slot === script.calls[0]?.slot)?.openUsage).toMatchObject({
    model: expect.stringMatching(/claude|gpt/),
    output: expect.any(Number),
    bound: true,
  })
  expect(identities.map(({ vendor }) => vendor)).toEqual(['anthropic', 'openai'])
  gate.open()
  const { timing } = await run.finished(questionId)
  // The test is for the key itself: once a call has ended, its openUsage must be gone and not
  // merely be undefined.
  expect(timing.phases.filter((call) => 'openUsage' in call)).toEqual([])
})

test('a turn that its vendor pauses while it searches goes on to its answer', async () => {
  script.reset({ searching: true })
  const { run: end, timing } = await run.askAndWait({ tier: 'deep' })
  expect(end.status).toBe('committed')
  const [first] = timing.phases.filter(({ slot, phase }) => slot === 'A' && phase === 'initial')
  // The pause splits one first answer into two requests, each with its own usage entry, while the
  // phase stays one and its single search is listed once.
  expect([first?.usage.length, first?.webSearches?.length]).toEqual([2, 1])
})

// The application remembers it for a while, so this test stands last.
test('a seat whose organisation has no web search answers without it, and the basis says so', async () => {
  script.reset({ withoutSearch: 'anthropic' })
  const room = roomOf(run.page)
  await room.ask('Is a heat pump worth it?')
  await room.answered()
  await room.openPanel()
  await room.panel.getByText('Usage and request parameters').click()
  // The row has one cell for each seat: the first is that of the seat without search, the second
  // that of the other seat.
  const search = room.panel.getByRole('row', { name: /^Search/ }).getByRole('cell')
  await expect
    .poll(() => search.allTextContents())
    .toEqual([
      'none: your organisation has not enabled web search at this vendor',
      expect.stringContaining('both seats together'),
    ])
})
