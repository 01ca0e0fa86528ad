/*
 * Runs whole questions with scripted seats and checks what becomes of a change that B proposes to
 * A's lead, depending on A's last word about it. Most tests build a run with asked, add faults or
 * holds to its script, let the engine work, and then compare the laid-out reply and the calls that
 * were made. Directions to the script have to be given before the phase that they concern is
 * reached.
 */
import { expect, test } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../../../test/support/questions/question-run'
import { storyIn } from '../../../../../../test/support/scripted/story'
import type { AnswerEdit } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'

const LEAD = 'Pull the tick straight out. It takes 4 days to fall off by itself.'
const [, prices] = storyIn('en').pages

type Check = { readonly edits?: readonly Partial<AnswerEdit>[]; readonly refutes?: string }

/** Seat A's reply is read. What is given of a check takes the place of the scripted one. */
function asked(byB: Check, setup: RunSetup = {}, byA: Check = {}): QuestionRun {
  const run = new QuestionRun(setup)
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead: LEAD, points: [] },
  }))
  // Both checks are rewritten, also where nothing is given: the edits then become an empty list,
  // so no scripted edit gets into a test unasked. The claim named by refutes gets the verdict
  // incorrect, and the other verdicts stay.
  for (const [slot, { edits = [], refutes }] of [
    ['A', byA],
    ['B', byB],
  ] as const) {
    run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
      ...reply,
      edits: edits.map((edit) => ({ reason: 'I know it so.', ...edit })),
      verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
        verdict.targetClaimId === refutes
          ? { ...verdict, verdict: 'incorrect', reason: 'It may spit.' }
          : verdict,
      ),
    }))
  }
  return run
}

const read = ({ version }: QuestionRun) => replyOf(version)

function replyOf({ answer }: Pick<VersionState, 'answer'>) {
  if (answer?.tier !== 'quick') throw new Error('No quick answer')
  // The lead comes first and the kinds of the edits follow in their order, which is the shape of
  // the expected arrays in the tests.
  return [answer.summary?.lead, ...(answer.summaryEdits ?? []).map(({ kind }) => kind)]
}

/**
 * A call for the author's word is told from other calls by its list of changes.
 */
const lastWords = ({ script }: QuestionRun) => script.calls.filter(({ changes }) => changes !== undefined)

const DAYS = { passage: '4 days', text: '4 weeks' }
const TURNED = 'Pull the tick straight out. It takes 4 weeks to fall off by itself.'
const BESIDE = 'Pull the tick straight out. It takes 4 days (GPT: 4 weeks) to fall off by itself.'

// Agreeing puts 4 weeks into the sentence itself. Refusing and being unsure read the same: 4 days
// stays, with the other version in brackets beside it.
test.each([
  ['agrees', ['text'], TURNED, 'corrected'],
  ['refuses', ['passage'], BESIDE, 'open'],
  ['is unsure', ['unsure'], BESIDE, 'open'],
] as const)(
  'a change stands in the reply only where its author agrees: it %s',
  async (_, author, ...reply) => {
    const run = asked({ edits: [DAYS] }, { web: 'off', staging: { author } })
    await run.engine.run()
    expect(read(run)).toEqual(reply)
    expect(run.version.crossChecks.B?.edits?.[0]?.word?.right).toBe(author[0])
    expect(run.view().run.status).toBe('committed')
  },
)

test.each<[string, (run: QuestionRun) => void]>([
  ['fails', (run) => run.script.fail({ phase: 'source_confirm' })],
  [
    'replies nonsense',
    (run) => run.script.rewrite({ phase: 'source_confirm' }, () => ({ words: 'all right' })),
  ],
  ['says nothing for 12 s', (run) => void run.script.hold({ phase: 'source_confirm' })],
])('no word counts as unsure, where the author %s', async (_, direct) => {
  const run = asked({ edits: [DAYS] })
  direct(run)
  await run.start()
  // 12 s is the longest that hearAuthor waits, so the silent author is given up here. The edit
  // then still has no word and is closed as unsure.
  await run.pass(12_000)
  expect(read(run)).toEqual([BESIDE, 'open'])
  expect(run.version.committed).toBe(true)
})

test('the author is asked about the reply that is read, and is not told which version is its own', async () => {
  // A's own edit concerns B's reply, which is not the one read, so it must not lead to a second
  // call.
  const run = asked({ edits: [DAYS] }, {}, { edits: [{ passage: 'Replace it', text: 'Keep it' }] })
  await run.engine.run()
  const [call, ...others] = lastWords(run)
  expect([call?.slot, call?.draft, others]).toEqual(['A', LEAD, []])
  // Numbers count from 1 in the request, while the edits are kept by place from 0; readWords takes
  // the 1 off again.
  expect(call?.changes).toEqual([{ number: 1, ...DAYS, reason: 'I know it so.', quote: null }])
  expect([call?.peerAnswer, call?.previousAnswer, call?.ownAnswer, call?.checked]).toEqual([
    null,
    null,
    undefined,
    null,
  ])

  const untouched = asked({}, {}, { edits: [{ passage: 'Replace it', text: 'Keep it' }] })
  await untouched.engine.run()
  expect(lastWords(untouched)).toEqual([])
})

const OIL = { passage: 'out.', text: 'out. Dab it with oil first.', ownClaimIds: ['B.c2.v1'] }

// The edit names B.c2.v1 as its ground and A's check has refuted that claim. The word is therefore
// filled in from A's objection, no change is left to ask about, and the call is dropped.
test('what rests on a claim that the author has just called incorrect is refused without asking', async () => {
  const run = asked({ edits: [OIL] }, {}, { refutes: 'B.c2.v1' })
  await run.engine.run()
  expect(read(run)).toEqual([LEAD, 'below'])
  expect(run.version.crossChecks.B?.edits?.[0]?.word).toMatchObject({
    right: 'passage',
    reason: 'It may spit.',
  })
  expect(lastWords(run)).toEqual([])
})

test.each([
  ['stands there', prices.quote, true],
  ['is made up', 'The tick needs four weeks, says the page.', false],
])('a change whose quote %s is asked about with the words around it, or without', async (_, text, found) => {
  const quote = { sourceId: 'S2', text }
  const run = asked(
    {
      edits: [
        { ...OIL, quote },
        { ...DAYS, quote },
      ],
    },
    { staging: { pages: true } },
    { refutes: 'B.c2.v1' },
  )
  await run.engine.run()
  const [call] = lastWords(run)
  // A quote that is found outweighs A's objection, so both edits are asked about. With a made-up
  // quote the first is refused beforehand, and the second keeps number 2, since numbers follow the
  // place in the full list.
  expect(call?.changes?.map(({ number, quote }) => [number, quote?.found])).toEqual(
    found
      ? [
          [1, true],
          [2, true],
        ]
      : [[2, false]],
  )
  expect(call?.pages.map((page) => page.text.includes(text))).toEqual(found ? [true] : [])
  const { answer } = run.version
  expect(answer?.tier === 'quick' && answer.summaryEdits?.map((edit) => edit.quote?.found)).toEqual([
    found,
    found,
  ])
})

test.each(['stop', 'restart'])(
  'after a %s the draft stands as it was written; going on asks the author again, and nobody else',
  async (end) => {
    const run = asked({ edits: [DAYS] })
    run.script.hold({ phase: 'source_confirm' })
    await run.start()
    // The claims are checked but no answer is laid out yet: the run is cut while it waits for the
    // author.
    expect(run.version).toMatchObject({ answer: null, checked: expect.any(Array) })
    if (end === 'stop') run.engine.stop()
    else run.restart()
    await run.pass(0)
    run.script.reset()
    await run.engine.continueCheck()
    // The calls are counted afresh after the reset, so this one entry shows that answers and
    // checks were not bought again.
    expect(run.calls).toEqual(['A source_confirm'])
    expect(read(run)).toEqual([TURNED, 'corrected'])
    expect(run.version.laidOut).toBeUndefined()
  },
)

test("a model that has taken the author's seat since is not asked for the author's word", async () => {
  const run = asked({ edits: [DAYS] })
  run.script.fail({ slot: 'A', phase: 'cross_check' })
  await run.start()
  // The lead was written by the earlier vendor. The new model does the missing check, but
  // hearAuthor finds another product in the seat than the one that wrote the reply and leaves
  // without asking.
  run.switchSeat('A', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
  run.script.reset()
  await run.engine.continueCheck()
  expect(run.calls).toContain('A cross_check')
  expect(lastWords(run)).toEqual([])
  expect(read(run)).toEqual([BESIDE, 'open'])
})

test('a message that comes first leaves the earlier reply as it was written, with the change below it', async () => {
  const run = asked({ edits: [DAYS] })
  // Held for version 1 alone, so the message cuts in while A's word on the first reply is pending.
  // That reply is then laid out as if A were unsure.
  run.script.hold({ phase: 'source_confirm', questionVersion: 1 })
  await run.start()
  run.engine.interject('And from a dog?')
  await run.pass(0)
  const [earlier] = run.view().versions
  expect(earlier && replyOf(earlier)).toEqual([BESIDE, 'open'])
})
