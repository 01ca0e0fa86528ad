/*
 * Checks which of two seats' replies is read first, when the opposite one is read behind it, and
 * what is stored of them. Versions come from the support helpers, directly or through
 * `withPreference`, and `withMarks` and `withBetter` return adjusted copies. Some tests look at
 * what `replyToStore` returns, and others put that result back into the version as its answer, so
 * that `leadingReplies` takes its stored path. Throughout, the edits listed with one seat change
 * the other seat's reply, and the word on such an edit belongs to the author of the reply that is
 * changed.
 */
import { expect, it } from 'vitest'
import { checkedAnswers, type Said } from '../../../../../test/support/questions/checked-answers'
import { correctedQuestion, type Part } from '../../../../../test/support/questions/corrected-question'
import { withoutDoubts } from '../../../markdown/doubt-lines'
import type { FirstAnswer } from '../../../question/answer/first-answer'
import type {
  CheckedClaim,
  CheckFinding,
  ClaimMark,
  CrossCheckRecord,
  JudgesWord,
} from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { leadingReplies, replyToStore, type SeatReply } from './leading-reply'
import { settlingOf } from './safe-either-way'

/**
 * Both roles of a seat have the same name here. In A's reply the dissenting voice is the reviewer
 * in seat B, so a disputed figure there is labelled "GPT".
 */
const NAMES = { authors: { A: 'Claude', B: 'GPT' }, reviewers: { A: 'Claude', B: 'GPT' } }

// Each row changes one version in which both replies are marked as agreed, and lists the seats in
// the order in which they are read. A list of two means that the second reply stays readable
// behind the first. The untouched version gives A, so a row that expects B shows that its change
// moved the lead.
it.each<[what: string, change: (version: VersionState) => VersionState, slots: readonly SeatSlot[]]>([
  ['stays with the one that is being read', (version) => version, ['A']],
  [
    'stays with the one that was begun first',
    (version) => ({
      ...version,
      summaryStreams: { B: { lead: 'O', points: [] }, A: { lead: 'O', points: [] } },
    }),
    ['B'],
  ],
  [
    'goes to the one that the other seat prefers to its own',
    (version) => withBetter(version, { A: 'other', B: 'own' }),
    ['B'],
  ],
  [
    'is not won by a seat that prefers its own',
    (version) => withBetter(version, { A: null, B: 'own' }),
    ['A'],
  ],
  ['stays when each prefers the other', (version) => withBetter(version, { A: 'other', B: 'other' }), ['A']],
  [
    'is never given to a refuted one',
    (version) => withMarks(withBetter(version, { B: 'other' }), 'disputed', 'agreed'),
    ['B'],
  ],
  [
    'stays with one that holds on a condition',
    (version) => withMarks(version, 'conditional', 'agreed'),
    ['A'],
  ],
  [
    'goes to the one whose claims all stood',
    (version) => ({
      ...version,
      checked: [{ owner: 'A', mark: 'disputed', claim: { claimId: 'A0' } } as CheckedClaim],
    }),
    ['B'],
  ],
  [
    'stays where a change would put right what was found wrong',
    (version) => {
      // `crossChecks.B` is B's check of A's reply, so this edit would change A's "One". It names
      // claim A0, the very claim that is disputed, and that keeps the lead with A. The row before
      // has the same disputed claim without such an edit, and there B leads.
      const { B } = version.crossChecks as Record<SeatSlot, CrossCheckRecord>
      const edits = [{ passage: 'One', text: 'Two', reason: '', claimIds: ['A0'] }]
      return {
        ...version,
        checked: [{ owner: 'A', mark: 'disputed', claim: { claimId: 'A0' } } as CheckedClaim],
        crossChecks: { ...version.crossChecks, B: { ...B, edits } },
      }
    },
    ['A'],
  ],
  ['is shared by two refuted ones', (version) => withMarks(version, 'disputed', 'unsupported'), ['B', 'A']],
  [
    'is not shared where one was merely not judged',
    (version) => withMarks(version, 'disputed', 'one_sided'),
    ['B'],
  ],
])('the lead %s', (_case, change, slots) => {
  // The marks are set before the row's change runs, so a row that calls `withMarks` again replaces
  // them.
  const both = withMarks(checkedAnswers({ says: 'One.' }, { says: 'Other.' }), 'agreed', 'agreed')
  expect(leadingReplies(change(both)).map(({ slot }) => slot)).toEqual(slots)
})

/**
 * Index 0 is what the preferring seat says and index 1 what the other one says, whichever of them
 * is A. `Words` has the same order, so one index picks a fact and the word on it.
 */
const HOURS = ['Wait 2 hours.', 'Wait 6 hours.'] as const
const TABLETS = ['Take 3 tablets.', 'Take 9 tablets.'] as const
/** What each author says of the change in its own reply; null where there is none. */
type Words = readonly [preferring: JudgesWord['right'] | null, preferred: JudgesWord['right'] | null]

/** Two answers that differ in two facts. The one that is read first is of the seat that would rather give the other one. */
async function withPreference(
  preferring: SeatSlot,
  hours: Words,
  tablets: Words,
  finallyBetter?: 'other' | null,
): Promise<VersionState> {
  // Builds one seat's answer together with its corrections of the other one. With A preferring, A
  // says "Wait 2 hours. Take 3 tablets." and would change B's 6 hours to 2 and B's 9 tablets to 3.
  const part = (slot: SeatSlot): Part => {
    const [own, peer] = slot === preferring ? ([0, 1] as const) : ([1, 0] as const)
    const claims = [HOURS[own], TABLETS[own]]
    // The word is taken at `peer`, not at `own`, because the author of the changed passage is the
    // one who answers. With `hours` as `['text', null]`, the preferring seat accepts the change of
    // its own 2 hours to 6, and nobody proposes a change of the other reply's 6 hours.
    const changes = [
      { passage: HOURS[peer], text: HOURS[own], word: hours[peer] },
      { passage: TABLETS[peer], text: TABLETS[own], word: tablets[peer] },
    ]
    // A null word drops the edit altogether, which differs from an edit that waits for its word.
    // The claim number comes from the place before anything is dropped, so the tablets stay claim
    // 2 even when the change of the hours is left out. `finallyBetter` is passed on when it is
    // null, since that says that the preference is gone, and is omitted when undefined.
    return {
      says: claims.join(' '),
      claims,
      edits: changes.flatMap(({ word, ...change }, place) =>
        word ? { ...change, word, claimIds: [`${otherSlot(slot)}.c${place + 1}.v1`] } : [],
      ),
      ...(slot === preferring && { better: 'other', ...(finallyBetter !== undefined && { finallyBetter }) }),
    }
  }
  const run = correctedQuestion(part('A'), part('B'))
  await run.engine.run()
  const begun = { lead: 'Wait', points: [] }
  // The order of the keys matters: the stream that was begun first leads when nothing else
  // decides. The preferring seat comes first, so it would lead if its preference for the other
  // reply counted for nothing. The null answer keeps `leadingReplies` from returning a stored
  // reply instead of weighing the two.
  const summaryStreams = { [preferring]: begun, [otherSlot(preferring)]: begun }
  return { ...run.version, answer: null, summaryStreams }
}

// The second and third rows differ only in the final preference, and that alone hands the lead
// back. In the last row the preferring seat's reply has no change at all, and there a final null
// does not cancel the first preference.
it.each<[what: string, leads: boolean, hours: Words, tablets: Words, finallyBetter?: 'other' | null]>([
  ['has said nothing else since', false, ['text', null], [null, 'passage']],
  ['still does now that it is put right', false, ['text', null], [null, 'passage'], 'other'],
  ['no longer does now that it is put right', true, ['text', null], [null, 'passage'], null],
  ['was asked about nothing', false, [null, null], [null, 'passage'], null],
])('the answer of an AI that preferred the other one, and that %s, leads: %s', async (_, leads, ...given) => {
  // Both seats take the preferring part in turn, so a result that merely favoured A would fail in
  // one of the rounds.
  for (const slot of SEAT_SLOTS) {
    const version = await withPreference(slot, ...given)
    expect(replyToStore(version, NAMES).summaryFrom).toEqual([leads ? slot : otherSlot(slot)])
  }
})

it('takes no draft away for a preferred one while both may still be put right', async () => {
  // Each reply has one change that its author accepts: A's hours and B's tablets. Taking the words
  // off both leaves the changes proposed but unanswered, and A keeps the lead although its check
  // prefers the other reply.
  const { crossChecks, ...version } = await withPreference('A', ['text', null], [null, 'text'])
  const unheard = (check?: CrossCheckRecord) =>
    check && { ...check, edits: check.edits?.map(({ word: _, ...edit }) => edit) }
  const leading = leadingReplies({
    ...version,
    crossChecks: { A: unheard(crossChecks.A), B: unheard(crossChecks.B) },
  } as VersionState)
  expect(leading.map(({ slot }) => slot)).toEqual(['A'])
})

/** Without the small lines in it. */
const leadOf = ({ summary }: Pick<SeatReply, 'summary'>) => withoutDoubts(summary.lead)

/**
 * The two replies contradict each other in the first sentence and share the second. `toNo` is a
 * change of the YES reply and so stands among B's edits, and `toYes` among A's. Neither includes
 * the full stop, so the rest of the reply stays as it is when one is made.
 */
const YES = 'Yes, it is a Monday. Go early.'
const NO = 'No, it is a Sunday. Go early.'
const toNo = ['Yes, it is a Monday', 'No, it is a Sunday'] as const
const toYes = ['No, it is a Sunday', 'Yes, it is a Monday'] as const
/**
 * Reads as "unsure", yet it must not count like an author who really said so. Where B keeps NO and
 * A answers "unsure", NO is read alone. With this word in the place of A's, both replies are read.
 */
const UNHEARD: JudgesWord = { right: 'unsure', reason: '', follows: null }

// A third entry of "passage" means that the author keeps its words, "text" that it gives way,
// "unsure" that it can't tell, and null that it has not spoken. Without a third entry the author
// counts as giving way. So `toYes` with "passage" among A's edits says that B stands by NO. The
// marks are those of A and then B.
it.each<[what: string, a: Said, b: Said, marks: [ClaimMark, ClaimMark], read: readonly string[]]>([
  [
    'both where each turns how the other one begins, and keeps its own',
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [[...toNo, 'passage']] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'the other one, whole, where the author of the first gives way',
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [toNo, ['Go early', 'Go late', 'passage']] },
    ['agreed', 'agreed'],
    [NO],
  ],
  [
    'the first one without a word of doubt where the author of the other gives way',
    { says: YES, edits: [toYes] },
    { says: NO, edits: [[...toNo, 'passage']] },
    ['disputed', 'agreed'],
    [YES],
  ],
  [
    'both where one gives way to another that is not sure itself',
    { says: YES, edits: [toYes] },
    { says: NO, edits: [[...toNo, 'unsure']] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'a correction of another matter, though its author gave way on one in the same sentence',
    {
      says: 'Keep it in the cupboard and take it before meals.',
      edits: [['after meals', 'before meals', 'text', { claimIds: ['B2'], ownClaimIds: ['A2'] }]],
    },
    {
      says: 'Keep it in the fridge and take it after meals.',
      edits: [['in the cupboard', 'in the fridge', 'passage', { claimIds: ['A1'], ownClaimIds: ['B1'] }]],
    },
    ['agreed', 'agreed'],
    ['Keep it in the cupboard and take it before meals.'],
  ],
  [
    'a requested text without a doubt that the other author has given up',
    { says: 'Dear Ann, you owe me 56 €.', edits: [['84 €', '56 €']] },
    { says: 'Ann, please send the 84 €.', edits: [['you owe me 56 €', 'you owe 84 €', 'passage']] },
    ['agreed', 'agreed'],
    ['Dear Ann, you owe me 56 €.'],
  ],
  [
    'both where each gives way to the other, so that neither is sure',
    { says: YES, edits: [toYes] },
    { says: NO, edits: [toNo] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'both where the author of the turned one found the other wrong as a whole',
    { says: YES },
    { says: NO, edits: [[...toNo, 'passage']] },
    ['agreed', 'disputed'],
    [YES, NO],
  ],
  [
    'the one whose author is sure of how it begins, where the other one is not',
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [[...toNo, 'unsure']] },
    ['agreed', 'agreed'],
    ['No, it is a Sunday. Go early.'],
  ],
  [
    'the first one while only one author has said that it is not sure',
    { says: YES, edits: [[...toYes, null]] },
    { says: NO, edits: [[...toNo, 'unsure']] },
    ['agreed', 'agreed'],
    ['Yes, it is a Monday. Go early.'],
  ],
  [
    'both where one author keeps the fact on which how it begins rests',
    {
      says: YES,
      edits: [
        [...toYes, 'text', { follows: 1 }],
        ['Go early', 'Go late', 'passage'],
      ],
    },
    { says: NO, edits: [[...toNo, 'passage']] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'both where one author was not heard in time',
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [[...toNo, 'unsure', { word: UNHEARD }]] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'one where neither author was heard in time, and each check begins with something third',
    { says: YES, edits: [['No, it is a Sunday', 'It depends on the country', 'unsure', { word: UNHEARD }]] },
    { says: NO, edits: [['Yes, it is a Monday', 'Only in Europe, it varies', 'unsure', { word: UNHEARD }]] },
    ['agreed', 'agreed'],
    ['Yes, it is a Monday. Go early.'],
  ],
  [
    'one where its author has nothing against how the other begins',
    { says: YES },
    { says: NO, edits: [[...toNo, 'passage']] },
    ['agreed', 'agreed'],
    ['Yes, it is a Monday. Go early.'],
  ],
  [
    'one where each only has another figure',
    { says: 'It is 330 m. Go.', edits: [['324 m', '330 m', 'passage']] },
    { says: 'It is 324 m. Go.', edits: [['330 m', '324 m', 'passage']] },
    ['agreed', 'agreed'],
    ['It is 330 m (GPT: 324 m). Go.'],
  ],
  [
    'one where each only adds to how the other begins',
    { says: YES, edits: [['No, it is a Sunday.', 'No, it is a Sunday. Rest well.']] },
    { says: NO, edits: [['Yes, it is a Monday.', 'Yes, it is a Monday. Hurry up.']] },
    ['agreed', 'agreed'],
    ['Yes, it is a Monday. Hurry up. Go early.'],
  ],
])('at the top stands %s, and is stored so', (_case, a, b, [markA, markB], read) => {
  // Goes the whole way round: what `replyToStore` returns becomes the answer, and `leadingReplies`
  // must read the same text from it. One reply is stored as the summary itself. Two are stored as
  // points below the authors' names, with an empty lead, and are split again by their place in
  // `summaryFrom`.
  const version = withMarks(checkedAnswers(a, b), markA, markB)
  const stored = replyToStore(version, NAMES)
  const answer = { ...SAMPLE, ...stored } as VersionState['answer']
  const replies = leadingReplies({ ...version, answer })
  expect(replies.map(leadOf)).toEqual(read)
  expect(stored.summary?.points.map(({ heading }) => heading)).toEqual(
    read.length > 1 ? ['Claude', 'GPT'] : [],
  )
  // What was read stays, whatever the checks say later.
  const { crossChecks: _, ...later } = { ...version, answer }
  // With the checks emptied, a choice made afresh would have nothing to go by. The text still has
  // to come out unchanged, because a stored summary is returned before the order of the seats is
  // worked out.
  const [first] = leadingReplies({ ...later, crossChecks: {}, conclusionChecks: {} })
  expect(first && leadOf(first)).toBe(read[0])
})

/**
 * Wrapped in an object so that it can stand as the fourth entry of an edit, beside its third.
 * `isRisky` speaks of the passage that the author has written, while `isTextRisky`, which some
 * rows add, speaks of the text proposed for it. The tables below call this while the file loads,
 * so it has to be defined above them.
 */
const word = (right: JudgesWord['right'], isRisky: boolean, settle: string | null = null) => ({
  word: { right, reason: 'because', follows: null, isRisky, settle },
})

// `yes` is A's word on its own YES and `no` is B's word on its own NO. In the first row A keeps a
// beginning that could do harm and B keeps one that could not, so B's reply moves to the front and
// A's stays behind it. Being careful doesn't help an author who gives way: with "text" from B, YES
// is read alone.
it.each<[what: string, yes: JudgesWord, no: JudgesWord, read: readonly string[]]>([
  ['comes first', word('passage', true).word, word('passage', false).word, [NO, YES]],
  [
    'comes first, though its author is not sure',
    word('passage', true).word,
    word('unsure', false).word,
    [NO, YES],
  ],
  ['gives its place up where its author does', word('passage', true).word, word('text', false).word, [YES]],
  [
    'is alone where the other is not sure',
    word('unsure', true).word,
    word('passage', false).word,
    ['No, it is a Sunday. Go early.'],
  ],
  [
    'is either where nobody comes to harm',
    word('passage', false).word,
    word('passage', false).word,
    [YES, NO],
  ],
  ['is neither where both could do harm', word('passage', true).word, word('passage', true).word, [YES, NO]],
  [
    'is neither where the author of one says so of both',
    { ...word('passage', true).word, isTextRisky: true },
    word('passage', false).word,
    [YES, NO],
  ],
])('of two opposite replies, the careful one %s', (_, yes, no, read) => {
  // The words cross over: A's edits change B's reply and so carry `no`, and B's edits carry `yes`.
  const version = withMarks(
    checkedAnswers(
      { says: YES, edits: [[...toYes, no.right, { word: no }]] },
      { says: NO, edits: [[...toNo, yes.right, { word: yes }]] },
    ),
    'agreed',
    'agreed',
  )
  const answer = { ...SAMPLE, ...replyToStore(version, NAMES) } as VersionState['answer']
  expect(leadingReplies({ ...version, answer }).map(leadOf)).toEqual(read)
})

it.each<[where: string, ofB: Said['edits'], ofA: Said['edits'] & {}]>([
  ['its critic finds no fault with the other one', [], []],
  ['both agree on a detail of it', [['11 am', '8 am', 'passage']], [['8 am', '9 am']]],
])('gives no lead to an answer whose beginning could do harm, where %s', (_, ofB, ofA) => {
  // A's beginning is risky and A keeps it, as in the first row of the table above, but here A
  // proposes no change of how B begins: none at all in one row, and just 11 am to 8 am in the
  // other. So B is stored alone instead of with A behind it.
  const risky = [...toNo, 'passage', word('passage', true)] as const
  const [yes, no] = [`${YES} Leave at 8 am.`, `${NO} Leave at 11 am.`]
  const replies = checkedAnswers({ says: yes, edits: ofB }, { says: no, edits: [risky, ...ofA] })
  expect(replyToStore(withMarks(replies, 'agreed', 'agreed'), NAMES).summaryFrom).toEqual(['B'])
})

// The finding against A and B's edit share a source marker, a claim id and an address, but no
// matter: one is about being closed, the other about a price. Such shared references must not make
// the edit pass for a repair of what was refuted, which would keep A in the lead.
it('gives no lead to a refuted reply for a change that only cites the same page or claim', () => {
  const edits = [['5 €', '6 € [S1] (A.c1.v1), https://a.example/b']] as const
  const version = checkedAnswers({ says: 'Go on Monday. Pay 5 €.' }, { says: 'Go on Sunday.', edits })
  // The finding is added after `withMarks`, because that sets `finding` to null for both seats.
  const finding = { checkableReason: 'Closed [S1] (A.c1.v1), https://a.example/b' } as CheckFinding
  const { A, B } = withMarks(version, 'disputed', 'agreed').conclusionChecks ?? {}
  const conclusionChecks = { A: { ...A, finding }, B } as VersionState['conclusionChecks'] & object
  expect(replyToStore({ ...version, conclusionChecks }, NAMES).summaryFrom).toEqual(['B'])
})

// The passage has bold marks and the new text has none, yet the result must be bold up to the end
// of the changed sentence. A lead that isn't empty also shows that one reply was stored, since two
// would leave it empty. The line break in the pattern requires something more below the text.
it('keeps a reply whose first sentence only gets a condition, whether or not that is bold too', () => {
  const edits = [['**Yes, go.**', 'Yes, go, unless it snows.', 'passage', word('passage', true)]] as const
  const version = checkedAnswers({ says: '**Yes, go.** It is open.' }, { says: NO, edits })
  expect(replyToStore(version, NAMES).summary?.lead).toMatch(
    /^\*\*Yes, go, unless it snows\.\*\* It is open\.\n/,
  )
})

// With two replies, the points of each are folded into the text of one stored point. The heading
// already has bold marks, and these must not be doubled when it becomes "**Bus:**".
it('keeps the headings of a reply bold that says the opposite of the other one', () => {
  const version = checkedAnswers(
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [[...toNo, 'passage']] },
  )
  const points = [{ heading: '**Bus**', text: 'Take the first one.' }]
  const A = { ...version.initial.A, summary: { lead: YES, points } } as FirstAnswer
  const stored = replyToStore({ ...version, initial: { ...version.initial, A } }, NAMES)
  expect(stored.summary?.points[0]?.text).toBe(`${YES}\n\n**Bus:** Take the first one.`)
})

// Both marks are "disputed", so they can't decide the order. A keeps every 4 hours, which its own
// word calls risky, and B keeps every 6, which is not. B therefore goes first, although A would
// come first otherwise.
it('gives the lead to the careful one of two that refute each other for a figure', () => {
  const every = (hours: number) => `Take one every ${hours} hours.`
  const change = (from: number, to: number, isRisky: boolean) =>
    [`${from} hours`, `${to} hours`, 'passage', word('passage', isRisky)] as const
  const replies = checkedAnswers(
    { says: every(4), edits: [change(6, 4, false)] },
    { says: every(6), edits: [change(4, 6, true)] },
  )
  expect(replyToStore(withMarks(replies, 'disputed', 'disputed'), NAMES).summaryFrom).toEqual(['B', 'A'])
})

// The last entry is the sentence expected above the reply, taken from the `settle` of one of the
// words, or null for none. In the last row the risky step stands first in the list, and the change
// that turns the reply round still wins, so the order of the edits doesn't decide.
it.each<[what: string, edits: Said['edits'], settling: string | null]>([
  ['a fact, risky or not', [['early', 'late', 'passage', word('passage', false, 'Go now.')]], 'Go now.'],
  ['nothing that was agreed to', [['early', 'late', 'text', word('text', false, 'Go now.')]], null],
  ['nothing before its author has spoken', [['early', 'late', null]], null],
  [
    'nothing that would only be dangerous to do, nor a step beside it',
    [
      [...toNo, 'passage', { word: { ...word('passage', false, 'Open a window.').word, isTextRisky: true } }],
      ['early', 'late', 'passage', word('passage', false, 'Go now.')],
    ],
    null,
  ],
  [
    'a step that keeps from harm, beside what would only be dangerous to do',
    [
      [...toNo, 'passage', { word: { ...word('passage', false, 'Open a window.').word, isTextRisky: true } }],
      ['early', 'late', 'passage', word('passage', true, 'Go now.')],
    ],
    'Go now.',
  ],
  [
    'what turns the reply round, before any step',
    [
      ['early', 'late', 'passage', word('passage', true, 'Go now.')],
      [...toNo, 'passage', word('passage', false, 'Look it up.')],
    ],
    'Look it up.',
  ],
])('above the reply stands what is right either way of %s', (_, edits, settling) => {
  expect(settlingOf(checkedAnswers({ says: YES }, { says: NO, edits: edits ?? [] }))).toBe(settling)
})

it('puts nothing above a reply that the author of the opposite one wrote for its own', () => {
  // The varied `settle` is in B's word on its own NO, while "Ask them." is in A's word on YES. The
  // result has to follow B's word, so it is null and then "Go now.", and A's sentence doesn't fill
  // the gap when B has none.
  const said = (settle: string | null) =>
    checkedAnswers(
      { says: YES, edits: [[...toYes, 'passage', word('passage', false, settle)]] },
      { says: NO, edits: [[...toNo, 'passage', word('passage', true, 'Ask them.')]] },
    )
  expect([said(null), said('Go now.')].map(settlingOf)).toEqual([null, 'Go now.'])
  // Nobody would change the words of the first, so its author was not asked.
  const unasked = checkedAnswers(
    { says: YES },
    { says: NO, edits: [[...toNo, 'passage', word('passage', true, 'Ask them.')]] },
  )
  expect(settlingOf(withMarks(unasked, 'disputed', 'disputed'))).toBe('Ask them.')
})

it('takes nobody for beaten who keeps how its reply begins, and gives way on something else', () => {
  // This is one of B's edits, so "text" is A's word: A gives way on leaving early but keeps its
  // Monday. A's finding against claim B1, on which that edit rests, is added below. Neither makes
  // A lose the beginning, so both replies are stored with A in front.
  const late = ['Go early', 'Go late', 'text', { ownClaimIds: ['B1'] }] as const
  const version = checkedAnswers(
    { says: YES, edits: [[...toYes, 'passage']] },
    { says: NO, edits: [[...toNo, 'passage'], late] },
  )
  const byA = version.crossChecks.A as CrossCheckRecord
  const findings = [{ targetClaimId: 'B1', verdict: 'incorrect' } as CheckFinding]
  const crossChecks = { ...version.crossChecks, A: { ...byA, findings } }
  expect(replyToStore({ ...version, crossChecks }, NAMES).summaryFrom).toEqual(['A', 'B'])
})

it('tells of two that gave way to each other that they are not sure', () => {
  // Both edits lack a third entry, so each author accepts the other's beginning. Making both
  // changes would just swap the replies, so the stored words become "unsure", one from each reply.
  const version = checkedAnswers({ says: YES, edits: [toYes] }, { says: NO, edits: [toNo] })
  expect(replyToStore(version, NAMES).summaryEdits?.map(({ word }) => word?.right)).toEqual([
    'unsure',
    'unsure',
  ])
})

it('lets the draft stand as it was written until its author has spoken, and in an answer that stored no reply', () => {
  const version = checkedAnswers(
    { says: YES, edits: [[...toYes, null]] },
    { says: NO, edits: [[...toNo, null]] },
  )
  // Neither null nor an answer without a summary holds a stored reply, so both fall back to the
  // replies as they stand so far. The words are still null, and therefore the opposite reply isn't
  // shown and the dispute is placed below the text instead of changing it.
  for (const answer of [null, SAMPLE]) {
    const replies = leadingReplies({ ...version, answer })
    expect(replies.map(({ summary, edits }) => [summary.lead, edits[0]?.kind])).toEqual([[YES, 'below']])
  }
})

/**
 * A quick answer with nothing stored, to be spread below the result of `replyToStore`. It can be
 * defined this far down because test bodies alone use it, and they run after the file has loaded.
 * A table passed to `it.each` could not use it.
 */
const SAMPLE = { tier: 'quick' } as NonNullable<VersionState['answer']>

/**
 * Sets the preference in both checks. A seat that is left out gets null, so a preference that it
 * had before is lost.
 */
function withBetter(
  version: VersionState,
  better: Partial<Record<SeatSlot, CrossCheckRecord['better']>>,
): VersionState {
  const of = (slot: SeatSlot) => ({
    ...(version.crossChecks[slot] as CrossCheckRecord),
    better: better[slot] ?? null,
  })
  return { ...version, crossChecks: { A: of('A'), B: of('B') } }
}

/**
 * Replaces both conclusion checks as a whole, with their findings, so whatever a test adds to them
 * has to come afterwards.
 */
function withMarks(version: VersionState, a: ClaimMark, b: ClaimMark): VersionState {
  const marks = { A: a, B: b }
  const [ofA, ofB] = SEAT_SLOTS.map((slot) => ({
    slot,
    text: '',
    mark: marks[slot],
    finding: null,
    findings: [],
  }))
  return { ...version, conclusionChecks: { A: ofA, B: ofB } as VersionState['conclusionChecks'] & object }
}
