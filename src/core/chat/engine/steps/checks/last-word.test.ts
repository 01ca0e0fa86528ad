/*
 * Plays whole questions against scripted seats and checks how changes proposed to a reply are put
 * to its author, and what the reader then sees. `asked` fixes seat A's reply and what both checks
 * propose; a test then holds, fails or rewrites the `source_confirm` calls, moves the time with
 * `pass` and reads the version. An author's word is stored on the edit itself, in the check of the
 * seat that proposed it, so A's consent is found under `crossChecks.B`. A hold must be set before
 * the call that it should catch, and an opened one shows its effect only once the run has had a
 * turn, as with `pass(0)`. Later tests cut the run by a stop, a restart or a message and look at
 * the earlier version.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { eventually } from '../../../../../../test/support/eventually'
import { correctedQuestion, readOf } from '../../../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup } from '../../../../../../test/support/questions/question-run'
import { storyIn } from '../../../../../../test/support/scripted/story'
import type { AnswerEdit, JudgesWord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { leadingReplies, reversalsOf, settledTargets, sinceRead } from '../../../../../shared/rules/dispute'
import { defaultSleep } from '../../../runner/waiting'

const LEAD = 'Pull the tick straight out. It takes 4 days to fall off by itself.'
/**
 * The second page of the story, which the quotes below cite as `S2`. A quote counts as found only
 * if its text stands there, so the tests take `prices.quote` for a real one and invent a sentence
 * for a false one.
 */
const [, prices] = storyIn('en').pages

/**
 * What a test lays down of one check. An edit without `isOwn` is aimed at the other seat's reply,
 * one with it at the reviewer's own. `refutes` takes ids of claims in the other reply, such as
 * `B.c2.v1` for A's check.
 */
type Check = {
  readonly edits?: readonly (Partial<AnswerEdit> & { readonly isOwn?: boolean })[]
  readonly refutes?: readonly string[]
  readonly better?: 'other'
}

/** Seat A's reply is read. What is given of a check takes the place of the scripted one. */
function asked(byB: Check, setup: RunSetup = {}, byA: Check = {}): QuestionRun {
  // Only A's first reply is rewritten, so B keeps its scripted one. Edits in `byB` must therefore
  // quote words of `LEAD`, and those in `byA` words of B's scripted reply, unless they are marked
  // `isOwn`.
  const run = new QuestionRun(setup)
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead: LEAD, points: [] },
  }))
  // Both checks are rewritten even when nothing is given for them: the defaults then leave no
  // edits and no preference. Scripted edits can thus not slip into a test that counts calls. The
  // verdicts are kept, apart from those on the claims in `refutes`, which turn to incorrect.
  for (const [slot, { edits = [], refutes = [], better = null }] of [
    ['A', byA],
    ['B', byB],
  ] as const) {
    run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
      ...reply,
      better,
      edits: edits.map((edit) => ({ reason: 'I know it so.', ...edit })),
      verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
        refutes.includes(verdict.targetClaimId)
          ? { ...verdict, verdict: 'incorrect', reason: 'It may spit.' }
          : verdict,
      ),
    }))
  }
  return run
}

const read = ({ version }: QuestionRun) => replyOf(version)

/**
 * Gives the lead followed by the kind of each edit in it, so one list compares both text and
 * marks: `[TURNED, 'corrected']` is a lead with one accepted change. It throws while the version
 * has no quick answer, so a test that reads too early fails loudly instead of comparing undefined.
 */
function replyOf({ answer }: Pick<VersionState, 'answer'>) {
  if (answer?.tier !== 'quick') throw new Error('No quick answer')
  return [answer.summary?.lead, ...(answer.summaryEdits ?? []).map(({ kind }) => kind)]
}

/**
 * Tells the calls for a last word apart by the changes they carry, not by their phase. Calls of
 * later versions count too, so tests with a second version hold its answer back or filter by
 * `questionVersion`.
 */
const lastWords = ({ script }: QuestionRun) => script.calls.filter(({ changes }) => changes !== undefined)

/**
 * `DAYS` is B's usual change to `LEAD`. Accepted, it gives `TURNED`; left in dispute, it gives
 * `BESIDE`, where the old words stay and the proposed ones follow in brackets. `STORY_LEAD` is A's
 * usual change to B's scripted reply, and `DAYS_AGAIN` is `DAYS` turned round, for a reply of B
 * that says 4 weeks.
 */
const DAYS = { passage: '4 days', text: '4 weeks' }
const STORY_LEAD = { passage: 'Replace it', text: 'Keep it' }
const DAYS_AGAIN = { passage: '4 weeks', text: '4 days' }
const TURNED = 'Pull the tick straight out. It takes 4 weeks to fall off by itself.'
const BESIDE = 'Pull the tick straight out. It takes 4 days (GPT: 4 weeks) to fall off by itself.'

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
    // The word is read from B's check, since B proposed the change, although A gave it. A refusal
    // and a doubt look the same in the reply, so this line is what tells them apart.
    expect(run.version.crossChecks.B?.edits?.[0]?.word?.right).toBe(author[0])
    expect(run.view().run.status).toBe('committed')
  },
)

// The last column is what B's edit must hold afterwards. An author who agrees replaces the news of
// the edit, unless it gives null. One who refuses leaves that news alone, and its own is kept
// beside it under `word`, because the two then speak to readers who did different things.
test.each([
  ['who agrees puts right what is told of it', 'text', 'Wait 2 hours.', { news: 'Wait 2 hours.' }],
  ['who agrees leaves a right sentence as it is', 'text', null, { news: 'Wait 4 hours.' }],
  [
    'who refuses tells those who have followed that warning',
    'passage',
    'Pull it out now.',
    { news: 'Wait 4 hours.', word: { news: 'Pull it out now.' } },
  ],
] as const)('of a change with news, an author %s', async (_, right, news, told) => {
  const run = asked({ edits: [{ ...DAYS, news: 'Wait 4 hours.' }] }, { web: 'off' })
  run.script.rewrite({ phase: 'source_confirm' }, () => ({ words: [{ number: 1, right, news }] }))
  await run.engine.run()
  expect(lastWords(run)[0]?.changes).toMatchObject([{ news: 'Wait 4 hours.' }])
  expect(run.version.crossChecks.B?.edits).toMatchObject([{ word: { right } }])
  expect(run.version.crossChecks.B?.edits).toMatchObject([told])
})

// A's check starts out with `better: 'other'`. An explicit null in the last word overwrites that,
// while a missing field or a value of the wrong shape, here a list, leaves it. Null and absent
// must therefore not be treated alike.
test.each([
  ['says of them', { better: null }, null],
  ['leaves unsaid, of its check', {}, 'other'],
  ['says unusably, of its check', { better: ['other'] }, 'other'],
])('which of the two replies the user should read counts as the last word %s', async (_, said, better) => {
  const run = asked({ edits: [DAYS] }, { web: 'off' }, { edits: [STORY_LEAD], better: 'other' })
  run.script.rewrite({ phase: 'source_confirm' }, ({ words }) => ({ words, ...said }))
  await run.engine.run()
  expect(lastWords(run)[0]).toMatchObject({ slot: 'A', draft: LEAD, otherDraft: expect.any(String) })
  expect(run.version.crossChecks.A?.better).toBe(better)
})

const AGAIN = { passage: 'fall off by itself', text: 'let go', reason: 'It clings.' }

/** Judge A accepts the first change that it is asked about, and forgets the rest. */
function forgetful(...edits: readonly Partial<AnswerEdit>[]): QuestionRun {
  // The reply of this judge depends on how much it is asked: with several changes it says null for
  // `better`, with a single one `other`. Were the second reply's preference taken in as well, the
  // test below would find `other` instead of null.
  const run = asked({ edits }, { web: 'off' })
  run.script.rewrite({ slot: 'A', phase: 'source_confirm' }, (_, { changes = [] }) => ({
    words: changes.slice(0, 1).map(({ number }) => ({ number, right: 'text' })),
    better: changes.length > 1 ? null : 'other',
  }))
  return run
}

const numbersAsked = (run: QuestionRun) =>
  lastWords(run).map(({ changes = [] }) => changes.map(({ number }) => number))

test('a judge that has forgotten a change is asked about that one alone, and not again which reply is better', async () => {
  const run = forgetful(AGAIN, DAYS)
  await run.engine.run()
  // The second call asks for change 2 under its old number. Numbers are not dealt out anew, so a
  // word can be matched to its edit in either round.
  expect(numbersAsked(run)).toEqual([[1, 2], [2]])
  expect(run.version.crossChecks.B?.edits).toMatchObject([
    { word: { right: 'text' } },
    { word: { right: 'text' } },
  ])
  expect(run.version.crossChecks.A?.better).toBeNull()
  expect(read(run)).toEqual([
    'Pull the tick straight out. It takes 4 weeks to let go.',
    'corrected',
    'corrected',
  ])
})

// The wait for last words ends after 90 s. A first reply after 45,000 ms leaves exactly 45 s and
// the rest is asked about again; one millisecond later it is not. Of three changes the first round
// settles 1 and the second settles 2, and since there is no third round, change 3 ends as unsure
// in both cases.
test.each([
  [
    'is asked about once more',
    45_000,
    [
      [1, 2, 3],
      [2, 3],
    ],
  ],
  ['is not asked about again with less than 45 s left', 45_001, [[1, 2, 3]]],
])('what a judge has forgotten %s, and then stays in dispute', async (_, ms, numbers) => {
  const run = forgetful(AGAIN, DAYS, { passage: 'Pull', text: 'Turn' })
  const word = run.script.hold({ phase: 'source_confirm' })
  await run.start()
  await run.pass(ms)
  word.open()
  await run.pass(0)
  expect(numbersAsked(run)).toEqual(numbers)
  expect(run.version.crossChecks.B?.edits?.at(-1)?.word?.right).toBe('unsure')
  expect(read(run).at(-1)).toBe('open')
})

// A is asked about B's change as number 1 and holds its own proposal as number 2. `sameAs` comes
// in as such a number and is stored as a position counted from zero, so 1 becomes 0. A `sameAs` of
// 2 points at the proposal itself and is dropped, though the rest of that word is kept. The number
// as a string makes the whole word unusable.
test.each([
  ['in a list of its own', [], [{ number: 2, right: 'passage' }], { held: 'passage' }],
  ['and that it is needless', [], [{ number: 2, right: 'text', sameAs: 1 }], { held: 'text', sameAs: 0 }],
  ['and names no change of the other one', [], [{ number: 2, right: 'text', sameAs: 2 }], { held: 'text' }],
  ['in one list with the rest', [{ number: 2, right: 'unsure' }], [], { held: 'unsure' }],
  ['unusably', [], [{ number: '2' }], {}],
  ['not at all', [], undefined, {}],
])('an AI that says what it holds of its own proposal, %s', async (_, words, further, told) => {
  const run = asked({ edits: [DAYS] }, { web: 'off' }, { edits: [STORY_LEAD] })
  run.script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({
    words: [{ number: 1, right: 'text' }, ...words],
    further,
  }))
  await run.engine.run()
  const { held, sameAs } = run.version.crossChecks.A?.edits?.[0] ?? {}
  // `toEqual` takes an undefined property for a missing one, so the empty object in the table
  // means that neither field was set.
  expect({ held, sameAs }).toEqual(told)
  expect(run.version.crossChecks.B?.edits).toMatchObject([{ held: 'text', word: { right: 'text' } }])
})

// The third case never opens its hold, which is why the run is started and moved on by hand:
// waiting for it to end would hang. All three ways must come to the same end by 90 s, a committed
// version with the change still open.
test.each<[string, (run: QuestionRun) => void]>([
  ['fails', (run) => run.script.fail({ phase: 'source_confirm' })],
  [
    'replies nonsense',
    (run) => run.script.rewrite({ phase: 'source_confirm' }, () => ({ words: 'all right' })),
  ],
  ['says nothing for 90 s', (run) => void run.script.hold({ phase: 'source_confirm' })],
])('no word counts as unsure, where the author %s', async (_, direct) => {
  const run = asked({ edits: [DAYS] })
  direct(run)
  await run.start()
  await run.pass(90_000)
  expect(read(run)).toEqual([BESIDE, 'open'])
  expect(run.version.committed).toBe(true)
})

// The figures are how often the call fails and how many calls A gets in all. With one failure the
// second call succeeds and the change is accepted. With nine the second fails too and no third
// follows. A refused key gets no second call, as waiting would not mend it.
test.each([
  ['a vendor that could not be reached is asked once more after 10 s', 'unreachable', 1, TURNED, 2],
  ['and only once', 'unreachable', 9, BESIDE, 2],
  ['one that refuses the key is not', 'bad_key', 9, BESIDE, 1],
] as const)('of a last word that failed, %s', async (_, refusal, times, reply, calls) => {
  const run = asked({ edits: [DAYS] }, { web: 'off' }, { edits: [STORY_LEAD] })
  run.script.fail({ slot: 'A', phase: 'source_confirm', times }, refusal)
  await run.start()
  await run.pass(9_000)
  // The other judge's word is taken in meanwhile.
  expect(run.version.crossChecks.A?.edits?.[0]?.word?.right).toBe('text')
  // While a second call is due, the row of the failed one still shows as running, so at 9 s the
  // user sees the seat at work. Only where no other call follows does it show as failed by then.
  const call = run.view().timing.phases.find((row) => row.slot === 'A' && row.phase === 'source_confirm')
  expect(call?.outcome).toBe(calls > 1 ? 'running' : 'failed')
  await run.pass(1_000)
  expect(read(run)[0]).toBe(reply)
  expect(lastWords(run).filter(({ slot }) => slot === 'A')).toHaveLength(calls)
})

// The pause before another call is 10 s, or longer if the vendor names more, and 45 of the 90 s
// must be left after it. A failure at 35,000 ms plus 10 s makes 45 s and just fits; at 35,001 it
// does not. A failure at once with 45 s named fits as well, with 46 s it leaves 44 and the
// question is committed.
test.each([
  [35_000, 0, 'running'],
  [35_001, 0, 'committed'],
  [0, 45_000, 'running'],
  [0, 46_000, 'committed'],
])(
  'a last word that fails after %i ms, where its vendor asks for %i ms, leaves the question %s: another one has 45 s or is not asked for',
  async (ms, namedMs, status) => {
    const run = asked({ edits: [DAYS] }, { web: 'off' })
    const word = run.script.hold({ phase: 'source_confirm' })
    run.script.fail({ phase: 'source_confirm' }, 'unreachable', namedMs)
    await run.start()
    await run.pass(ms)
    word.open()
    await run.pass(0)
    expect(run.view().run.status).toBe(status)
  },
)

test.each<[string, (run: QuestionRun) => void, calls: number]>([
  // What a draft lacks that was read is asked for at once, beside the next answer.
  ['a message', (run) => void run.engine.interject('And then?'), 2],
  ['a stop', (run) => void run.engine.stop(), 1],
])('%s ends the wait for a last word that failed', async (_, end, calls) => {
  const run = asked({ edits: [DAYS] }, { web: 'off' })
  run.script.fail({ slot: 'A', phase: 'source_confirm', times: 1 }, 'unreachable')
  run.script.hold({ phase: 'respond' })
  await run.start()
  // Five seconds lie inside the 10 s pause, so the message or the stop meets a run that waits and
  // has no call under way. The 60 s passed at the end would bring out a second call that had
  // merely been put off.
  await run.pass(5_000)
  end(run)
  await run.pass(0)
  expect(lastWords(run)).toHaveLength(calls)
  expect(run.view().versions[0]?.diagnostics).toContainEqual(
    expect.objectContaining({ code: 'seat_call_failed', slot: 'A' }),
  )
  await run.pass(60_000)
  expect(lastWords(run)).toHaveLength(calls)
})

test.each([0, 25_000, 60_000])(
  'a last word that takes %i ms is taken in at once; meanwhile the draft can be read',
  async (thinkingMs) => {
    const run = asked({ edits: [DAYS] })
    const author = run.script.hold({ phase: 'source_confirm' })
    await run.start()
    await run.pass(thinkingMs)
    // No answer is laid out yet, and still the reader has the draft in its first wording. The wait
    // must not hide it, however long the author takes within its time.
    expect([run.version.answer, ...readOf(run)[0]]).toEqual([null, LEAD])
    author.open()
    await run.pass(0)
    expect(read(run)).toEqual([TURNED, 'corrected'])
  },
)

/** What the seat makes of every change in its reply. */
function says(run: QuestionRun, slot: SeatSlot, right: JudgesWord['right']): void {
  run.script.rewrite({ slot, phase: 'source_confirm' }, ({ words }) => ({
    words: (words as object[]).map((word) => ({ ...word, right })),
  }))
}

test('what an AI would put right itself the other one is asked about, also alone', async () => {
  // With `isOwn` A proposes to change its own reply. Its consent is plain from that, so the one to
  // be asked is B, and from B's side the passage stands in the other reply, hence `isInOther`.
  // Nothing is left for A to judge and it gets no call.
  const own = { ...DAYS, isOwn: true }
  const run = asked({}, {}, { edits: [own] })
  await run.engine.run()
  const [call, ...others] = lastWords(run)
  expect(others).toEqual([])
  expect(call).toMatchObject({ slot: 'B', otherDraft: LEAD, changes: [{ isInOther: true }], further: [] })
})

test('what both AIs would put right has the proof and the news that either has, and no seat is asked about that alone', async () => {
  const quote = { sourceId: 'S2', text: 'A tick falls off by itself.' }
  const own = { passage: 'takes 4 days', text: 'takes 4 weeks', isOwn: true, quote, news: 'Pull it out.' }
  // Both seats propose the same correction, though they cut the passage differently: `4 days` and
  // `takes 4 days`. The merged change keeps B's passage and text and takes over the quote and the
  // news, which only A's proposal had.
  const change = { ...DAYS, quote: { text: quote.text }, news: own.news }
  const run = asked({ edits: [DAYS] }, { staging: { pages: true } }, { edits: [own] })
  await run.engine.run()
  expect(lastWords(run)).toEqual([])
  expect(leadingReplies(run.version)[0]?.edits).toMatchObject([{ ...change, kind: 'corrected' }])

  const further = asked({ edits: [DAYS, OIL] }, { staging: { pages: true } }, { edits: [own] })
  // Here every last word fails, so the correction cannot owe its standing to one. It counts as
  // accepted because both had proposed it. It is still listed in the call that the second change
  // makes necessary.
  further.script.fail({ phase: 'source_confirm' })
  await further.engine.run()
  expect(lastWords(further)[0]?.changes).toMatchObject([change, OIL_WORDS])
  expect(leadingReplies(further.version)[0]?.edits[0]).toMatchObject({ ...change, kind: 'corrected' })
})

test('each AI judges all changes at once, and is told neither whose they are nor which reply is its own', async () => {
  const run = asked({ edits: [DAYS] }, {}, { edits: [STORY_LEAD] })
  await run.engine.run()
  const calls = lastWords(run)
  expect(calls.map(({ slot }) => slot)).toEqual(['A', 'B'])
  const asIs = { reason: 'I know it so.', news: null, confirmed: [], quote: null }
  // Numbers run on from the changes to be judged into `further`, the seat's own proposals, so 1
  // and 2 are unique within a call. For B the two edits swap places. The comparison is of whole
  // objects: a field that named the proposer would make it fail.
  expect(calls.map(({ changes, further }) => [changes, further])).toEqual(
    [
      [DAYS, STORY_LEAD],
      [STORY_LEAD, DAYS],
    ].map(([change, own]) => [
      [{ number: 1, ...change, ...asIs }],
      [{ number: 2, isInOther: true, ...own, ...asIs }],
    ]),
  )
  const [call] = calls
  expect(call?.draft).toBe(LEAD)
  expect([call?.peerAnswer, call?.previousAnswer, call?.ownAnswer, call?.checked]).toEqual([
    null,
    null,
    undefined,
    null,
  ])

  // A change to B's reply alone leads to no call, since it leaves the reply that is read as it is.
  // Beside a change to A's reply the same edit is asked about, as the calls above show.
  const untouched = asked({}, {}, { edits: [STORY_LEAD] })
  await untouched.engine.run()
  expect(lastWords(untouched)).toEqual([])
})

const OIL_WORDS = { passage: 'out.', text: 'out. Dab it with oil first.' }
const OIL = { ...OIL_WORDS, ownClaimIds: ['B.c2.v1'] }

test('an AI that had called the ground of a change incorrect is asked again, and may accept it', async () => {
  const run = asked({ edits: [OIL] }, {}, { refutes: ['B.c2.v1'] })
  await run.engine.run()
  // The new text repeats the passage `out.` whole and goes on after it, so the edit is shown as an
  // addition and not as a correction.
  expect(read(run)).toEqual([LEAD.replace(OIL.passage, OIL.text), 'added'])
  expect(reversalsOf(run.version)).toMatchObject([
    { slot: 'A', objection: { checkableReason: 'It may spit.' }, edit: { word: { right: 'text' } } },
  ])
})

// The change rests on three claims of B. A's check called the second conditional and the third not
// checked, so only the first is passed on as confirmed. A verdict short of full agreement must not
// be held up to the author as its own finding.
test('an author hears what its own check has confirmed of that which a change rests on, and not whose check it was', async () => {
  const run = correctedQuestion(
    { says: 'It takes 4 days.', calls: { 'B.c2.v1': 'conditional', 'B.c3.v1': 'not_checked' } },
    {
      says: 'It takes weeks.',
      claims: ['It takes 4 weeks.', 'Leave it alone.', 'Ticks are slow.'],
      edits: [{ ...DAYS, ownClaimIds: ['B.c1.v1', 'B.c2.v1', 'B.c3.v1'] }],
    },
  )
  await run.engine.run()
  expect(lastWords(run)[0]?.changes).toMatchObject([{ confirmed: ['It takes 4 weeks.'] }])
})

// `DAYS` names no claims and gets them by its words: `4 days` stands in `A.c2.v1` and `4 weeks` in
// `B.c1.v1`, both called incorrect. `OIL` names a claim already and is left as it is, although its
// passage `out.` stands in `A.c1.v1`.
test('a correction that names no claims is about those called wrong that say the words that go or come', async () => {
  const run = correctedQuestion(
    {
      says: LEAD,
      claims: ['Pull the tick straight out.', 'It takes 4 days.'],
      calls: { 'B.c1.v1': 'incorrect', 'B.c2.v1': 'incorrect' },
    },
    {
      says: 'Leave it alone.',
      claims: ['It takes 4 weeks.', 'Leave it alone.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
      edits: [DAYS, OIL],
    },
  )
  await run.engine.run()
  expect(run.version.crossChecks.B?.edits?.map((edit) => [edit.claimIds, edit.ownClaimIds])).toEqual([
    [['A.c2.v1'], ['B.c1.v1']],
    [[], ['B.c2.v1']],
  ])
})

test.each(['A', 'B'] as const)(
  'where both replies could stand, the author of the one that would be changed is asked: %s',
  async (author) => {
    // Each check calls the other's conclusion incorrect, so the verdicts alone favour neither
    // reply. The one edit decides: it goes to the author of the reply it would change, and that
    // reply, once changed, is the one read. With author B, A's edit turns `No, leave it in` into
    // the yes.
    const refuted = (slot: SeatSlot) => ({ [`${slot}.conclusion.v1`]: 'incorrect' as const })
    const [yes, no] = ['Yes, pull it out', 'No, leave it in']
    const run = correctedQuestion(
      { says: yes, calls: refuted('B'), edits: author === 'B' ? [{ passage: no, text: yes }] : [] },
      { says: no, calls: refuted('A'), edits: author === 'A' ? [{ passage: yes, text: no }] : [] },
    )
    await run.engine.run()
    expect(lastWords(run).map(({ slot }) => slot)).toEqual([author])
    expect(readOf(run)).toEqual([[author === 'A' ? no : yes], []])
  },
)

const WEEKS = 'The tick needs 4 weeks to fall off.'

// `ofA` is A's word on the change to its own reply, `ofB` is B's on the change to its own. One
// seat giving way settles the matter for the other's text. If both give way, each now says what
// the other said before, so nothing is settled and the passage shows both figures, as when neither
// moves.
test.each<[who: string, ofA: JudgesWord['right'], ofB: JudgesWord['right'], reply: readonly string[]]>([
  ['only its own author gives way', 'text', 'passage', [TURNED, 'corrected']],
  ['only the other author gives way', 'passage', 'text', [LEAD]],
  ['neither author gives way', 'passage', 'passage', [BESIDE, 'open']],
  ['both give way to each other', 'text', 'text', [BESIDE, 'open']],
])('a reply that both would put right in the other reads well where %s', async (_, ofA, ofB, reply) => {
  const run = asked(
    { edits: [{ ...DAYS, claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'] }] },
    {},
    { edits: [{ ...DAYS_AGAIN, claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }] },
  )
  run.script.rewrite({ slot: 'B', phase: 'initial' }, (first) => ({
    ...first,
    summary: { lead: `Leave it alone. ${WEEKS}`, points: [] },
  }))
  says(run, 'A', ofA)
  says(run, 'B', ofB)
  await run.engine.run()
  expect(read(run)).toEqual(reply)
})

// A ties change 1 to change 2 by `follows`, and stands by its 17 hours, which B gives up 15 for.
// That alone would clear the 3 pm as well. But A finds that neither 3 pm nor 5 pm is right, and
// its `unsure` must outweigh the tie: the time stays in doubt while the hours are settled.
test('a sum that its author finds wrong either way stays in doubt, though the other seat gives up what its own rests on', async () => {
  const run = correctedQuestion(
    { says: 'Call at 3 pm: she is 17 hours ahead.', edits: [{ passage: '15 hours', text: '17 hours' }] },
    {
      says: 'Call at 5 pm: she is 15 hours ahead.',
      edits: [
        { passage: '3 pm', text: '5 pm' },
        { passage: '17 hours', text: '15 hours' },
      ],
    },
  )
  run.script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({
    words: [
      { number: 1, reason: 'It is 4 pm.', right: 'unsure', follows: 2 },
      { number: 2, reason: 'It is summer there.', right: 'passage', follows: null },
    ],
  }))
  await run.engine.run()
  expect(readOf(run)).toEqual([['Call at 3 pm (GPT: 5 pm): she is 17 hours ahead.'], ['5 pm']])
})

test.each([
  ['stands there', prices.quote, true],
  ['differs only in its capitals', prices.quote.toUpperCase(), true],
  ['is made up', 'The tick needs four weeks, says the page.', false],
  ['is too short to tell', '4 weeks', null],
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
    { refutes: ['B.c2.v1'] },
  )
  await run.engine.run()
  const [call] = lastWords(run)
  expect(call?.changes?.map(({ quote }) => quote)).toEqual([
    { ...quote, found },
    { ...quote, found },
  ])
  // Both changes cite `S2`, and its page is sent once. A quote that was not found, or was too
  // short to look for, brings no page along.
  expect(call?.pages.map((page) => page.text.includes(prices.quote))).toEqual(found ? [true] : [])
  // A quote too short to tell is asked about with `found: null` but stored without that field.
  // `toStrictEqual` is needed here, since it does not take an undefined field for a missing one.
  const stored = found === null ? quote : { ...quote, found }
  const { answer } = run.version
  expect(answer?.tier === 'quick' && answer.summaryEdits?.map((edit) => edit.quote)).toStrictEqual([
    stored,
    stored,
  ])
})

// B objects to A's dose, then accepts A's change to its own, while A is only unsure of the
// objection. B's giving way lets the objection fall only if the quote behind A's change is really
// on the page. With an invented quote `5 ml` goes on standing beside the reply.
test.each([
  ['ends with a quote that is there', prices.quote, [['Give him 1.2 ml.'], []]],
  ['stands where the quote is made up', 'The tick needs weeks.', [['Give him 1.2 ml.'], ['5 ml']]],
])('an objection whose author gave way to somebody who is not sure %s', async (_, text, told) => {
  const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
  const quote = { sourceId: 'S2', text }
  const run = correctedQuestion(
    {
      says: 'Give him 1.2 ml.',
      edits: [{ passage: '5 ml', text: '1.2 ml', claimIds: ofB, ownClaimIds: ofA, quote }],
    },
    {
      says: 'Give him 5 ml.',
      edits: [{ passage: '1.2 ml', text: '5 ml', claimIds: ofA, ownClaimIds: ofB, word: 'unsure' }],
    },
    { staging: { pages: true } },
  )
  await run.engine.run()
  expect(readOf(run)).toEqual(told)
  // Each author is shown the page, also the one whose own check has found it.
  const pages = lastWords(run).map((call) => call.pages.length)
  expect(pages).toEqual(text === prices.quote ? [1, 1] : [0, 0])
})

test.each([
  [
    'Yes, connect it yourself.',
    'No, only an electrician may.',
    'Only with a plug; else an electrician must.',
  ],
  ['可以，自己接。', '不行，只能找电工。', '带插头的可以自己插，否则要找电工。'],
])(
  'what a page says is read, though its finder rests it on a claim that it is not sure of: %s',
  async (a, b, third) => {
    // The claim `B.c1.v1` plays two parts: B's change rests on it, and A's edit attacks it, to
    // which B answers `unsure`. That doubt would weaken the change, but its quote is found on the
    // page, so the third wording is read all the same. The Chinese case has no spaces between
    // words to lean on.
    const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
    const quote = { sourceId: 'S2', text: prices.quote }
    const run = correctedQuestion(
      {
        says: a,
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: b, text: a, claimIds: ofB, ownClaimIds: ofA, word: 'unsure' }],
      },
      {
        says: b,
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [{ passage: a, text: third, claimIds: ofA, ownClaimIds: ofB, quote }],
      },
      { staging: { pages: true } },
    )
    await run.engine.run()
    expect(readOf(run)).toEqual([[third], []])
    // Nobody has come round to that claim.
    expect(settledTargets(run.version).get('B.c1.v1')).toBe('dropped')
    expect(reversalsOf(run.version)).toEqual([])
  },
)

test.each(['stop', 'restart'])(
  'after a %s the draft stands as it was written; going on asks the author again, and nobody else',
  async (end) => {
    const run = asked({ edits: [DAYS] })
    run.script.hold({ phase: 'source_confirm' })
    await run.start()
    expect(run.version).toMatchObject({ answer: null, checked: expect.any(Array) })
    if (end === 'stop') run.engine.stop()
    else run.restart()
    await run.pass(0)
    // Lifts the hold, which would otherwise catch the second asking too. The list of calls that
    // follows shows that answers and checks were kept: only the author's word is fetched anew.
    run.script.reset()
    await run.engine.continueCheck()
    expect(run.calls).toEqual(['A source_confirm'])
    expect(read(run)).toEqual([TURNED, 'corrected'])
    expect(run.version.laidOut).toBeUndefined()
  },
)

test("a model that has taken the author's seat since is not asked for the author's word", async () => {
  const run = asked({ edits: [DAYS] })
  run.script.fail({ slot: 'A', phase: 'cross_check' })
  await run.start()
  // The new model takes over the seat and does its missing check, but it did not write `LEAD`. Its
  // consent would not be the author's, so it is not asked and the change stays open.
  run.switchSeat('A', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
  run.script.reset()
  await run.engine.continueCheck()
  expect(run.calls).toContain('A cross_check')
  expect(lastWords(run)).toEqual([])
  expect(read(run)).toEqual([BESIDE, 'open'])
})

test('the author is asked as soon as both checks are in, while the organiser still writes its plan', async () => {
  const run = asked({ edits: [DAYS] })
  const plan = run.script.hold({ phase: 'organize' })
  await run.start()
  expect(run.version.crossChecks.B?.edits?.[0]?.word?.right).toBe('text')
  plan.open()
  await run.pass(0)
  // One call in all: the word taken while the plan was being written also serves the organise
  // step, which does not ask again.
  expect(lastWords(run)).toHaveLength(1)
  expect(read(run)).toEqual([TURNED, 'corrected'])
})

test('from the last word on the reply says what its author agreed to, also where a stop comes before the layout', async () => {
  const run = asked({ edits: [DAYS] }, { staging: { pages: true } })
  run.sources.hold()
  await run.start()
  await run.pass(20_000)
  // The held sources keep the answer from being laid out, yet the reply already reads with the
  // accepted change. It must read the same after the stop, though `answer` is still null then.
  expect(readOf(run)[0]).toEqual([TURNED])
  run.engine.stop()
  await run.pass(0)
  expect(run.version).toMatchObject({ answer: null, closedAs: 'stopped_at_boundary' })
  expect(readOf(run)[0]).toEqual([TURNED])
})

test.each<[string, (run: QuestionRun) => unknown, ...string[]]>([
  ['whoever allows more gets', ({ engine }) => engine.continueCheck(), TURNED, 'corrected'],
  ['to whoever declines it is told without', ({ engine }) => engine.wrapUp(), BESIDE, 'open'],
])('a correction waits at the dollar line for the last word: %s it', async (_, decide, ...reply) => {
  // An object, so that the limit can change while the run goes on. It drops to 0 with the checks
  // already under way; they may land, but the last word, which would cost more, has to wait for
  // the user's decision.
  const line = { usd: 2 }
  const run = asked({ edits: [DAYS] }, { web: 'off', options: { spendCapUsdFor: () => line.usd } })
  const checks = run.script.hold({ phase: 'cross_check' })
  await run.start()
  line.usd = 0
  checks.open()
  await run.pass(0)
  expect(run.view().run.offers).toEqual(['view_current', 'continue_check', 'wrap_up'])
  await decide(run)
  expect(read(run)).toEqual(reply)
  expect(run.view().run.status).toBe('committed')
  expect(run.version.answer).toMatchObject({ planUsed: 'organizer' })
  expect(run.version.notices).not.toContain('organizer_unfinished')
  expect(run.version.laidOut).toBeUndefined()
})

test('an author who has agreed is not unsure because the other one has yet to speak', async () => {
  const run = asked({ edits: [DAYS] }, {}, { edits: [STORY_LEAD] })
  run.script.hold({ slot: 'B', phase: 'source_confirm' })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  const [reply] = leadingReplies(run.version)
  // B has not spoken, so the lead keeps its first wording for now. A's consent is nevertheless
  // there on the edit; a word not yet given by one seat must not turn the other's into a doubt.
  expect([reply?.summary.lead, reply?.edits[0]?.word?.right]).toEqual([LEAD, 'text'])
})

test('going on after a restart asks only the author that had not spoken', async () => {
  const run = asked({ edits: [DAYS] }, {}, { edits: [STORY_LEAD] })
  run.script.hold({ slot: 'B', phase: 'source_confirm' })
  await run.start()
  run.restart()
  await run.engine.continueCheck()
  expect(run.calls).toEqual(['B source_confirm'])
  expect(read(run)).toEqual([TURNED, 'corrected'])
})

test.each([
  ['accepts the change', 'text', [TURNED, 'corrected'], true],
  ['refuses it', 'passage', [BESIDE, 'open'], false],
] as const)(
  'checks that end after a message ask the author all the same, and tell whoever wrote on of the change where it %s',
  async (_, right, reply, isChanged) => {
    const run = asked({ edits: [DAYS] }, { staging: { author: [right] } })
    // Holding version 1's checks lets the message overtake it. The organiser and the next answer
    // are held as well, so what changes in the earlier version comes from its own checks and the
    // author's word.
    const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
    run.script.hold({ phase: 'organize' })
    run.script.hold({ phase: 'respond' })
    await run.start()
    run.engine.interject('And from a dog?')
    await run.pass(0)
    const earlier = () => run.view().versions[0] as VersionState
    expect(sinceRead(earlier())).toBeNull()
    checks.open()
    await run.pass(0)
    expect(lastWords(run).map(({ questionVersion }) => questionVersion)).toEqual([1])
    expect(replyOf(earlier())).toEqual(reply)
    // Whoever wrote on has read the draft. Only a change that was accepted alters what they read,
    // so a refused one is shown in the reply but not reported.
    expect(sinceRead(earlier()) !== null).toBe(isChanged)
  },
)

test('whoever goes on after a stop and then writes is told of the correction, too', async () => {
  const run = asked({ edits: [DAYS] })
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  void run.engine.continueCheck()
  await run.pass(0)
  run.engine.interject('And from a dog?')
  checks.open()
  await run.pass(0)
  expect(sinceRead(run.view().versions[0] as VersionState)?.now).toEqual([
    'It takes 4 weeks to fall off by itself',
  ])
})

test('a message lets the author finish, and its words enter the earlier reply', async () => {
  const run = asked({ edits: [DAYS] })
  const author = run.script.hold({ phase: 'source_confirm', questionVersion: 1 })
  await run.start()
  run.engine.interject('And from a dog?')
  await run.pass(0)
  const earlier = () => replyOf(run.view().versions[0] as VersionState)
  expect(earlier()).toEqual([BESIDE, 'open'])
  // 91 s is past the limit after which a missing word counts as unsure in a version that still
  // waits. Nobody waits for an overtaken one, so the late word is still taken in and replaces the
  // open mark.
  await run.pass(91_000)
  author.open()
  await run.pass(0)
  expect(earlier()).toEqual([TURNED, 'corrected'])
})

/** The first version gives way to a message while its checks run, in which B would change A's reply. */
async function overtaken(byB: Check, setup: RunSetup = {}) {
  const run = asked(byB, setup)
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  await run.start()
  run.engine.interject('And from a dog?')
  await run.pass(0)
  // A function, because the view has to be read anew after each step: the earlier version goes on
  // changing while its checks and last words arrive.
  const earlier = () => replyOf(run.view().versions[0] as VersionState)
  return { run, checks, earlier }
}

test('the author of an overtaken draft is asked though the next message waits already', async () => {
  const { run, checks, earlier } = await overtaken({ edits: [DAYS] })
  run.script.hold({ phase: 'respond' })
  run.engine.interject('And from a cat?')
  run.engine.interject('And from a horse?')
  await run.pass(0)
  checks.open()
  await run.pass(0)
  expect(earlier()).toEqual([TURNED, 'corrected'])
})

test('an overtaken draft has its reply before its author has thought again, so that no restart costs it', async () => {
  const { run, checks, earlier } = await overtaken({ edits: [DAYS] })
  run.script.hold({ phase: 'source_confirm' })
  checks.open()
  await run.pass(0)
  run.restart()
  // The reply with the open change is laid out as soon as the checks are in, before the author's
  // word. Were it put off until then, this restart would leave the earlier version without an
  // answer.
  expect(earlier()).toEqual([BESIDE, 'open'])
  expect(sinceRead(run.view().versions[0] as VersionState)).toBeNull()
})

test.each<['cross_check' | 'source_confirm', 'stop' | 'restart', 'goes on' | 'writes again']>([
  ['cross_check', 'stop', 'goes on'],
  ['cross_check', 'stop', 'writes again'],
  ['source_confirm', 'stop', 'goes on'],
  ['source_confirm', 'restart', 'goes on'],
  ['source_confirm', 'restart', 'writes again'],
])(
  'an overtaken draft whose %s was cut by a %s has its correction once the user %s',
  async (phase, cut, next) => {
    const run = asked({ edits: [DAYS] })
    // The second hold keeps the next answer from landing before the cut, so the stop or restart
    // meets both versions unfinished. Both are opened before the user goes on, or the repeated
    // calls would have nothing to wait for but a closed gate.
    const gates = [run.script.hold({ phase, questionVersion: 1 }), run.script.hold({ phase: 'respond' })]
    await run.start()
    run.engine.interject('And from a dog?')
    await run.pass(0)
    if (cut === 'stop') run.engine.stop()
    else run.restart()
    await run.pass(0)
    for (const gate of gates) gate.open()
    if (next === 'writes again') run.engine.interject('From a cat, I mean.')
    await (next === 'goes on' ? run.engine.continueCheck() : run.engine.run())
    await run.pass(0)
    expect(replyOf(run.view().versions[0] as VersionState)).toEqual([TURNED, 'corrected'])
  },
)

test('the last event of an overtaken draft finds its reply there, since whatever comes later is not saved', async () => {
  const saved: unknown[] = []
  const onEvent = () => void saved.push(run.engine.state.history[0]?.answer?.tier)
  // No edits are given, so nobody is asked for a last word and the landing of a check is the last
  // thing to happen in that version. `recordCheck` tells of it after laying out the answer; told
  // earlier, the event would find no tier there.
  const { run, checks } = await overtaken({}, { options: { onEvent } })
  expect(run.version.committed).toBe(true)
  checks.open()
  await run.pass(0)
  expect(saved.at(-1)).toBe('quick')
})

test('the author of an overtaken draft is shown a quote that takes its time to be found', async () => {
  const quote = { sourceId: 'S2', text: prices.quote }
  const { run, checks } = await overtaken(
    { edits: [{ ...DAYS, quote }] },
    { staging: { pages: true }, options: { sleep: defaultSleep } },
  )
  const { locateQuote } = run.sources
  // The delay runs on the real clock, hence `defaultSleep` above and `eventually` below: `pass(0)`
  // would not wait for it. The call must hold back until the quote is looked up, or it would go
  // out without `found: true`. `apply` keeps the replaced method bound to its sources.
  run.sources.locateQuote = async (...asked) => {
    await setTimeout(20)
    return locateQuote.apply(run.sources, asked)
  }
  checks.open()
  const call = () => lastWords(run).find(({ questionVersion }) => questionVersion === 1)
  await eventually(() => expect(call()?.changes?.[0]?.quote).toEqual({ ...quote, found: true }))
})
