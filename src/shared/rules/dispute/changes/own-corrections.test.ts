/*
 * Plays disputes about mistakes that an AI finds in its own reply, or that both replies share, and
 * checks which words are read, how the claims are settled and what somebody who acted on a draft
 * is told. A seat corrects itself through `ownEdits`; with `ownPassage` it only points to the
 * place where its own reply makes the mistake that it corrects in the other one. The runs end
 * either with the judge heard or with somebody out of reach, where the quote of a page or the
 * agreement of both has to carry a change. What is expected is read off `run.version` once the run
 * has been played.
 */
import { expect, it } from 'vitest'
import {
  correctedQuestion,
  type Part,
  playUnheard,
  readOf,
} from '../../../../../test/support/questions/corrected-question'
import { withoutDoubts } from '../../../markdown/doubt-lines'
import type { EditKind } from '../../../question/checks'
import { faultsOfDraft } from '../notes/draft-faults'
import { pointsBelow, pointsHeld } from '../notes/points'
import { settledTargets } from '../notes/settled'
import { leadingReplies } from '../reply/leading-reply'
import { reversalsOf } from './reversals'

/**
 * WRONG and RIGHT differ in the year alone, so putting 2026 for 2027 in the one gives exactly the
 * other, and a row can name its outcome by either constant.
 */
const WRONG = 'The pass runs out on 19 January 2027.'
const RIGHT = 'The pass runs out on 19 January 2026.'
/**
 * An id such as 'A.c1.v1' stands for the first claim of seat A. The passage is as short as it can
 * be, so it also lies inside the longer passages that other rows change.
 */
const YEAR = { passage: '2027', text: '2026', claimIds: ['A.c1.v1'] }
const QUOTE = { sourceId: 'https://passes.example/end', text: 'Passes of this kind end on 19 January 2026.' }
/**
 * A page for the old year, needed by one row alone. It is not in PAGES, so the test that quotes it
 * has to add it.
 */
const QUOTE_OF_2027 = {
  sourceId: 'https://old.example/end',
  text: 'Passes of this kind end on 19 January 2027.',
}
/**
 * The page has more text than the quote, which must be found in it word for word. "It ends in
 * 2026." says much the same, but is not there and carries nothing.
 */
const PAGES = { [QUOTE.sourceId]: `About passes. ${QUOTE.text} Bring it along.` }

/** Seat A puts its own reply right while it checks; that one is read. */
it.each<[what: string, a: Partial<Part>, b: Partial<Part>, read: string, claim: string | undefined]>([
  [
    'the other one agrees, though it had found the old words right',
    { ownEdits: [YEAR] },
    {},
    RIGHT,
    'amended',
  ],
  [
    'it agrees, and to the same in its own reply, in other words',
    {
      ownEdits: [{ ...YEAR, reason: 'So the page says.' }],
      edits: [{ passage: 'on 19 January 2027', text: 'this January', claimIds: ['B.c1.v1'] }],
    },
    {},
    RIGHT,
    'amended',
  ],
  ['it refuses', { ownEdits: [{ ...YEAR, word: 'passage' }] }, {}, WRONG, undefined],
  ['it cannot tell', { ownEdits: [{ ...YEAR, word: 'unsure' }] }, {}, WRONG, undefined],
  [
    'it refuses, though the new words only go on',
    { ownEdits: [{ passage: '2027.', text: '2027. Travel on it until March.', word: 'passage' }] },
    {},
    WRONG,
    undefined,
  ],
  ['no claim is named', { ownEdits: [{ passage: '2027', text: '2026' }] }, {}, RIGHT, 'amended'],
  [
    'a claim too many is named, which is right',
    { claims: [WRONG, 'It is blue.'], ownEdits: [{ ...YEAR, claimIds: ['A.c1.v1', 'A.c2.v1'] }] },
    {},
    RIGHT,
    'amended',
  ],
  [
    'the other one has corrected the same words alike',
    { ownEdits: [YEAR] },
    { calls: { 'A.c1.v1': 'incorrect' }, edits: [YEAR] },
    RIGHT,
    'corrected',
  ],
  [
    'the other one gives up its own words for the same place',
    { ownEdits: [YEAR] },
    { calls: { 'A.c1.v1': 'incorrect' }, edits: [{ ...YEAR, text: '2028', word: 'passage' }] },
    RIGHT,
    'amended',
  ],
  [
    'its author gives it up for the words of the other one',
    { ownEdits: [{ ...YEAR, text: '2028', word: 'passage' }] },
    { calls: { 'A.c1.v1': 'incorrect' }, edits: [YEAR] },
    RIGHT,
    'corrected',
  ],
  [
    'the other one would have come round to the old words, and gives that up',
    { ownEdits: [YEAR] },
    { says: RIGHT, ownEdits: [{ passage: '2026', text: '2027', claimIds: ['B.c1.v1'] }] },
    RIGHT,
    'amended',
  ],
])('an AI puts its own reply right: %s', async (_, a, b, read, claim) => {
  // Both seats start from the same wrong sentence, so that seat B has to give up its own words to
  // agree. The row is spread last and can replace `says`, as the last one does, where seat B
  // starts from RIGHT.
  const run = correctedQuestion({ says: WRONG, ...a }, { says: WRONG, ...b })
  await run.engine.run()
  // The second part is left open on purpose: `expect.anything()` takes whatever stands there
  // except null and undefined.
  expect(readOf(run)).toEqual([[read], expect.anything()])
  // The claim tells whose change has won: 'amended' where it is the author's own, 'corrected'
  // where seat B has changed the same words and stands by that, and undefined where the old words
  // stay. Where both made the same change, it counts as 'corrected'.
  expect(settledTargets(run.version).get('A.c1.v1')).toBe(claim)
})

/**
 * The same correction as YEAR, now with a page behind it. The pair shows what the quote alone
 * brings about, since nobody gives a word on either.
 */
const PROVEN = { ...YEAR, quote: QUOTE }
/**
 * It quotes no page itself. It gets in beside PROVEN because the two share their reason, so giving
 * one of them a reason of its own would change what that row tests.
 */
const LATER = { passage: 'in January', text: 'in December', claimIds: ['A.c2.v1'] }

/** Of seat A, whose reply is read, by itself or by seat B. */
it.each<
  [what: string, edits: NonNullable<Part['edits']>, byA: Partial<Part>, byB: Partial<Part>, read: string]
>([
  ['enters with the words of a page', [PROVEN], {}, {}, RIGHT],
  ['stays out without', [YEAR], {}, {}, WRONG],
  [
    'stays out with words that the page does not have',
    [{ ...YEAR, quote: { ...QUOTE, text: 'It ends in 2026.' } }],
    {},
    {},
    WRONG,
  ],
  [
    'enters with what has the same reason',
    [PROVEN, LATER],
    { says: `${WRONG} Renew it in January.`, claims: [WRONG, 'Renew it in January.'] },
    {},
    `${RIGHT} Renew it in December.`,
  ],
])('where nobody can be asked, a change %s', async (_, edits, byA, byB, read) => {
  // Every row is played twice, as seat A's correction of itself and as seat B's correction of seat
  // A. The same text has to come out, whoever found the mistake.
  for (const isOwn of [true, false]) {
    // Only as seat B's change does it come with a call against the claim, for an author has not
    // called its own claim wrong here.
    const run = correctedQuestion(
      { says: WRONG, ...byA, ...(isOwn && { ownEdits: edits }) },
      { says: 'Ask at the desk.', ...byB, ...(!isOwn && { calls: { 'A.c1.v1': 'incorrect' }, edits }) },
      { pages: PAGES },
    )
    // Nobody gives a word on the changes, so a page is all that can speak for them in these rows.
    await playUnheard(run)
    // A missing reply becomes an empty string, so that the comparison fails instead of `replace`.
    // Taking out the other view does nothing where there is none, so this does not check whether
    // it is shown.
    const [reply = ''] = readOf(run)[0]
    // The other view stands beside what stays.
    expect(reply.replace(' (GPT: 2026)', '')).toBe(read)
  }
})

/**
 * Changes other words of the same claim and has no page, so that a word on this change says
 * nothing about the year.
 */
const ENDS = { passage: 'runs out', text: 'ends', claimIds: ['A.c1.v1'] }

// In the first row nobody answers, and the page decides between 2026 and seat A's own "of this
// year". In the second, seat A was reached but spoke of change 1 alone. PROVEN is change 2, and
// its page does not carry it past an AI that has answered and left it out, so WRONG stays.
it.each([
  ['both correct the same words, each in its own', [PROVEN], { text: 'of this year' }, RIGHT, undefined],
  ['the one that was asked has spoken of another change alone', [ENDS, PROVEN], {}, WRONG, 1],
])('where a page speaks for a change, and %s', async (_, edits, own, read, said) => {
  // The check for `text` tells the rows apart: with an empty object seat A does not correct itself
  // at all, instead of proposing YEAR unchanged.
  const run = correctedQuestion(
    { says: WRONG, ...('text' in own && { ownEdits: [{ ...YEAR, ...own }] }) },
    { says: 'Ask at the desk.', calls: { 'A.c1.v1': 'incorrect' }, edits: [...edits] },
    { pages: PAGES },
  )
  // With a number the script answers for that one change and refuses it. Without one the phase is
  // held back, so no word on any change comes from it.
  if (said) {
    run.script.rewrite({ phase: 'source_confirm' }, () => ({ words: [{ number: said, right: 'passage' }] }))
  } else run.script.hold({ phase: 'source_confirm' })
  // `start` and `pass` stand in for `engine.run()`, so that the run can get past a phase that is
  // held back.
  await run.start()
  await run.pass(90_000)
  expect(readOf(run)[0][0]?.replace(' (GPT: 2026)', '')).toBe(read)
})

/**
 * Says 2026 in a sentence of its own, so seat B has a claim, 'B.c1.v1', on which its change of the
 * other reply can rest.
 */
const LASTS = { says: 'The pass is good until 2026.', claims: ['The pass is good until 2026.'] }

// Seat A has called wrong what the change rests on, or the whole reply of seat B, but that was
// before the page was found and does not outweigh it: the change is 'corrected'. Where seat A has
// a page for 2027, one page stands against the other and the change stays 'open'.
it.each<[what: string, byA: Partial<Part>, kind: EditKind]>([
  // It said so before anybody had found the page.
  ['calls wrong what the change rests on', { calls: { 'B.c1.v1': 'incorrect' } }, 'corrected'],
  ['calls the whole reply of the other AI wrong', { calls: { 'B.conclusion.v1': 'incorrect' } }, 'corrected'],
  [
    'has a page against it',
    {
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: '2026', text: '2027', claimIds: ['B.c1.v1'], quote: QUOTE_OF_2027 }],
    },
    'open',
  ],
])('where a page speaks for a change, and the AI that could not be asked %s', async (_, byA, kind) => {
  // `ownClaimIds` ties the change to the claim of its own proposer. Without it, a call against
  // 'B.c1.v1' would have nothing to do with this change.
  const edits = [{ ...PROVEN, ownClaimIds: ['B.c1.v1'] }]
  // Both pages are served in all rows, but the one for 2027 counts only where seat A quotes it.
  const run = correctedQuestion(
    { says: WRONG, ...byA },
    { ...LASTS, calls: { 'A.c1.v1': 'incorrect' }, edits },
    { pages: { ...PAGES, [QUOTE_OF_2027.sourceId]: QUOTE_OF_2027.text } },
  )
  await playUnheard(run)
  // The whole list is compared, so the leading reply must have this one change and no second.
  expect(leadingReplies(run.version)[0]?.edits.map((edit) => edit.kind)).toEqual([kind])
  // It was never asked to think again.
  expect(reversalsOf(run.version)).toEqual([])
})

it('a page decides where its finder has been asked about the old words, and refused them', async () => {
  // Seat A wants 2027 in seat B's reply too, and seat B refuses that with `word: 'passage'`. So
  // the finder of the page has been asked and still holds to 2026, while seat A gives no word on
  // PROVEN.
  const run = correctedQuestion(
    { says: WRONG, edits: [{ passage: '2026', text: '2027', claimIds: ['B.c1.v1'], word: 'passage' }] },
    { ...LASTS, calls: { 'A.c1.v1': 'incorrect' }, edits: [PROVEN] },
    { pages: PAGES },
  )
  // Only seat A is out of reach. Seat B must still be heard, or its refusal would be missing.
  await playUnheard(run, 'A')
  expect(readOf(run)).toEqual([[RIGHT], []])
})

it('a correction goes with the one that it follows from', async () => {
  const says = 'Take 2 tablets. The pack of 20 lasts 10 days.'
  // `follows: 1` counts from 1 and means the change to 1 tablet. That one is refused, so the
  // second has to fall with it, though nobody has refused the second itself: 20 tablets last 10
  // days at 2 a day, and 20 days only at 1 a day. If it stayed, the reply would contradict itself.
  const ownEdits = [
    { passage: '2 tablets', text: '1 tablet', claimIds: ['A.c1.v1'], word: 'passage' as const },
    { passage: '10 days', text: '20 days', claimIds: ['A.c2.v1'], follows: 1 },
  ]
  const claims = ['Take 2 tablets.', 'The pack of 20 lasts 10 days.']
  const run = correctedQuestion({ says, claims, ownEdits }, { says, claims })
  await run.engine.run()
  expect(readOf(run)[0]).toEqual([says])
})

// `word: 'passage'` refuses the change, which by itself would keep the 2 tablets, but `risky:
// 'passage'` says that these could do harm. So 1 tablet is read in both rows, in the second also
// against the 3 tablets to which seat A would change its own reply.
it.each([
  [
    'its author',
    { ownEdits: [{ passage: '2 tablets', text: '1 tablet', word: 'passage', risky: 'passage' }] },
    {},
  ],
  [
    'the other one, though its author comes to a third',
    { ownEdits: [{ passage: '2 tablets', text: '3 tablets', word: 'passage' }] },
    { edits: [{ passage: '2 tablets', text: '1 tablet', word: 'passage', risky: 'passage' }] },
  ],
] satisfies [string, Partial<Part>, Partial<Part>][])(
  'where the two stay apart, the careful version is read: that of %s',
  async (_, a, b) => {
    const run = correctedQuestion({ says: 'Take 2 tablets now.', ...a }, { says: 'Ask first.', ...b })
    await run.engine.run()
    expect(readOf(run)[0]).toEqual(['Take 1 tablet now.'])
  },
)

it('under the careful version whoever corrects itself says why', async () => {
  const edit = { passage: '2 tablets', text: '1 tablet', word: 'passage', risky: 'passage' } as const
  const run = correctedQuestion(
    { says: 'Take 2 tablets now.', ownEdits: [{ ...edit, reason: 'They are strong.' }] },
    { says: 'Ask.' },
  )
  await run.engine.run()
  const [reply] = leadingReplies(run.version)
  const { lead = '' } = reply?.summary ?? {}
  // Cutting off the reply without its doubt lines leaves just these lines, so a reason within the
  // reply itself would not pass. This relies on the lines standing behind the reply.
  expect(lead.slice(withoutDoubts(lead).length)).toContain('Claude: They are strong.')
})

const A1 = ['A.c1.v1']
const B1 = ['B.c1.v1']
/**
 * Has no `ownPassage`, so by itself it says nothing about the proposer's own reply. The rows add
 * it where that reply makes the same mistake.
 */
const DEARER = { passage: '50 €', text: '100 €', claimIds: B1, news: 'Keep 50 € more ready.' }
/**
 * Seat A calls the other claim wrong and says 50 € itself, so whatever it finds there is true of
 * its own reply too.
 */
const BOTH_WRONG = { says: 'Cancelling is 50 €.', calls: { 'B.c1.v1': 'incorrect' } } as const

/** Seat A corrects the other reply; its own is in view. */
it.each<[what: string, a: Part, b: Part, read: readonly [slot: string, says: string]]>([
  [
    'forgets its own, which says the same words',
    { ...BOTH_WRONG, edits: [{ ...DEARER, ownPassage: '50 €' }] },
    { says: 'It costs 50 € to cancel.' },
    ['B', 'It costs 100 € to cancel.'],
  ],
  [
    'forgets its own, which says it beside something else',
    {
      ...BOTH_WRONG,
      says: 'Give 2.5 ml to 5 ml.',
      edits: [{ ...DEARER, passage: '5 ml', text: '4 ml', ownPassage: '2.5 ml to 5 ml' }],
    },
    { says: 'Give at most 5 ml.' },
    ['B', 'Give at most 4 ml.'],
  ],
  [
    'forgets its own, which says it in other words',
    { ...BOTH_WRONG, says: 'Cancelling is fifty euros.', edits: [{ ...DEARER, ownPassage: 'fifty euros' }] },
    { says: 'It costs 50 € to cancel.' },
    ['B', 'It costs 100 € to cancel.'],
  ],
  [
    'puts its own right too',
    {
      ...BOTH_WRONG,
      edits: [{ ...DEARER, ownPassage: '50 €' }],
      ownEdits: [{ ...DEARER, passage: 'is 50 €', text: 'is 100 €', claimIds: A1 }],
    },
    { says: 'It costs 50 € to cancel.' },
    ['A', 'Cancelling is 100 €.'],
  ],
  [
    'names words of its own that are right',
    {
      ...BOTH_WRONG,
      says: 'Cancelling is 100 €.',
      edits: [{ ...DEARER, ownPassage: '100 €', word: 'passage' }],
    },
    { says: 'It costs 50 € to cancel.' },
    ['A', 'Cancelling is 100 €.'],
  ],
  [
    'has something else put right in the sentence that says it',
    {
      ...BOTH_WRONG,
      says: 'A visit costs 50 € at 9 am.',
      edits: [{ ...DEARER, ownPassage: 'costs 50 €' }],
    },
    {
      says: 'It costs 50 € to visit.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: 'A visit costs 50 € at 9 am', text: 'A visit costs 50 € at 10 am', claimIds: A1 }],
    },
    ['B', 'It costs 100 € to visit.'],
  ],
  [
    'forgets its own, which says what is right beside the mistake',
    {
      ...BOTH_WRONG,
      says: 'Give 2.5 ml to 5 ml.',
      edits: [{ ...DEARER, passage: '5 ml', text: '2.5 ml', ownPassage: '2.5 ml to 5 ml' }],
    },
    { says: 'Give 5 ml.' },
    ['B', 'Give 2.5 ml.'],
  ],
  [
    'forgets its own, where the other one has it in bold',
    {
      ...BOTH_WRONG,
      edits: [{ ...DEARER, passage: '**50 €**', text: '**100 €**', ownPassage: '50 €' }],
    },
    { says: 'It costs **50 €** to cancel.' },
    ['B', 'It costs **100 €** to cancel.'],
  ],
  [
    'forgets its own, of which the other one says only that it could do harm',
    {
      ...BOTH_WRONG,
      edits: [{ ...DEARER, ownPassage: '50 €', word: 'passage', risky: 'passage' }],
    },
    { says: 'It costs 50 € to cancel.' },
    ['B', 'It costs 100 € to cancel.'],
  ],
  [
    'forgets its own, which both would have the user read',
    {
      ...BOTH_WRONG,
      says: 'Cancel by letter, and keep a copy. It costs 50 €.',
      edits: [{ ...DEARER, ownPassage: '50 €' }],
    },
    {
      says: 'Look it up. It costs 50 €.',
      better: 'other',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: 'a copy', text: 'two copies', claimIds: A1 }],
    },
    ['A', 'Cancel by letter, and keep two copies. It costs 50 €.'],
  ],
  [
    'has it put right by the other one, in bold',
    {
      ...BOTH_WRONG,
      says: 'A visit costs **50 €** at 9 am.',
      edits: [{ ...DEARER, ownPassage: 'costs 50 €' }],
    },
    {
      says: 'It costs 50 € to visit.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '**50 €** at 9 am', text: '**100 €** at 9 am', claimIds: A1 }],
    },
    ['A', 'A visit costs **100 €** at 9 am.'],
  ],
  [
    'says the same in words that stand there for something else too',
    {
      ...BOTH_WRONG,
      says: 'The deposit is 50 €. Cancelling is 50 €.',
      edits: [{ ...DEARER, ownPassage: '50 €', fitsEverywhere: false }],
    },
    { says: 'It costs 50 € to cancel.' },
    ['B', 'It costs 100 € to cancel.'],
  ],
  [
    'has to leave out a "not"',
    {
      ...BOTH_WRONG,
      says: 'It is not open on Saturday.',
      edits: [{ passage: 'not open', text: 'open', claimIds: B1, ownPassage: 'not open' }],
    },
    { says: 'On Saturday it is not open.' },
    ['B', 'On Saturday it is open.'],
  ],
  [
    'calls the other reply wrong as a whole for it',
    {
      says: "Yes, it's open on Saturday.",
      calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, go on Saturday',
          text: "No, it's shut on Saturday",
          claimIds: B1,
          ownPassage: "Yes, it's open on Saturday",
        },
      ],
    },
    { says: 'Yes, go on Saturday.' },
    ['B', "No, it's shut on Saturday."],
  ],
  [
    'is right as a whole, which the other one is not',
    {
      says: "No, don't cancel now. It costs fifty euros.",
      claims: ["Don't cancel now.", 'It costs fifty euros.'],
      calls: { 'B.c1.v1': 'incorrect', 'B.c2.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' },
      reason: 'You would lose the seat.',
      edits: [
        { passage: 'Yes, cancel now', text: "No, don't cancel now", claimIds: B1, word: 'passage' },
        { passage: '50 €', text: '100 €', claimIds: ['B.c2.v1'], ownPassage: 'fifty euros' },
      ],
    },
    { says: 'Yes, cancel now. It costs 50 €.', claims: ['Cancel now.', 'It costs 50 €.'] },
    ['A', "No, don't cancel now. It costs fifty euros."],
  ],
])('whoever finds a mistake that both make, and %s', async (_, a, b, read) => {
  // In the first row `ownPassage` shows that seat A's reply has the 50 € as well, and nobody
  // corrects it there, so seat B's reply is read, put right to 100 €. Where `ownPassage` already
  // says what the correction says, as with 100 €, there is no mistake and seat A stays in front. A
  // range that holds both, "2.5 ml to 5 ml" where 2.5 ml is right, still counts as one.
  const run = correctedQuestion(a, b)
  await run.engine.run()
  const [reply] = leadingReplies(run.version)
  // Slot and text are compared together, since the right words in the wrong reply would be a
  // failure too. Doubt lines are cut off, so these rows say nothing about what is told below the
  // reply.
  expect([reply?.slot, withoutDoubts(reply?.summary.lead ?? '')]).toEqual(read)
})

// A mistake in a draft counts as found even where nobody corrected it there: in the first row seat
// A only points to its own 50 €. In the second, `better` puts seat B's reply in front, so seat A's
// correction of itself is not judged, and its news has to be told all the same.
it.each([
  ['its author, who forgets it', { ...BOTH_WRONG, edits: [{ ...DEARER, ownPassage: '50 €' }] }, {}, 'wrong'],
  [
    'its author, though another reply is read and nobody is asked about this one',
    { says: 'Cancelling is 50 €.', better: 'other', ownEdits: [{ ...DEARER, claimIds: A1 }] },
    { better: 'own', calls: { 'A.c1.v1': 'incorrect' } },
    'wrong',
  ],
] satisfies [string, Part, Partial<Part>, string][])(
  'whoever acted on a draft is told what has been found wrong by %s',
  async (_, a, b, standing) => {
    const run = correctedQuestion(a, { says: 'It costs 50 € to cancel.', ...b })
    await run.engine.run()
    // Matching an array also checks its length, so exactly one fault is told, though its other
    // fields are left open.
    expect(faultsOfDraft(run.version, 'A', false)).toMatchObject([{ news: DEARER.news, standing }])
  },
)

const DOSE = { passage: '5 ml', text: '1 ml', claimIds: A1 }

// Two changes of the same place must enter once. The wider one, to "4 May at 6 pm", already
// contains "4 May". A passage that stands there twice is replaced in both places, unless
// `fitsEverywhere` is false: then the other AI's "Mix 5 ml" settles which one is meant, and the 5
// ml of water stay.
it.each([
  [
    'they change the same words in part',
    'Come on 3 May at 5 pm.',
    { passage: 'on 3 May at 5 pm', text: 'on 4 May at 6 pm', claimIds: A1 },
    { passage: '3 May', text: '4 May', claimIds: A1 },
    'Come on 4 May at 6 pm.',
  ],
  [
    'the words stand there twice',
    'Give him 5 ml now. After 6 hours give 5 ml again.',
    DOSE,
    DOSE,
    'Give him 1 ml now. After 6 hours give 1 ml again.',
  ],
  [
    'only one of them says which of two such words it means',
    'Mix 5 ml of syrup with 5 ml of water.',
    { ...DOSE, passage: 'Mix 5 ml', text: 'Mix 1 ml' },
    { ...DOSE, fitsEverywhere: false },
    'Mix 1 ml of syrup with 5 ml of water.',
  ],
])('what both agree on is read, though %s', async (_, says, own, edit, read) => {
  const run = correctedQuestion(
    { says, ownEdits: [own] },
    { says: 'Ask first.', calls: { 'A.c1.v1': 'incorrect' }, edits: [edit] },
  )
  await run.engine.run()
  expect(readOf(run)[0]).toEqual([read])
})

const A2 = ['A.c2.v1']
const B2 = ['B.c2.v1']

// The expected list has a single reply, so the other one must be gone, not just come second. In
// the third row the right advice outweighs a figure: "No, stay" is read though its author knows
// that its 30 days are wrong. In the last, "10 ml" stands there for the dose and for the water,
// and no change says which, so the text cannot be mended and the reply with 5 ml is read.
it.each<[what: string, a: Part, b: Part, read: readonly string[]]>([
  [
    'what only one of them found, though both put something else right alike',
    {
      says: 'Yes, you can go. Give 10 ml now.',
      claims: ['Yes, you can go.', 'Give 10 ml now.'],
      ownEdits: [{ passage: 'Yes, you can go', text: "No, you can't go", claimIds: A1 }],
    },
    {
      says: "No, you can't go. Ask for the dose.",
      claims: ["No, you can't go.", 'Ask for the dose.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      edits: [
        { passage: 'Yes, you can go', text: "No, you can't go", claimIds: A1, ownClaimIds: B1 },
        { passage: 'Give 10 ml now', text: 'Give 5 ml now', claimIds: A2 },
      ],
    },
    ["No, you can't go. Give 5 ml now."],
  ],
  [
    'one reply, where both say yes at first and one of them knows better',
    {
      says: "Yes, it's open. It costs 80 €.",
      claims: ["Yes, it's open.", 'It costs 80 €.'],
      calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, you can go',
          text: "No, you can't go",
          claimIds: B1,
          ownPassage: "Yes, it's open",
          word: 'passage',
        },
      ],
    },
    {
      says: 'Yes, you can go. You pay 100 €.',
      claims: ['Yes, you can go.', 'You pay 100 €.'],
      calls: { 'A.c2.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      edits: [{ passage: '80 €', text: '100 €', claimIds: A2, ownClaimIds: B2 }],
    },
    ['Yes, you can go. You pay 100 €.'],
  ],
  [
    'the right advice, though its author has put a figure right in the other reply alone',
    { says: 'Yes, go. Return it within 30 days.', claims: ['Yes, go.', 'Return it within 30 days.'] },
    {
      says: 'No, stay. You have 30 days.',
      claims: ['No, stay.', 'You have 30 days.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      reason: 'You would be fined.',
      edits: [
        { passage: 'Yes, go', text: 'No, stay', claimIds: A1, ownClaimIds: B1, word: 'passage' },
        {
          passage: 'Return it within 30 days',
          text: 'Return it within 14 days',
          claimIds: A2,
          ownPassage: '30 days',
        },
      ],
    },
    ['No, stay. You have 30 days.'],
  ],
  [
    'the reply that says it right, where the wrong words cannot be changed in the other one',
    {
      says: 'Give 10 ml now. Mix it with 10 ml of water.',
      ownEdits: [{ passage: '10 ml', text: '5 ml', claimIds: A1, fitsEverywhere: false }],
    },
    {
      says: 'The dose is 5 ml.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '10 ml', text: '5 ml', claimIds: A1, ownClaimIds: B1, fitsEverywhere: false }],
    },
    ['The dose is 5 ml.'],
  ],
])('is read: %s', async (_, a, b, read) => {
  const run = correctedQuestion(a, b)
  await run.engine.run()
  expect(readOf(run)[0]).toEqual(read)
})

it('where each AI forgets a mistake that both know, a line tells of the one that is read', async () => {
  // Each seat corrects in the other reply what it leaves wrong in its own: seat A the price, seat
  // B the hour. So neither reply can give way to one without a mistake.
  const run = correctedQuestion(
    { ...BOTH_WRONG, says: 'It costs 50 €. Come at 9 am.', edits: [{ ...DEARER, ownPassage: '50 €' }] },
    {
      says: 'You pay 50 €, and it opens at 9 am.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '9 am', text: '11 am', claimIds: A1, ownPassage: '9 am' }],
    },
  )
  await run.engine.run()
  const { lead = '' } = leadingReplies(run.version)[0]?.summary ?? {}
  expect(withoutDoubts(lead)).toBe('It costs 50 €. Come at 11 am.')
  // Only the hour was put right in seat A's text, by seat B. Its 50 € stays, as seat A proposed
  // 100 € for the other reply alone, so the right price has to come on a line in seat A's name.
  expect(lead).toContain('Claude: 100 €. I know it so.')
})

it('no line tells of a mistake where only the words that are held to be right could do harm', async () => {
  // The judge refuses the 4 pills and says that they could do harm. A line quoting them would talk
  // the user into the larger dose, although the reply keeps the careful one.
  const edit = { passage: '2 pills', text: '4 pills', claimIds: B1, ownPassage: '2 pills' }
  const run = correctedQuestion(
    { says: 'Take at most 2 pills.', edits: [{ ...edit, word: 'passage', risky: 'text' }] },
    { says: 'You may take 2 pills.' },
  )
  await run.engine.run()
  // The raw lead is compared, with no doubt lines cut off, so a line of any kind would fail here.
  expect(leadingReplies(run.version)[0]?.summary.lead).toBe('Take at most 2 pills.')
})

const HELPS = { passage: 'Two payments help then', claimIds: A1 }
/**
 * Begins with the passage word for word and goes on from there, which makes it an addition: it
 * says something only as long as the words before it stand.
 */
const UNLESS = { ...HELPS, text: 'Two payments help then, unless you have made five in a row' }

// An addition depends on what becomes of the words before it. If they are replaced or denied,
// "unless" would hang on a sentence that is no longer there, so it goes. If only a figure changes,
// it stays: 50 € becomes 100 €, and "for each of you" still follows. Where both add something,
// seat B's sentence comes first and the author's own behind it.
it.each<[what: string, says: string, own: object, change: object, read: string]>([
  [
    'goes with the words behind which it stands',
    'Two payments help then.',
    UNLESS,
    { ...HELPS, text: 'You have to enter your PIN then' },
    'You have to enter your PIN then.',
  ],
  [
    'goes where these words are denied',
    'Zwei Zahlungen helfen dann.',
    {
      passage: 'Zwei Zahlungen helfen dann',
      text: 'Zwei Zahlungen helfen dann, außer nach fünf solchen',
      claimIds: A1,
    },
    {
      passage: 'Zwei Zahlungen helfen dann',
      text: 'Zwei Zahlungen helfen dann nicht',
      claimIds: A1,
    },
    'Zwei Zahlungen helfen dann nicht.',
  ],
  [
    'stays where only a figure of these words changes',
    'Cancelling is 50 €.',
    { passage: 'Cancelling is 50 €', text: 'Cancelling is 50 € for each of you', claimIds: A1 },
    { passage: '50 €', text: '100 €', claimIds: A1 },
    'Cancelling is 100 € for each of you.',
  ],
  [
    'stays as a sentence of its own where one word before it changes',
    'Give it on Monday with food.',
    {
      passage: 'Give it on Monday with food.',
      text: 'Give it on Monday with food. Never give it with milk.',
      claimIds: A1,
    },
    { passage: 'Monday', text: 'Tuesday', claimIds: A1 },
    'Give it on Tuesday with food. Never give it with milk.',
  ],
  [
    'stays beside what the other one adds',
    'Keep it cool.',
    { passage: 'Keep it cool.', text: 'Keep it cool. Shake it before use.', claimIds: A1 },
    { passage: 'Keep it cool.', text: 'Keep it cool. Throw it away in June.', claimIds: A1 },
    'Keep it cool. Throw it away in June. Shake it before use.',
  ],
])('what an AI adds to its own reply %s', async (_, says, own, change, read) => {
  // The table types its changes as plain objects, and `as never` lets them through. The compiler
  // does not check their fields, so a misspelt one shows only in the outcome.
  const run = correctedQuestion(
    { says, ownEdits: [own as never] },
    { says: 'Ask first.', calls: { 'A.c1.v1': 'incorrect' }, edits: [change as never] },
  )
  await run.engine.run()
  expect(readOf(run)[0]).toEqual([read])
})

it('a warning that has lost the words behind which it stood is told below the reply', async () => {
  const passage = 'Open the filter at the bottom'
  // The new text is built from the passage, so it only goes on from it. Seat B replaces that
  // passage altogether, which leaves "unless it is hot" nothing to stand behind.
  const own = { passage, text: `${passage}, unless it is hot`, reason: 'It scalds.', news: 'Let it cool.' }
  const edits = [{ passage, text: 'Pull out the thin hose', claimIds: A1 }]
  const run = correctedQuestion(
    { says: `${passage}.`, ownEdits: [own] },
    { says: 'Ask.', calls: { 'A.c1.v1': 'incorrect' }, edits },
  )
  await run.engine.run()
  expect(readOf(run)[0]).toEqual(['Pull out the thin hose.'])
  // The warning may leave the sentence but must not be lost: its reason is told below the reply,
  // and its news still reaches whoever acted on the draft.
  expect(pointsBelow(pointsHeld(run.version))).toMatchObject([{ edit: { reason: 'It scalds.' } }])
  expect(faultsOfDraft(run.version, 'A', false)).toMatchObject([{ news: 'Let it cool.' }])
})

it('of a mistake that stays in the reply, the line quotes the right words alone', async () => {
  // Seat B prefers the other reply, so seat A's is read although it has the mistake itself and its
  // correction was refused. That is why a line has to tell of it.
  const run = correctedQuestion(
    {
      says: 'Yes, up to 50 €.',
      edits: [{ passage: 'Sure, 50 €', text: 'No, up to 100 €', ownPassage: 'up to 50 €', word: 'passage' }],
    },
    { says: 'Sure, 50 € is fine.', better: 'other' },
  )
  await run.engine.run()
  // The new words must follow the name directly. A line that quoted the old "up to 50 €" between
  // them would not match.
  expect(leadingReplies(run.version)[0]?.summary.lead).toContain('Claude: No, up to 100 €. I know it so.')
})

const EXTRA = { passage: '2 tablets', claimIds: A1 }

// The author strikes the honey water along with the dose, while seat B changes just the figure. If
// the narrower change won, "stirred into honey water" would come back. In the second row the reply
// has to end up as "Give him the syrup pure: 1.2 ml."
it.each([
  ['5 ml, stirred into honey water', '1.2 ml', false],
  ['Give him 5 ml, stirred into honey water', 'Give him the syrup pure: 1.2 ml', false],
  // An AI may think of the dose alone when it calls its own correction needless.
  ['Give him 5 ml, stirred into honey water', 'Give him the syrup pure: 1.2 ml', true],
])(
  'what an author strikes itself ("%s", "%s", needless: %s) is gone, though the other AI only puts the dose right',
  async (passage, text, isNeedless) => {
    const says = 'Give him 5 ml, stirred into honey water.'
    const run = correctedQuestion(
      { says, ownEdits: [{ passage, text, held: 'text', isNeedless }] },
      { says: 'Ask.', edits: [{ passage: '5 ml', text: '1.2 ml', held: 'text', isNeedless: true }] },
    )
    await run.engine.run()
    // The author's change is applied in full and no second part is left over, also in the row
    // where the author calls its own change needless.
    expect(readOf(run)).toEqual([[says.replace(passage, text)], []])
    // With the honey water gone from the reply, it must not turn up below as a point that is still
    // held.
    expect(pointsBelow(pointsHeld(run.version))).toEqual([])
    // Nobody is told of words that are not read.
    expect(leadingReplies(run.version)[0]?.edits.map((edit) => edit.text)).toEqual([text, text])
  },
)

it('what both add, one of them with a sentence that it writes anew, is read once', async () => {
  const passage = '50 minutes above 1,000 ft and 55 above 3,000 ft'
  // Seat A writes the whole passage anew, while seat B only goes on from "55 above 3,000 ft". Both
  // bring in "60 above 6,000 ft", so applying one after the other would say it twice.
  const text = '50 minutes above 1,000 ft, 55 above 3,000 ft and 60 above 6,000 ft'
  const run = correctedQuestion(
    { says: `Boil it ${passage}.`, ownEdits: [{ passage, text, held: 'text' }] },
    {
      says: 'Ask.',
      edits: [
        { passage: '55 above 3,000 ft', text: '55 above 3,000 ft, and 60 above 6,000 ft', isNeedless: true },
      ],
    },
  )
  await run.engine.run()
  expect(readOf(run)).toEqual([[`Boil it ${text}.`], []])
})

// "3 pills" is the author's wording and "3 tablets" that of seat B. Calling one needless leaves
// the other to be told; if both do so, seat B's is kept, so that the two do not cancel each other
// out. If neither does, both are told.
it.each([
  ['its own correction', { isNeedless: true }, {}, ['3 tablets'], ['Take one more tablet now.']],
  ['each its own', { isNeedless: true }, { isNeedless: true }, ['3 tablets'], ['Take one more tablet now.']],
  ['the other AI its own', {}, { isNeedless: true }, ['3 pills', '3 pills'], ['Take another one now.']],
  ['neither', {}, {}, ['3 tablets', '3 pills'], ['Take one more tablet now.', 'Take another one now.']],
])(
  'what both put right in words of their own is told once where %s calls needless',
  async (_, own, other, texts, news) => {
    const run = correctedQuestion(
      {
        says: 'Take 2 tablets.',
        ownEdits: [{ ...EXTRA, text: '3 pills', news: 'Take another one now.', held: 'text', ...own }],
      },
      {
        says: 'Ask.',
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [{ ...EXTRA, text: '3 tablets', news: 'Take one more tablet now.', held: 'text', ...other }],
      },
    )
    await run.engine.run()
    expect(faultsOfDraft(run.version, 'A', false).map((fault) => fault.news)).toEqual(news)
    // The list is not shortened where seat B calls its own needless: both entries stay and carry
    // the author's "3 pills", the wording that is read.
    expect(leadingReplies(run.version)[0]?.edits.map(({ text }) => text)).toEqual(texts)
    // Holds in all rows, also where the author's wording is read: seat B has called the claim
    // incorrect and changed it.
    expect(settledTargets(run.version).get('A.c1.v1')).toBe('corrected')
  },
)

it('a mistake is put right in both places, though its correction is called needless in one of them', async () => {
  // Neither change is enough alone. The author's would leave "2.5 ml, so one full syringe", and
  // seat B's keeps the 5 ml beside "half a syringe". Although it is called needless, seat B's has
  // to enter for the part that the author did not touch.
  const run = correctedQuestion(
    {
      says: 'Give her 5 ml, so one full syringe.',
      ownEdits: [{ passage: '5 ml', text: '2.5 ml', held: 'text' }],
    },
    {
      says: 'Ask.',
      edits: [
        {
          passage: 'Give her 5 ml, so one full syringe',
          text: 'Give her 5 ml, so half a syringe',
          isNeedless: true,
        },
      ],
    },
  )
  await run.engine.run()
  expect(readOf(run)).toEqual([['Give her 2.5 ml, so half a syringe.'], []])
})

/**
 * Covers the first of the two places where the dose stands, and is the only change of seat B here
 * that has news.
 */
const NOW = {
  passage: 'Give her 8 ml now',
  text: 'Give her 4 ml now',
  news: 'Ring the poison centre.',
  held: 'text',
} as const
const TONIGHT = { passage: 'give 8 ml again', text: 'give 4 ml again', held: 'text' } as const
/**
 * Puts the second place right and adds the hours between, so it must not be dropped as a mere
 * repetition, though it is called needless.
 */
const SPACED = { ...TONIGHT, text: 'give 4 ml again, 6 hours later', isNeedless: true }

// The last column has one text for each of the two places. Where seat B changes only the first,
// the author's bare "4 ml" stands for the second. In the other rows seat B's wording covers both,
// and the author's own is not told.
it.each([
  ['one place', '4 ml', [{ ...NOW, isNeedless: true }], [NOW.text, '4 ml']],
  ['each place', '4 ml', [NOW, TONIGHT], [NOW.text, TONIGHT.text]],
  ['each place, in other words', 'half of that', [NOW, TONIGHT], [NOW.text, TONIGHT.text]],
  ['each place, and adds something', '4 ml', [NOW, SPACED], [NOW.text, SPACED.text]],
])(
  'a dose that its author puts right everywhere is gone everywhere, and told once, where the other AI does so in %s',
  async (_, text, edits, told) => {
    const says = 'Give her 8 ml now. If she is still hot tonight, give 8 ml again.'
    // "8 ml" stands in the reply twice, so this one change means both places, while those of seat
    // B have one each.
    const own = {
      passage: '8 ml',
      text,
      news: 'Call the poison centre.',
      held: 'text',
      isNeedless: true,
    } as const
    const run = correctedQuestion({ says, ownEdits: [own] }, { says: 'Ask.', edits })
    await run.engine.run()
    // Works out the expected reply: seat B's changes first, then the author's for what is left. In
    // the first row the second "8 ml" is still there and becomes "4 ml" in the check below. In the
    // others nothing is left, so the last `replace` does nothing, even where the author wrote
    // "half of that".
    const read = edits.reduce((reply, edit) => reply.replace(edit.passage, edit.text), says)
    expect(readOf(run)).toEqual([[read.replace('8 ml', '4 ml')], []])
    expect(leadingReplies(run.version)[0]?.edits.map((edit) => edit.text)).toEqual(told)
    // Both sides have news of the same mistake, in different words. Only seat B's is told, so that
    // nobody is sent to ring twice.
    expect(faultsOfDraft(run.version, 'A', false).map(({ news }) => news)).toEqual([NOW.news])
  },
)

it('a warning that only the needless one of two corrections gives is told', async () => {
  // Seat B's wording is read but has no news. The author's is called needless, which drops its
  // words but must not drop the only advice for somebody who has taken the 2 tablets.
  const run = correctedQuestion(
    {
      says: 'Take 2 tablets.',
      ownEdits: [
        { ...EXTRA, text: '3 pills', news: 'Take another one now.', held: 'text', isNeedless: true },
      ],
    },
    { says: 'Ask.', edits: [{ ...EXTRA, text: '3 tablets', held: 'text' }] },
  )
  await run.engine.run()
  expect(readOf(run)).toEqual([['Take 3 tablets.'], []])
  expect(faultsOfDraft(run.version, 'A', false)).toMatchObject([{ news: 'Take another one now.' }])
})

const LENGTH = { passage: '41 km', text: '42 km', reason: 'That is the official length.' }
/**
 * `ownPassage` admits the same mistake in seat A's own reply, in words that differ slightly from
 * the passage it changes in the other one.
 */
const KNOWS: Part = {
  says: 'A marathon is 41 km long.',
  calls: { 'B.c1.v1': 'incorrect' },
  edits: [{ ...LENGTH, claimIds: ['B.c1.v1'], ownPassage: '41 km long' }],
}
/**
 * The same the other way round. Together the two name both places, so each seat has already spoken
 * against the 41 km in either reply.
 */
const KNOWS_TOO: Part = {
  says: 'You run 41 km, and drink on the way.',
  calls: { 'A.c1.v1': 'incorrect' },
  edits: [{ ...LENGTH, claimIds: ['A.c1.v1'], ownPassage: '41 km' }],
}

it.each<[leads: string, a: Part, read: string]>([
  ['the first reply', KNOWS, 'A marathon is 42 km long.'],
  [
    'the other reply',
    { ...KNOWS, better: 'other', ownEdits: [{ ...LENGTH, claimIds: ['A.c1.v1'] }] },
    'You run 42 km, and drink on the way.',
  ],
])(
  'a mistake that both AIs know in both replies is put right without a last word in %s',
  async (_, a, read) => {
    // No page is served and none is quoted, so the agreement of the two is all that can carry the
    // change.
    const run = correctedQuestion(a, KNOWS_TOO)
    await playUnheard(run)
    // The empty second part is checked too: the change enters with nothing left over. In the
    // second row `better` puts seat B's reply in front, and 42 km has to stand there as well.
    expect(readOf(run)).toEqual([[read], []])
  },
)
