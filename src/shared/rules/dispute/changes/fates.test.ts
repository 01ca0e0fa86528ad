/*
 * Puts pairs of replies that correct each other through a whole run, and pins what is read at the
 * end and what is still held against it. A row of the big table gives the parts of both seats;
 * `correctedQuestion` makes a run of them, the engine has to finish, and then `readOf` gives the
 * two lists to compare. The tests after it take the same path with `reversalsOf`, `leadingReplies`
 * and `pointsHeld`, over 81 combinations of two matters and over 120 seeded random questions. The
 * last two build a checked version without an engine and bound the time that `pointsHeld` takes.
 */
import { expect, it } from 'vitest'
import { cpuMs } from '../../../../../test/support/cpu-time'
import { seededRandom } from '../../../../../test/support/mangle'
import { checkedAnswers } from '../../../../../test/support/questions/checked-answers'
import {
  correctedQuestion,
  type Part,
  readOf,
} from '../../../../../test/support/questions/corrected-question'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { pointsHeld } from '../notes/points'
import { leadingReplies } from '../reply/leading-reply'
import { reversalsOf } from './reversals'

/**
 * `what` fills the title of the test, `a` is the part of seat A and `b` that of seat B. `read` and
 * `held` are compared with `toEqual`, so their order and length count: two replies the other way
 * round fail. An empty `held` demands that nothing is held; it does not leave that open. In the
 * rows that expect two replies, the second one stands in `held` as well.
 */
type Row = readonly [what: string, a: Part, b: Part, read: readonly string[], held: readonly string[]]

/**
 * The two sentences differ in how they begin and in the figure behind the colon, so a row can let
 * the one end differently from the other. `YES.replace('12', '3')` is then the reply that keeps
 * its Yes and takes over the 3 months, which neither seat wrote as a whole.
 */
const YES = 'Yes, they will refuse you: a passport must be valid for 12 months.'
const NO = 'No, you can still go: a passport must be valid for 3 months.'
/**
 * For the edits of the seat that says NO: the passage is copied from YES, the text from NO. It
 * ends before the colon, so that the figure is left to `toShorter`. A passage that no longer stood
 * word for word in YES would not fit the reply that it is meant to change.
 */
const toNo = { passage: 'Yes, they will refuse you', text: 'No, you can still go' }
/**
 * The mirror image, for the edits of the seat that says YES. Rows that use both let each seat ask
 * the other to turn its reply round, and the `word` on each edit then tells which of them gives
 * in.
 */
const toYes = { passage: 'No, you can still go', text: 'Yes, they will refuse you' }
/**
 * The 12 stands once in YES and nowhere in NO, so this change is about the figure alone. Where a
 * row gives it no `word`, it counts as accepted: those rows expect the 3 months to be read, even
 * where the beginning is upheld.
 */
const toShorter = { passage: '12 months', text: '3 months' }
/**
 * The answer of the corrected reply's author: its own passage is right, so it refuses the change.
 * It is spread into an edit of the other seat, because edits are listed with the seat that
 * proposes them and not with the one that judges them. `as const` keeps the literal type, where a
 * plain object would widen it to `string`.
 */
const KEEPS = { word: 'passage' } as const
/** What the proposer says of its own change by then, where its words on the other ones don't tell. */
const [HOLDS, GIVES_UP, DOUBTS] = [{ held: 'text' }, { held: 'passage' }, { held: 'unsure' }] as const
/** On which claims a change rests that puts the only one of the other reply right. */
const OF_A = { claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'] }
/**
 * For an edit that A proposes in B's reply: `claimIds` names claims of the reply that is changed,
 * `ownClaimIds` those of the proposer that speak for the new words. The letter at the start of an
 * id is the seat that made the claim, so the two constants must go into the edits of opposite
 * seats: `OF_B` into those of A, `OF_A` into those of B.
 */
const OF_B = { claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }

/** What both replies say further on, what each says first, and what each AI would write for that in the other's reply. */
const THIRD_ANSWERS = [
  [
    '. Drink a lot.',
    'Yes, you can put plants there',
    "No, you can't put plants there",
    ['You need a licence for that', 'Not without a licence'],
  ],
  [
    '. Drink a lot.',
    'Yes, you can put plants there',
    "No, you can't put plants there",
    ['Yes, you can put plants there, with a licence', "No, you can't put plants there without a licence"],
  ],
  [
    '. Trink viel.',
    'Ja, das ist erlaubt',
    'Nein, das ist nicht erlaubt',
    ['Nein, nicht ohne Erlaubnis', 'Ja, mit Erlaubnis'],
  ],
  ['。多喝水。', '可以，阳台上能烧烤', '不可以，阳台上不能烧烤', ['只能用电烤炉', '可以，但不能用明火']],
] as const

/** The day that each reply names, and the right one, which shares its day with the one and its month with the other. */
const THIRD_DATES = [
  ['Cut it until ', 'February 28', 'March 15', 'February 15'],
  ['Schneide sie bis zum ', '28. Februar', '15. März', '15. Februar'],
  ['Schneide sie bis zum ', '30. Juni', '31. Mai', '31. Juli'],
  ['最晚剪到', '2月28日', '3月15日', '2月15日'],
] as const

/** What each reply says first, what both AIs write there, and an advice that falls with it. */
const FALLEN_ADVICE = [
  [
    'It is luggage.',
    'No bicycle may go in.',
    'Not in the rush hour.',
    'Avoid the rush hour, go',
    'Go',
    ' by lift.',
  ],
  ['折叠车算行李。', '自行车禁止进站。', '高峰时不行。', '建议避开高峰，进站', '进站', '时走宽门。'],
] as const

/** A dose, the one that both AIs agree on, and what the reply says. */
const REPEATED = [
  ['5 ml', '1.2 ml', 'Give 5 ml now.\n\n- Shake it.\n\nIn short: **5 ml**, then wait.'],
  ['5 ml', '1.2 ml', 'Give 5 ml now and 5 ml tonight.'],
  ['Gib ihm 5 ml.', 'Gib ihm 1,2 ml.', 'Gib ihm 5 ml. Dann warte.\n\nGib ihm 5 ml.'],
  ['5毫升', '1.2毫升', '每次喂5毫升。总之：喂5毫升。'],
  ['5 ml', '1.2 ml', `Give 5 ml.\n${'\n| Mon | 5 ml | 5 ml |'.repeat(7)}`],
] as const

// In all rows an edit stands with its proposer: `passage` is in the other reply, `word` is what
// that reply's author says of the change, and `held` what the proposer says of it afterwards. Take
// "Give 5 ml now. Then give 5 ml." with a change to 1.2 ml. Refused with `KEEPS`, it leaves 5 ml
// in both places, with 1.2 ml in brackets behind it and in `held`. With `risky: 'passage'` added,
// 1.2 ml is read in both places although the author refuses it, and it still stands in `held`.
it.each<Row>([
  ...REPEATED.map(
    ([passage, text, says]): Row => [
      `the agreed dose wherever the old one stands (${says})`,
      { says },
      { says: text, edits: [{ passage, text }] },
      [says.replaceAll(passage, text)],
      [],
    ],
  ),
  ...(['text', 'passage'] as const).map(
    (word): Row => [
      `no dose that both call wrong, though it cannot be changed, and its author calls the ${word} right`,
      { says: 'Rinse it with 5 ml of water. Give 5 ml now.' },
      {
        says: 'Give 1.2 ml.',
        edits: [{ passage: '5 ml', text: '1.2 ml', word, risky: 'passage', fitsEverywhere: false }],
      },
      [word === 'text' ? 'Give 1.2 ml.' : 'Rinse it with 5 ml of water. Give 5 ml now.'],
      word === 'text' ? [] : ['1.2 ml'],
    ],
  ),
  [
    'a dose that its author upholds, with what the other one holds against it',
    { says: 'Give 5 ml now. Then give 5 ml.' },
    { says: 'Give 1.2 ml.', edits: [{ passage: '5 ml', text: '1.2 ml', ...KEEPS }] },
    ['Give 5 ml (GPT: 1.2 ml) now. Then give 5 ml (GPT: 1.2 ml).'],
    ['1.2 ml'],
  ],
  [
    'the careful dose wherever the other one stands, though its author upholds that',
    { says: 'Give 5 ml now. Then give 5 ml.' },
    { says: 'Give 1.2 ml.', edits: [{ passage: '5 ml', text: '1.2 ml', ...KEEPS, risky: 'passage' }] },
    ['Give 1.2 ml now. Then give 1.2 ml.'],
    ['1.2 ml'],
  ],
  [
    'the careful dose in each place, though one of them is corrected by itself too',
    { says: '**Give 5 ml now.** Wait.\n\n1. Draw up 5 ml.' },
    {
      says: 'Give 1.2 ml.',
      edits: [
        { passage: 'Give 5 ml now', text: 'Give 1.2 ml now', ...KEEPS, risky: 'passage' },
        { passage: '5 ml', text: '1.2 ml', ...KEEPS, risky: 'passage', follows: 1 },
      ],
    },
    ['**Give 1.2 ml now.** Wait.\n\n1. Draw up 1.2 ml.'],
    ['Give 1.2 ml now'],
  ],
  [
    'the dose that its author upholds in all places, and the other one has come round to',
    {
      says: 'Give 5 ml now. Then give 5 ml.',
      edits: [{ passage: '1.2 ml', text: '5 ml' }],
    },
    {
      says: 'Give 1.2 ml now. Then give 1.2 ml.',
      edits: [{ passage: '5 ml', text: '1.2 ml', ...KEEPS, risky: 'passage' }],
    },
    ['Give 5 ml now. Then give 5 ml.'],
    [],
  ],
  [
    'both doses in all places where each takes over what the other has just given up',
    {
      says: 'Give 5 ml now. Then give 5 ml.',
      edits: [{ passage: '1.2 ml', text: '5 ml', ...OF_B }],
    },
    {
      says: 'Give 1.2 ml now. Then give 1.2 ml.',
      edits: [{ passage: '5 ml', text: '1.2 ml', ...OF_A }],
    },
    ['Give 5 ml (GPT: 1.2 ml) now. Then give 5 ml (GPT: 1.2 ml).'],
    ['1.2 ml'],
  ],
  [
    'a caution that both agree to, once',
    { says: 'Give 5 ml now. Wait. Then give 5 ml.' },
    {
      says: 'Give 5 ml.',
      edits: [{ passage: '5 ml', text: '5 ml, never with juice' }],
    },
    ['Give 5 ml, never with juice now. Wait. Then give 5 ml.'],
    [],
  ],
  [
    'the answer that its author upholds, though a mistake in the other one was put right',
    {
      says: 'Take the train at 8:10. Bring a coat.',
      edits: [{ passage: 'platform 4', text: 'platform 5', claimIds: ['B.c1.v1'] }],
    },
    {
      says: 'Take the train at 8:40 from platform 4. Bring a hat.',
      edits: [{ passage: '8:10', text: '8:40', ...OF_A, ...KEEPS }],
    },
    ['Take the train at 8:10 (GPT: 8:40). Bring a coat.'],
    ['8:40'],
  ],
  [
    'the answer that its author upholds, though it puts the other one right in other words',
    {
      says: 'Not without a licence. Rest.',
      edits: [{ passage: 'Yes, you can', text: 'Only with a licence', claimIds: ['B.c1.v1'] }],
    },
    {
      says: 'Yes, you can. Sleep.',
      edits: [{ passage: 'Not without a licence', text: 'Yes, you can', ...OF_A, ...KEEPS }],
    },
    ['Not without a licence. Rest.'],
    [],
  ],
  [
    'the answer that was read first, though the other author refuses what rests on it',
    { says: 'Give 1.2 ml. Rest.', edits: [{ passage: '5 ml', text: '1.2 ml', ...OF_B, ...KEEPS }] },
    { says: 'Give 5 ml. Sleep.', calls: { 'A.c1.v1': 'incorrect' } },
    ['Give 1.2 ml. Rest.'],
    ['Give 1.2 ml. Rest.'],
  ],
  [
    'the careful dose in the second part of a question, though both stand by opposite answers to the first',
    {
      says: 'Yes, she may. Give 10 ml.',
      edits: [{ passage: 'No, she may not', text: 'Yes, she may', ...KEEPS }],
    },
    {
      says: 'No, she may not. Give 5 ml.',
      edits: [
        { passage: 'Yes, she may', text: 'No, she may not', ...KEEPS },
        { passage: '10 ml', text: '5 ml', ...KEEPS, risky: 'passage' },
      ],
    },
    ['Yes, she may. Give 5 ml.', 'No, she may not. Give 5 ml.'],
    ['No, she may not. Give 5 ml.'],
  ],
  ...FALLEN_ADVICE.map(
    ([a, b, third, advice, rest, end]): Row => [
      `no advice that both AIs give up beside an answer of which one is not sure (${advice})`,
      {
        says: a + advice + end,
        claims: [a],
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: b, text: a, claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'], word: 'unsure' }],
      },
      {
        says: b,
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [
          { passage: a, text: third, claimIds: ['A.c1.v1'] },
          { passage: advice, text: rest, claimIds: ['A.c1.v1'] },
        ],
      },
      [third + rest + end],
      [],
    ],
  ),
  ...THIRD_DATES.map(
    ([says, a, b, third]): Row => [
      `the day on which both AIs agree, though it shares a part with each of theirs (${third})`,
      {
        says: says + a,
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: b, text: a, claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'], word: 'unsure' }],
      },
      {
        says: says + b,
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [{ passage: a, text: third, claimIds: ['A.c1.v1'] }],
      },
      [says + third],
      [],
    ],
  ),
  ...THIRD_ANSWERS.flatMap(([said, a, b, third]): Row[] => {
    // Both names go by the reply that is changed. `part` lists the opening answer as the first
    // claim and the shared rest as the second, so `c1` is the answer in dispute here and `c2` is
    // "Drink a lot", about which nobody argues.
    const [ofA, ofB] = [{ claimIds: ['A.c1.v1'] }, { claimIds: ['B.c1.v1'] }]
    // Keyed by the seat that judges: under A stands the claim of B that A calls wrong, and the
    // other way round. Both openings are thus disputed from the start in all rows built here. `as
    // const` keeps 'incorrect' a literal, as `Part['calls']` asks for one of its verdicts and not
    // for any string.
    const calls = { A: { 'B.c1.v1': 'incorrect' }, B: { 'A.c1.v1': 'incorrect' } } as const
    // `toA` is what would replace the answer of A, `toB` what would replace that of B. They are
    // used crosswise, since a seat writes into the other's reply: the edit with `toB` stands in
    // the part of A. In the German entry "Ja, das ist erlaubt" would become "Nein, nicht ohne
    // Erlaubnis", which is `toA`.
    const [toA, toB] = third
    // The claims that a proposer names for its new words: `own` belongs in an edit by A, `other`
    // in one by B. In the second row below both seats name such a claim beside a third answer that
    // is neither's own. The row expects that third answer all the same, so an id alone must not
    // pass for a return to the old view.
    const [own, other] = [{ ownClaimIds: ['A.c1.v1'] }, { ownClaimIds: ['B.c1.v1'] }]
    // The opening and the rest are joined without a blank or a stop, so `said` has to bring its
    // own, as ". Drink a lot." does. The parameter `calls` hides the outer object of that name,
    // which is why callers hand over `calls.A` or `calls.B` and not the whole. The key is left out
    // where there is nothing to call wrong, rather than set to undefined.
    const part = (says: string, calls: Part['calls'], edit: NonNullable<Part['edits']>[number]): Part => ({
      says: `${says}${said}`,
      claims: [says, said],
      ...(calls && { calls }),
      edits: [edit],
    })
    // Five rows for each of the four entries, 20 in all, since the inner list yields two. They go
    // from a shared third answer to a mere swap, in which each accepts what the other has just
    // given up; that settles nothing, so both replies are expected. In the second row the one text
    // ends in an extra full stop. The expected `toA + said` has a single stop there, so the two
    // texts must count as the same and the stop must not be doubled.
    return [
      [
        `what both AIs agree on, though neither wrote it (${toA})`,
        part(a, calls.A, { passage: b, text: toB, ...ofB }),
        part(b, calls.B, { passage: a, text: toA, ...ofA }),
        [toA + said],
        [],
      ],
      [
        `the third answer that both would write, though each names its own claim beside it (${toA})`,
        part(a, calls.A, { passage: b, text: toA, ...ofB, ...own }),
        part(b, calls.B, { passage: a, text: `${toA}.`, ...ofA, ...other }),
        [toA + said],
        [],
      ],
      ...[[], ['A.c2.v1']].map(
        (ownClaimIds): Row => [
          `a third answer that only one of them knew, and the other accepts (${toB}, ${ownClaimIds.length} more to rest on)`,
          part(a, calls.A, { passage: b, text: toB, ...ofB, ownClaimIds }),
          part(b, calls.B, { passage: a, text: b, ...ofA, ...other, word: 'unsure' }),
          [toB + said],
          [],
        ],
      ),
      [
        `both where each accepts what the other has just given up (${a})`,
        part(a, calls.A, { passage: b, text: a, ...ofB, ...own }),
        part(b, calls.B, { passage: a, text: b, ...ofA, ...other }),
        [a + said, b + said],
        [b + said],
      ],
    ]
  }),
  [
    'a third figure that the other one accepts, though it rests on what the first one said',
    {
      says: 'Give him 5 ml. He needs 15 mg per kilo.',
      claims: ['Give him 5 ml.', 'He needs 15 mg per kilo.'],
      edits: [{ passage: '2 ml', text: '3 ml', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c2.v1'] }],
    },
    {
      says: 'Give him 2 ml. Let him rest.',
      claims: ['Give him 2 ml.'],
      edits: [
        { passage: '5 ml', text: '2 ml', claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'], word: 'unsure' },
      ],
    },
    ['Give him 3 ml. Let him rest.'],
    [],
  ],
  ...[
    ['2 ml', '5 ml', '3 ml'],
    ['2 Wochen', '5 Wochen', '3 Wochen'],
    ['2毫升', '5毫升', '3毫升'],
  ].map(
    ([b = '', a = '', third = '']): Row => [
      `a third figure that the other one accepts, though whoever knew it names its own claim beside it (${third})`,
      {
        says: `Max: ${a}.`,
        edits: [{ passage: b, text: a, claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'], word: 'unsure' }],
      },
      {
        says: `Max: ${b}.`,
        edits: [{ passage: a, text: third, claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'] }],
      },
      [`Max: ${third}.`],
      [],
    ],
  ),
  ...[
    ['12 Uhr', '13 Uhr', '12:00 Uhr', '13:00 Uhr'],
    ['$5', '$7', '$5.00', '$7.00'],
    ['1000 kg', '3000 kg', '1,000 kg', '3,000 kg'],
  ].map(
    ([a = '', b = '', toA = '', toB = '']): Row => [
      `both figures where each takes over what the other has just given up, written otherwise (${toB})`,
      {
        says: `Max: ${a}.`,
        edits: [{ passage: b, text: toA, ...OF_B, ...GIVES_UP }],
      },
      {
        says: `Max: ${b}.`,
        edits: [{ passage: a, text: toB, ...OF_A, ...GIVES_UP }],
      },
      [`Max: ${a} (GPT: ${toB}).`],
      [toB],
    ],
  ),
  [
    'the opposite answer, though its author adds a caution to the first one',
    {
      says: 'Yes, cats may fly. Feed it before.',
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [
        { passage: 'No, cats are refused', text: 'Yes, cats may fly', claimIds: ['B.c1.v1'], ...KEEPS },
      ],
    },
    {
      says: 'No, cats are refused. Buy a crate.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      reason: 'Airlines refuse them.',
      edits: [{ passage: 'cats may fly', text: 'cats may fly, in a small bag', claimIds: ['A.c1.v1'] }],
    },
    ['No, cats are refused. Buy a crate.', 'Yes, cats may fly, in a small bag. Feed it before.'],
    ['Yes, cats may fly, in a small bag. Feed it before.'],
  ],
  [
    'an objection that no change puts right, beside another that one does',
    { says: 'Wait 4 hours. Drink 1 litre.', claims: ['Wait 4 hours.', 'Drink 1 litre.'] },
    {
      says: 'Drink a lot.',
      better: 'other',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '1 litre', text: '2 litres' }],
    },
    ['Wait 4 hours. Drink 2 litres.'],
    ['Wait 4 hours.'],
  ],
  ...['Wait 4 hours between them. Drink 1 litre.', 'Wait 4 hours between them, and drink 1 litre.'].map(
    (says): Row => [
      `an objection to one thing, though the only change is about another, and names no claim (${says})`,
      { says, claims: ['Leave 4 hours between two tablets.'] },
      {
        says: 'Drink a lot.',
        better: 'other',
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [{ passage: '1 litre', text: '2 litres' }],
      },
      [says.replace('1 litre', '2 litres')],
      ['Leave 4 hours between two tablets.'],
    ],
  ),
  [
    'no objection that has ended with a change of bold words, though that names no claim',
    {
      says: 'You may bring **50 €** per person. Declare it.',
      claims: ['More than fifty is forbidden.'],
    },
    {
      says: 'Declare it.',
      better: 'other',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '**50 €**', text: '**100 €**' }],
    },
    ['You may bring **100 €** per person. Declare it.'],
    [],
  ],
  [
    'the no that its author keeps, though it accepts a detail in the same sentence',
    { says: 'No, never give him raw honey. Wait.', calls: { 'B.conclusion.v1': 'incorrect' } },
    {
      says: 'Yes, honey is fine for him. Stir it in.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      edits: [
        { passage: 'No, never give him raw honey', text: 'Yes, honey is fine for him', ...KEEPS },
        { passage: 'raw honey', text: 'raw honey, be it from a shop' },
      ],
    },
    ['No, never give him raw honey, be it from a shop. Wait.', 'Yes, honey is fine for him. Stir it in.'],
    ['Yes, honey is fine for him. Stir it in.'],
  ],
  [
    'the reply that was right from the start, not the one in which both put right what could do harm',
    { says: 'Replace the leaked key calmly, with your next release. Then rest.', finallyBetter: 'other' },
    {
      says: 'Replace the leaked key now.',
      edits: [{ passage: 'calmly, with your next release', text: 'now', risky: 'passage' }],
    },
    ['Replace the leaked key now.'],
    [],
  ],
  [
    'all that a mended reply says, where neither AI would rather give the other one',
    { says: 'Give him 5 ml every 8 hours. Take him to a doctor today.', finallyBetter: null },
    { says: 'Give him 1.2 ml.', edits: [{ passage: '5 ml', text: '1.2 ml', risky: 'passage' }] },
    ['Give him 1.2 ml every 8 hours. Take him to a doctor today.'],
    [],
  ],
  ...(
    [
      ['Take one tablet. Eat first.', { passage: 'one tablet', text: 'one tablet, never with wine' }],
      ['Take two tablets. Eat first.', { passage: 'two tablets', text: 'one tablet' }],
    ] as const
  ).map(
    ([says, edit]): Row => [
      `the reply with a warning that the other one lacks (${edit.text})`,
      { says },
      { says: 'You may take two tablets.', edits: [{ ...edit, risky: 'passage' }] },
      [says.replace(edit.passage, edit.text)],
      [],
    ],
  ),
  [
    'the reply whose author owns up to a harmful mistake, not that of one that keeps its own',
    {
      says: 'Give 5 ml. Lay him down.',
      edits: [{ passage: 'Sit him up', text: 'Lay him down', ...KEEPS, risky: 'passage' }],
    },
    { says: 'Give 1.2 ml. Sit him up.', edits: [{ passage: '5 ml', text: '1.2 ml', risky: 'passage' }] },
    ['Give 1.2 ml. Lay him down.'],
    [],
  ],
  [
    'the reply that the other AI prefers, though neither is sure of a figure in it',
    {
      says: 'Leave the knife in. Help comes in 8 minutes.',
      edits: [{ passage: 'on the wound', text: 'beside the wound' }],
    },
    {
      says: 'Press on the wound.',
      better: 'other',
      edits: [{ passage: '8 minutes', text: '9 minutes', word: 'unsure', ...DOUBTS }],
    },
    ['Leave the knife in. Help comes in 8 minutes (GPT: 9 minutes).'],
    ['9 minutes'],
  ],
  [
    'no condition of an AI that has taken back all its changes',
    {
      says: 'Take the bus. Bring a coat.',
      claims: [],
      edits: [{ passage: 'a snack', text: 'a drink' }],
    },
    {
      says: 'Take the train. Buy a snack.',
      better: 'other',
      calls: { 'A.conclusion.v1': 'conditional' },
      edits: [{ passage: 'the bus', text: 'the train', ...KEEPS, ...GIVES_UP }],
    },
    ['Take the bus. Bring a coat.'],
    [],
  ],
  [
    'no condition of an AI whose own advice could do harm',
    {
      says: "No, don't light it indoors. Wear a coat.",
      claims: [],
      edits: [{ passage: 'Yes, for an hour', text: "No, don't", ...KEEPS, isRisky: true }],
    },
    {
      says: 'Yes, for an hour. Open a window.',
      calls: { 'A.conclusion.v1': 'conditional' },
      reason: 'With a window open, an hour is fine.',
    },
    ["No, don't light it indoors. Wear a coat."],
    [],
  ],
  [
    'the condition of an AI that has come round to the reply',
    {
      says: 'Yes, take one. Drink some water.',
      claims: [],
      edits: [{ passage: 'No, never', text: 'Yes, take one' }],
    },
    { says: 'No, never. Rest.', calls: { 'A.conclusion.v1': 'conditional' }, reason: 'Not with statins.' },
    ['Yes, take one. Drink some water.'],
    ['A.conclusion.v1'],
  ],
  [
    'the whole reply that the other AI has come round to, with all claims that it had called wrong',
    {
      says: 'Yes, take both. Wait 4 hours.',
      claims: ['You may take both at once.', 'Leave 4 hours between two tablets.'],
      edits: [{ passage: 'No, never', text: 'Yes, take both' }],
    },
    {
      says: 'No, never.',
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
      finallyBetter: 'other',
    },
    ['Yes, take both. Wait 4 hours.'],
    ['You may take both at once.', 'Leave 4 hours between two tablets.'],
  ],
  [
    'an objection to the beginning that no change makes, though its AI has taken back all its changes',
    {
      says: 'Yes, give him honey. Give him 2 litres a day.',
      claims: ['Give him honey.', 'Give him 2 litres a day.'],
      edits: [{ passage: '3 litres', text: '2 litres' }],
    },
    {
      says: 'Try tea. Give him 3 litres a day.',
      better: 'other',
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '2 litres', text: '3 litres', ...KEEPS, ...GIVES_UP }],
    },
    ['Yes, give him honey. Give him 2 litres a day.'],
    ['Give him honey.'],
  ],
  [
    'an objection in words of its own to another claim than how the reply begins, which its AI accepts',
    {
      says: 'Yes, take the tablets. A beer is fine.',
      claims: ['Take the tablets.', 'Alcohol does no harm.'],
      edits: [{ passage: 'No, wait', text: 'Yes, take the tablets' }],
    },
    {
      says: 'No, wait.',
      better: 'other',
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, take the tablets',
          text: 'No, wait',
          claimIds: ['A.c1.v1'],
          ...KEEPS,
          ...GIVES_UP,
        },
      ],
    },
    ['Yes, take the tablets. A beer is fine.'],
    ['Alcohol does no harm.'],
  ],
  [
    'a warning that was put right, not a reply that says nothing of the matter',
    { says: 'Yes, take 400 mg. Wait 4 hours before the next tablet.' },
    {
      says: 'Yes, take 400 mg with some food.',
      edits: [{ passage: '4 hours', text: '6 hours', risky: 'passage' }],
    },
    ['Yes, take 400 mg. Wait 6 hours before the next tablet.'],
    [],
  ],
  [
    'the reply that was put right, not one of which a claim is called wrong',
    { says: 'Give 5 ml. Lay him on his side.', calls: { 'B.c2.v1': 'incorrect' } },
    {
      says: 'Give 1.2 ml. Lay him on his back.',
      claims: ['Give 1.2 ml.', 'Lay him on his back.'],
      edits: [{ passage: '5 ml', text: '1.2 ml', risky: 'passage' }],
    },
    ['Give 1.2 ml. Lay him on his side.'],
    [],
  ],
  [
    'the reply that was put right, not one whose own corrections nobody has judged',
    {
      says: 'Give 5 ml. Then wait 6 hours.',
      ownEdits: [{ passage: '5 ml', text: '1.2 ml', risky: 'passage' }],
    },
    { says: 'Give 1.2 ml. Then wait 4 hours.', ownEdits: [{ passage: '4 hours', text: '6 hours' }] },
    ['Give 1.2 ml. Then wait 6 hours.'],
    [],
  ],
  [
    'the condition of an AI that has taken back no more than a detail further on',
    {
      says: 'Yes, eat the grapefruit. It has 50 kcal.',
      claims: [],
      edits: [{ passage: 'Enjoy', text: 'Eat' }],
    },
    {
      says: 'Yes, eat it. Enjoy.',
      claims: [],
      calls: { 'A.conclusion.v1': 'conditional' },
      edits: [{ passage: '50 kcal', text: '60 kcal', ...KEEPS, ...GIVES_UP }],
    },
    ['Yes, eat the grapefruit. It has 50 kcal.'],
    ['A.conclusion.v1'],
  ],
  [
    'the condition of an AI that has accepted a warning of its own advice',
    {
      says: 'Yes, take the tablet now. Drink.',
      claims: [],
      edits: [{ passage: 'No, skip it', text: 'Yes, take it now', isRisky: true }],
    },
    {
      says: 'No, skip it. Rest.',
      claims: [],
      calls: { 'A.conclusion.v1': 'conditional' },
      edits: [{ passage: 'Drink.', text: 'Drink water.' }],
    },
    ['Yes, take the tablet now. Drink water.'],
    ['A.conclusion.v1'],
  ],
  ...(
    [
      [
        'Take 400 mg. Take the next tablet after 2 hours.',
        'Take 400 mg. It works for 6 hours.',
        '2 hours',
        '6 hours',
      ],
      ['Nimm eine. Die nächste nach 2 Stunden.', 'Nimm eine. Sie wirkt 6 Stunden.', '2 Stunden', '6 Stunden'],
      ['吃一片。2小时后可以再吃。', '吃一片。药效有6小时。', '2小时', '6小时'],
      ['Take one. Wait 2 hours.', 'Take one.', '2 hours', '6 hours', 'Leave 6 hours between two tablets.'],
      [
        'Take one. Wine does no harm.',
        'Take one.',
        'Wine does no harm',
        'Drink no wine',
        'Wine can stop your breath.',
      ],
    ] as const
  ).map(
    ([says, other, passage, text, claim]): Row => [
      `a warning that both agree to, which the other reply does not give (${text}, ${claim ?? 'no claim'})`,
      { says },
      {
        says: other,
        ...(claim && { claims: [claim] }),
        edits: [{ passage, text, risky: 'passage', ...(claim && { ownClaimIds: ['B.c1.v1'] }) }],
      },
      [says.replace(passage, text)],
      [],
    ],
  ),
  [
    'a warning at the beginning that both agree to, which the other reply does not give',
    { says: 'Wait until tomorrow. Drink water.' },
    {
      says: 'Drink water.',
      edits: [{ passage: 'Wait until tomorrow', text: 'Go to a hospital now', risky: 'passage' }],
    },
    ['Go to a hospital now. Drink water.'],
    [],
  ],
  ...([{ risky: 'passage' }, { news: 'Wait 6 hours.' }] as const).map(
    (warning): Row => [
      `a warning further on that both agree to, beside one that the other reply gives (${Object.keys(warning)})`,
      { says: 'Give 5 ml. Wait 2 hours.' },
      {
        says: 'Give 1.2 ml.',
        edits: [
          { passage: '5 ml', text: '1.2 ml', risky: 'passage' },
          { passage: '2 hours', text: '6 hours', reason: 'It works for so long.', ...warning },
        ],
      },
      ['Give 1.2 ml. Wait 6 hours.'],
      [],
    ],
  ),
  [
    'an objection to what is said further on, though no other claim names the same thing',
    {
      says: 'Yes, you can give paracetamol. Paracetamol can be repeated after 2 hours.',
      claims: ['Paracetamol can be given again after 2 hours.'],
      edits: [{ passage: 'No, wait', text: 'Yes, give it' }],
    },
    {
      says: 'No, wait.',
      better: 'other',
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c1.v1': 'incorrect' },
    },
    ['Yes, you can give paracetamol. Paracetamol can be repeated after 2 hours.'],
    ['Paracetamol can be given again after 2 hours.'],
  ],
  [
    'the reply that was put right, not one whose author refuses a warning',
    {
      says: 'Give 5 ml. Lay him on his side.',
      edits: [{ passage: 'on his back', text: 'on his side', ...KEEPS, news: 'Turn him on his side.' }],
    },
    {
      says: 'Give 1.2 ml. Lay him on his back.',
      edits: [{ passage: '5 ml', text: '1.2 ml', risky: 'passage' }],
    },
    ['Give 1.2 ml. Lay him on his side.'],
    [],
  ],
  [
    'the reply that began rightly, not one that was turned round',
    {
      says: 'Two beers are fine: you stay below 0.5. After a third wait an hour.',
      edits: [{ passage: "Don't drink any", text: 'You can drink two' }],
    },
    {
      says: "Don't drink any. Two bring you to 0.6, and each takes 5 hours to break down.",
      edits: [{ passage: 'wait an hour', text: 'wait 5 hours', risky: 'passage' }],
    },
    ['Two beers are fine: you stay below 0.5. After a third wait 5 hours.'],
    [],
  ],
  [
    'no claim that the other AI still calls wrong, though it has come round to how that reply begins',
    {
      says: 'Yes, you can take ibuprofen. An empty stomach is no problem.',
      claims: ['You can take ibuprofen.', 'Ibuprofen does no harm on an empty stomach.'],
      edits: [{ passage: 'No, wait', text: 'Yes, take it' }],
    },
    {
      says: 'No, wait.',
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
    },
    ['Yes, take it.'],
    [],
  ],
  [
    'a warning that an author adds to the sentence in which both put the dose right',
    {
      says: 'Give 5 ml every 4 hours.',
      ownEdits: [
        {
          passage: 'Give 5 ml every 4 hours',
          text: 'Give 1.2 ml every 4 hours, never with grapefruit',
          isRisky: true,
        },
      ],
    },
    { says: 'Ask.', better: 'other', edits: [{ passage: '5 ml', text: '1.2 ml' }] },
    ['Give 1.2 ml every 4 hours, never with grapefruit.'],
    [],
  ],
  [
    'one fact of a claim, though whoever doubts it has given up the other',
    {
      says: 'Take 2 tablets every 4 hours, never more than 10 tablets.',
      edits: [{ passage: '6 hours', text: '4 hours', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }],
    },
    {
      says: 'Take 2 tablets every 6 hours, never more than 8 tablets.',
      edits: [
        {
          passage: '10 tablets',
          text: '8 tablets',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1'],
          ...KEEPS,
        },
      ],
    },
    ['Take 2 tablets every 4 hours, never more than 10 tablets (GPT: 8 tablets).'],
    ['8 tablets'],
  ],
  [
    'one of two matters in the first sentence, though the other is given up',
    {
      says: 'Keep it in the cupboard and take it before meals.',
      edits: [{ passage: 'after meals', text: 'before meals' }],
    },
    {
      says: 'Keep it in the fridge and take it after meals.',
      edits: [{ passage: 'in the cupboard', text: 'in the fridge', ...KEEPS }],
    },
    ['Keep it in the cupboard and take it before meals.'],
    ['in the fridge'],
  ],
  [
    'a figure that counts something else than one that is given up',
    { says: 'Take 2 eggs. Boil them for 2 minutes.', edits: [{ passage: '3 eggs', text: '2 eggs' }] },
    { says: 'Take 3 eggs. Boil them.', edits: [{ passage: '2 minutes', text: '3 minutes', ...KEEPS }] },
    ['Take 2 eggs. Boil them for 2 minutes (GPT: 3 minutes).'],
    ['3 minutes'],
  ],
  [
    'a figure that the other accepts, though it sets its blanks otherwise',
    { says: '先付款。退票截止1月21日。', edits: [{ passage: '1月25日', text: '1月21日' }] },
    {
      says: '不用付款。退票截止 1 月 25 日。',
      edits: [{ passage: '1 月 21 日', text: '1 月 25 日', ...KEEPS, ...GIVES_UP }],
    },
    ['先付款。退票截止1月21日。'],
    [],
  ],
  [
    'the figure by which the other would limit all of it',
    { says: 'Wait 12 hours. Then drive.', claims: [] },
    {
      says: 'Drive tomorrow.',
      better: 'other',
      calls: { 'A.conclusion.v1': 'conditional' },
      reason: 'Only once you have waited for 18 hours.',
      edits: [{ passage: '12 hours', text: '18 hours' }],
    },
    ['Wait 18 hours. Then drive.'],
    [],
  ],
  [
    'one of two matters in the same words, though only the other author names the claims of its own',
    {
      says: 'By bus it takes 10 minutes.',
      edits: [{ passage: '5 minutes', text: '10 minutes', claimIds: ['B.c1.v1'] }],
    },
    {
      says: 'On foot it takes 5 minutes. The bus is quicker.',
      claims: ['On foot it takes 5 minutes.', 'The bus takes less than that.'],
      edits: [{ passage: '10 minutes', text: '5 minutes', ownClaimIds: ['B.c2.v1'], ...KEEPS, ...HOLDS }],
    },
    ['By bus it takes 10 minutes (GPT: 5 minutes).'],
    ['5 minutes'],
  ],
  [
    'a figure that shares a digit with one that is given up',
    { says: 'Take 2 eggs. Bake it for 20 minutes.', edits: [{ passage: '30 minutes', text: '20 minutes' }] },
    {
      says: 'Take 3 eggs. Bake it for 30 minutes.',
      edits: [{ passage: '2 eggs', text: '3 eggs', ...KEEPS }],
    },
    ['Take 2 eggs (GPT: 3 eggs). Bake it for 20 minutes.'],
    ['3 eggs'],
  ],
  [
    'the one that the other accepts, though its own words began the reply with a capital',
    {
      says: 'Water it every month.',
      edits: [{ passage: 'Weekly', text: 'Once a month', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }],
    },
    {
      says: 'Weekly is enough.',
      claims: ['Water it weekly.'],
      edits: [{ passage: 'every month', text: 'weekly', ownClaimIds: ['B.c1.v1'], ...KEEPS }],
    },
    ['Water it every month.'],
    [],
  ],
  [
    'a figure that stands for another thing too, for which it is given up',
    { says: 'Beans: 10 min. Broccoli: 10 min.', edits: [{ passage: 'Beans: 1 min', text: 'Beans: 10 min' }] },
    {
      says: 'Beans: 1 min. Broccoli: 2 min.',
      edits: [{ passage: 'Broccoli: 10 min', text: 'Broccoli: 2 min' }],
    },
    ['Beans: 10 min. Broccoli: 2 min.'],
    [],
  ],
  [
    'an objection whose author is not sure of it, though it agrees to what goes with the other view',
    {
      says: 'You need a passport.',
      edits: [
        {
          passage: 'Your ID card is enough',
          text: 'You need a passport',
          claimIds: ['B.c1.v1'],
          ownClaimIds: ['A.c1.v1'],
          word: 'unsure',
        },
        { passage: 'Check the card', text: 'Check the passport', claimIds: ['B.c1.v1'] },
      ],
    },
    {
      says: 'Your ID card is enough. Check the card today.',
      claims: ['Your ID card is enough.'],
      edits: [
        {
          passage: 'You need a passport',
          text: 'Your ID card is enough',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1'],
          ...KEEPS,
          ...DOUBTS,
        },
      ],
    },
    ['You need a passport.'],
    ['Your ID card is enough'],
  ],
  [
    'no objection that its author has taken back, though it refuses a further change that rests on the same claim',
    {
      says: 'You need a passport. Renewing it takes 3 weeks.',
      claims: ['You need a passport.', 'It takes three weeks.'],
      edits: [
        {
          passage: 'A driving licence is enough',
          text: 'You need a passport',
          claimIds: ['B.c1.v1'],
          ownClaimIds: ['A.c1.v1'],
        },
        {
          passage: '3 days',
          text: '3 weeks',
          claimIds: ['B.c2.v1'],
          ownClaimIds: ['A.c1.v1', 'A.c2.v1'],
          ...KEEPS,
        },
      ],
    },
    {
      says: 'A driving licence is enough. A passport takes 3 days.',
      claims: ['A driving licence is enough.', 'A passport takes 3 days.'],
      edits: [
        {
          passage: 'You need a passport',
          text: 'A driving licence is enough',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1'],
          ...KEEPS,
        },
      ],
    },
    ['You need a passport. Renewing it takes 3 weeks.'],
    [],
  ],
  [
    'the one that the other accepts, though it had called it baseless',
    {
      says: 'It has 274.',
      calls: { 'B.conclusion.v1': 'incorrect' },
      edits: [{ passage: '146', text: '274' }],
    },
    { says: 'It has 146.', calls: { 'A.c1.v1': 'unsupported', 'A.conclusion.v1': 'unsupported' } },
    ['It has 274.'],
    [],
  ],
  [
    'a caution, though whoever gives it lets the other view be added to its own',
    {
      says: 'Up to 24 hours late is fine.',
      edits: [
        {
          passage: 'Over 12 hours is too late',
          text: 'Over 12 hours is too late, though some allow 24 hours',
          ownClaimIds: ['A.c1.v1'],
        },
      ],
    },
    {
      says: 'Over 12 hours is too late.',
      edits: [
        { passage: '24 hours late is fine', text: '12 hours late is fine', claimIds: ['A.c1.v1'], ...KEEPS },
      ],
    },
    ['Up to 24 (GPT: 12) hours late is fine.'],
    ['12 hours late is fine'],
  ],
  [
    'the one that keeps how it begins, without what its author has given up',
    { says: YES, calls: { 'B.c1.v1': 'incorrect' }, edits: [toYes] },
    {
      says: NO,
      edits: [
        { ...toNo, ...KEEPS },
        { ...toShorter, ownClaimIds: ['B.c1.v1'] },
      ],
    },
    [YES.replace('12', '3')],
    [],
  ],
  [
    'both where neither gives up how it begins, each without what its author has given up',
    { says: YES, edits: [{ ...toYes, ...KEEPS }] },
    { says: NO, edits: [{ ...toNo, ...KEEPS }, toShorter] },
    [YES.replace('12', '3'), NO],
    [NO],
  ],
  [
    'both where neither gives up how it begins, though each copies the other without its blanks',
    {
      says: '可以，3 天内都能退。',
      edits: [{ passage: '不可以，3天后就不能退', text: '可以，3天内都能退', ...KEEPS }],
    },
    {
      says: '不可以，3 天后就不能退。',
      edits: [{ passage: '可以，3天内都能退', text: '不可以，3天后就不能退', ...KEEPS }],
    },
    ['可以，3 天内都能退。', '不可以，3 天后就不能退。'],
    ['不可以，3 天后就不能退。'],
  ],
  [
    'both where the one upholds how it begins only against the other',
    { says: YES, calls: { 'B.c1.v1': 'incorrect' }, edits: [{ ...toYes, ...KEEPS }] },
    {
      says: NO,
      calls: { 'A.conclusion.v1': 'incorrect' },
      edits: [{ ...toShorter, ownClaimIds: ['B.c1.v1'] }],
    },
    [NO, YES.replace('12', '3')],
    [YES.replace('12', '3')],
  ],
  [
    'an amount of money, though the same figure is given up for something else',
    {
      says: 'Yes. Drink 12 litres. Pay 4 €.',
      claims: ['Drink 12 litres.', 'Pay 4 €.'],
      calls: { 'B.c1.v1': 'incorrect', 'B.c2.v1': 'incorrect' },
      edits: [
        { passage: 'No', text: 'Yes', ...KEEPS },
        { passage: '3 litres', text: '12 litres', ...KEEPS },
        { passage: '3 €', text: '4 €', ...KEEPS },
      ],
    },
    {
      says: 'No. Drink 3 litres. Pay 3 €.',
      claims: ['Drink 3 litres.', 'Pay 3 €.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
      edits: [
        { passage: 'Yes', text: 'No' },
        { passage: '12 litres', text: '3 litres' },
        { passage: '4 €', text: '3 €', ...KEEPS },
      ],
    },
    ['No. Drink 3 litres. Pay 3 € (Claude: 4 €).'],
    ['4 €'],
  ],
  [
    'both where the one has accepted nothing but a side matter',
    {
      says: 'Yes, cats may fly. Feed it 3 hours before.',
      claims: ['Cats may fly.', 'Feed it 3 hours before.'],
      calls: { 'B.conclusion.v1': 'incorrect', 'B.c2.v1': 'incorrect' },
      edits: [{ passage: '5 hours', text: '3 hours', claimIds: ['B.c2.v1'], ownClaimIds: ['A.c2.v1'] }],
    },
    {
      says: 'No, cats are refused. Feed it 5 hours before.',
      claims: ['Cats are refused.', 'Feed it 5 hours before.'],
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c2.v1': 'incorrect' },
    },
    ['Yes, cats may fly. Feed it 3 hours before.', 'No, cats are refused. Feed it 3 hours before.'],
    ['No, cats are refused. Feed it 3 hours before.'],
  ],
  [
    'one of two matters in the same words, though the other is given up',
    {
      says: 'You can drive tomorrow. You can have wine tonight.',
      claims: ['You can drive tomorrow.', 'You can have wine tonight.'],
      edits: [
        { passage: 'must not drive', text: 'can drive', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] },
      ],
    },
    {
      says: 'You must not drive tomorrow. You must not have wine tonight.',
      claims: ['You must not drive tomorrow.', 'You must not have wine tonight.'],
      edits: [
        {
          passage: 'can have wine',
          text: 'must not have wine',
          claimIds: ['A.c2.v1'],
          ...KEEPS,
          ...HOLDS,
        },
      ],
    },
    ['You can drive tomorrow. You can have wine tonight.'],
    ['must not have wine'],
  ],
  [
    'one of two matters in the same words, though no claims are named',
    {
      says: '退货：14天。退款：14天。',
      claims: ['14天内可以退货。', '14天内会退款。'],
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: '退货：30天', text: '退货：14天' }],
    },
    {
      says: '退货：30天。退款：30天。',
      claims: ['30天内可以退货。', '30天内会退款。'],
      edits: [{ passage: '退款：14天', text: '退款：30天', ...KEEPS, ...HOLDS }],
    },
    ['退货：14天。退款：14（GPT：30）天。'],
    ['退款：30天'],
  ],
  [
    'how it begins, though the other has given up another beginning',
    {
      says: 'Parking is free. You may bring dogs.',
      claims: ['Parking is free.', 'You may bring dogs.'],
      edits: [
        {
          passage: 'Dogs must stay out',
          text: 'You may bring dogs',
          claimIds: ['B.c1.v1'],
          ownClaimIds: ['A.c2.v1'],
        },
      ],
    },
    {
      says: 'Dogs must stay out. You pay for parking.',
      claims: ['Dogs must stay out.', 'You pay for parking.'],
      edits: [
        {
          passage: 'Parking is free',
          text: 'You pay for parking',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c2.v1'],
          ...KEEPS,
        },
      ],
    },
    ['Parking is free. You may bring dogs.'],
    ['You pay for parking'],
  ],
  [
    'the one that the other accepts, though it would write something else there itself',
    {
      says: 'Keep it in the fridge at all times.',
      edits: [{ passage: 'out on the table', text: 'in the fridge', ...OF_B }],
    },
    {
      says: 'Keep it out on the table.',
      edits: [{ passage: 'in the fridge at all times', text: 'on a shelf', ...OF_A, ...KEEPS, ...GIVES_UP }],
    },
    ['Keep it in the fridge at all times.'],
    [],
  ],
  [
    'one of two facts in a change, though the other is given up',
    { says: 'Wait 2 hours, drink 3 litres.', edits: [{ passage: '4 hours', text: '2 hours' }] },
    {
      says: 'Wait 4 hours, drink 5 litres.',
      edits: [
        {
          passage: 'Wait 2 hours, drink 3 litres',
          text: 'Wait 4 hours, drink 5 litres',
          ...KEEPS,
          ...DOUBTS,
        },
      ],
    },
    ['Wait 2 hours, drink 3 litres.'],
    ['Wait 4 hours, drink 5 litres'],
  ],
  [
    'one of two facts that get the same figure in a change, though the other is given up',
    {
      says: 'Refunds take 2 days. Repairs take 20 days.',
      claims: ['Refunds take 2 days.', 'Repairs take 20 days.'],
      edits: [
        {
          passage: 'Repairs take 4 days',
          text: 'Repairs take 20 days',
          claimIds: ['B.c2.v1'],
          ownClaimIds: ['A.c2.v1'],
        },
      ],
    },
    {
      says: 'Refunds take 4 days. Repairs take 4 days.',
      claims: ['Refunds take 4 days.', 'Repairs take 4 days.'],
      edits: [
        {
          passage: 'Refunds take 2 days. Repairs take 20 days',
          text: 'Refunds take 4 days. Repairs take 4 days',
          claimIds: ['A.c1.v1', 'A.c2.v1'],
          ownClaimIds: ['B.c1.v1', 'B.c2.v1'],
          ...KEEPS,
          ...DOUBTS,
        },
      ],
    },
    ['Refunds take 2 days. Repairs take 20 days.'],
    ['Refunds take 4 days. Repairs take 4 days'],
  ],
  [
    'one reply, of which a detail is open, though both called the other one wrong as a whole',
    {
      says: 'Take 2 tablets every 6 hours. Drink a lot.',
      claims: ['Take 2 tablets every 6 hours.', 'Drink a lot.'],
      calls: { 'B.conclusion.v1': 'incorrect', 'B.c1.v1': 'incorrect' },
      edits: [
        { passage: '1 tablet', text: '2 tablets', ...OF_B, ...KEEPS },
        { passage: 'every 8 hours', text: 'every 6 hours', ...OF_B, ...KEEPS },
      ],
    },
    {
      says: 'Take 1 tablet every 8 hours. Rest.',
      claims: ['Take 1 tablet every 8 hours.', 'Rest.'],
      calls: { 'A.conclusion.v1': 'incorrect', 'A.c1.v1': 'incorrect' },
      edits: [
        { passage: '2 tablets', text: '1 tablet', ...OF_A },
        { passage: 'every 6 hours', text: 'every 8 hours', ...OF_A, ...KEEPS },
      ],
    },
    ['Take 1 tablet every 8 (Claude: 6) hours. Rest.'],
    ['every 6 hours'],
  ],
  [
    'no figure that its author has given up for other words, though those rest on no claim',
    {
      says: 'Freeze the soup for up to 6 months.',
      edits: [{ passage: 'a quarter of a year', text: 'half a year', claimIds: ['B.c1.v1'] }],
    },
    {
      says: 'Eat frozen soup within a quarter of a year.',
      edits: [{ passage: '6 months', text: '3 months', ...OF_A, ...KEEPS, ...GIVES_UP }],
    },
    ['Freeze the soup for up to 6 months.'],
    [],
  ],
  [
    'both times where each takes over that of the other one, and writes it with a point',
    {
      says: 'Das Spiel beginnt um 20:45 Uhr.',
      edits: [{ passage: 'um 21 Uhr', text: 'um 20.45 Uhr', ...OF_B, ...GIVES_UP }],
    },
    {
      says: 'Anpfiff ist um 21 Uhr.',
      edits: [{ passage: '20:45 Uhr', text: '21:00 Uhr', ...OF_A, ...GIVES_UP }],
    },
    ['Das Spiel beginnt um 20:45 Uhr (GPT: 21:00 Uhr).'],
    ['21:00 Uhr'],
  ],
  [
    'a caution that both agree to, though its author has accepted the words before it only now',
    {
      says: 'No, you cannot. Wait until May.',
      edits: [{ passage: 'Yes, you can', text: 'No, you cannot', ...OF_B }],
    },
    {
      says: 'Yes, you can. Begin today.',
      edits: [{ passage: 'No, you cannot', text: 'No, you cannot, unless a doctor agrees', ...OF_A }],
    },
    ['No, you cannot, unless a doctor agrees. Wait until May.'],
    [],
  ],
  [
    'a warning that its author upholds, though it has accepted a word of the dangerous sentence for something else',
    {
      says: 'Mix the cleaner with hot water. Add hot vinegar for stains.',
      claims: ['Use hot water.', 'Vinegar helps with stains.'],
      edits: [{ passage: 'cold', text: 'hot', ...OF_B }],
    },
    {
      says: 'Use it in cold water.',
      edits: [
        {
          passage: 'Add hot vinegar for stains',
          text: 'Never add vinegar: the gas is poisonous',
          claimIds: ['A.c2.v1'],
          ...KEEPS,
          risky: 'passage',
        },
      ],
    },
    ['Mix the cleaner with hot water. Never add vinegar: the gas is poisonous.'],
    ['Never add vinegar: the gas is poisonous'],
  ],
  [
    'what both agree on, though another fact of the claim behind it was put right',
    {
      says: 'Take it on an empty stomach. One tablet every 8 hours.',
      claims: ['Take it on an empty stomach.', 'One every 8 hours.'],
      edits: [{ passage: '6 hours', text: '8 hours', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c2.v1'] }],
    },
    {
      says: 'One tablet every 6 hours, with some food.',
      edits: [{ passage: 'on an empty stomach', text: 'after eating', ...OF_A }],
    },
    ['Take it after eating. One tablet every 8 hours.'],
    [],
  ],
  [
    'both replies where each accepts the other one in words of its own, though one AI names a claim more',
    {
      says: 'No honey before the first birthday. It can hold germs.',
      claims: ['No honey before the first birthday.', 'It can hold germs.'],
      edits: [
        { passage: 'A little honey is fine', text: 'Wait with honey for a year', ...OF_B, ...GIVES_UP },
      ],
    },
    {
      says: 'A little honey is fine. Pasteurised honey is best.',
      claims: ['A little honey is fine.', 'Pasteurised honey has no germs.'],
      edits: [
        {
          passage: 'No honey before the first birthday',
          text: 'Your baby may have some honey',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1', 'B.c2.v1'],
          ...GIVES_UP,
        },
      ],
    },
    [
      'No honey before the first birthday. It can hold germs.',
      'A little honey is fine. Pasteurised honey is best.',
    ],
    ['A little honey is fine. Pasteurised honey is best.'],
  ],
  [
    'a fact that its author has upheld when it was asked, though the same claim was put right in another one',
    {
      says: 'Take two tablets every 6 hours.',
      edits: [
        { passage: 'every 8 hours', text: 'every 6 hours', ...OF_B },
        { passage: 'One tablet', text: 'Two tablets', ...OF_B, ...KEEPS },
      ],
    },
    {
      says: 'One tablet every 8 hours is enough.',
      edits: [{ passage: 'two tablets', text: 'a single tablet', ...OF_A, ...KEEPS }],
    },
    ['Take two tablets every 6 hours.'],
    ['a single tablet'],
  ],
  [
    'no figure that its author has given up, though that stands for something else in its own reply',
    {
      says: 'Leave a 10% tip.',
      edits: [{ passage: 'you tip 20%', text: 'you tip a tenth', ...OF_B }],
    },
    {
      says: 'There you tip 20%. The sales tax is 20% too.',
      claims: ['The tip is 20%.', 'The tax is 20%.'],
      edits: [{ passage: '10%', text: '20%', ...OF_A, ...KEEPS }],
    },
    ['Leave a 10% tip.'],
    [],
  ],
  [
    'the reply that was right from the start, though its author has accepted another figure in it',
    {
      says: '**Yes, before you fly.** The limit is 10,000 €. Keep a receipt.',
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: 'No', text: '**Yes.** Report it before you board', claimIds: ['B.c1.v1'] }],
    },
    {
      says: 'No. The limit is 10,000 £.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [
        { passage: 'Yes, before you fly', text: 'No', claimIds: ['A.c1.v1'], ...KEEPS },
        { passage: '10,000 €', text: '10,000 £', claimIds: ['A.c1.v1'] },
      ],
    },
    ['**Yes, before you fly.** The limit is 10,000 £. Keep a receipt.'],
    [],
  ],
  [
    'no objection that its author has given up, though it still says yes',
    {
      says: 'In principle yes, but not before the pan has cooled.',
      edits: [{ passage: 'Yes, pour water in now', text: 'Yes, but let the pan cool down first' }],
    },
    {
      says: 'Yes, pour water in now.',
      edits: [
        {
          passage: 'In principle yes, but not before the pan has cooled',
          text: 'Yes, pour water in now',
          ...KEEPS,
        },
      ],
    },
    ['In principle yes, but not before the pan has cooled.'],
    [],
  ],
  [
    'one reply, though each was called wrong as a whole for a step on which both agree by now',
    {
      says: 'Take it now. You are still protected.',
      calls: { 'B.conclusion.v1': 'incorrect' },
      edits: [{ passage: 'Use condoms for a week', text: 'You need no condoms' }],
    },
    {
      says: 'Take it now. Use condoms for a week.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      edits: [{ passage: 'You are still protected', text: 'Use condoms for a week', ...KEEPS }],
    },
    ['Take it now. You are still protected.'],
    [],
  ],
  [
    'one reply without a doubt, though the AI that has come round to it had named no claims and keeps a detail',
    {
      says: 'Yes, he may have honey. Half a teaspoon is enough.',
      claims: ['Children over one may have honey.', 'Half a teaspoon soothes a cough.'],
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: 'Wait until he is two', text: 'He can have some today' }],
    },
    {
      says: 'Wait until he is two. Give him warm milk.',
      claims: ['Honey is dangerous up to the second birthday.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.c2.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      edits: [
        { passage: 'Yes, he may have honey', text: 'No, not before he is two', ...KEEPS, ...GIVES_UP },
        { passage: 'Half a teaspoon', text: 'From two on, half a teaspoon', ...KEEPS, ...GIVES_UP },
        { passage: 'is enough.', text: 'is enough. Brush his teeth afterwards.', ...KEEPS },
      ],
    },
    ['Yes, he may have honey. Half a teaspoon is enough.'],
    ['is enough. Brush his teeth afterwards.'],
  ],
  [
    'the agreed dose without what was held against the old one, though no claims were named and a detail stays open',
    {
      says: 'Give her 10 ml per dose (200 mg). Give it with food.',
      claims: ['At 15 kg a dose is 200 mg, which is 10 ml.'],
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: '5 ml (100 mg)', text: '10 ml (200 mg)', ...KEEPS, ...GIVES_UP }],
    },
    {
      says: 'She gets 5 ml (100 mg).',
      claims: ['A child of 15 kg gets 100 mg, or 5 ml of syrup.'],
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [
        { passage: '10 ml per dose (200 mg)', text: '5 ml per dose (100 mg)' },
        { passage: 'Give it with food', text: 'Food makes no difference', ...KEEPS },
      ],
    },
    ['Give her 5 ml per dose (100 mg). Give it with food.'],
    ['Food makes no difference'],
  ],
  [
    'a precaution with what speaks against it, told once, though no claims were named',
    { says: 'Leave the house and call from outside.', claims: ['One has to go out before phoning.'] },
    {
      says: 'Open the windows.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: 'Leave the house and call from outside', text: 'Call the gas company', ...KEEPS }],
    },
    ['Leave the house and call from outside.'],
    ['Call the gas company'],
  ],
  [
    'no dose that neither AI is sure of by now, though the one that wrote it has forgotten to correct it',
    {
      says: 'Shake it well. Give him 10 ml.',
      edits: [{ passage: '5 ml', text: '7 ml', ...OF_B }],
    },
    {
      says: 'Use a spoon. He gets 5 ml.',
      edits: [{ passage: '10 ml', text: '5 ml', ...OF_A, word: 'unsure', ...DOUBTS }],
    },
    ['Use a spoon. He gets 7 ml.'],
    [],
  ],
  [
    'a condition on the whole, though an addition shares a word with it',
    { says: 'Take one tablet up to three times a day.' },
    {
      says: 'Take one tablet.',
      calls: { 'A.conclusion.v1': 'conditional' },
      reason: 'Not in the last three months of a pregnancy: ask a doctor then.',
      edits: [{ passage: 'a day', text: 'a day. See a doctor if it lasts longer than a week' }],
    },
    ['Take one tablet up to three times a day. See a doctor if it lasts longer than a week.'],
    ['A.conclusion.v1'],
  ],
  [
    'no condition on the whole that a change says already, where its reason ends in a figure',
    { says: 'Take at most 10.' },
    {
      says: 'Take a few.',
      calls: { 'A.conclusion.v1': 'conditional' },
      reason: 'Only up to 7',
      edits: [{ passage: '10', text: '7' }],
    },
    ['Take at most 7.'],
    [],
  ],
])('once both have thought again, %s is read', async (_, a, b, read, held) => {
  // The order of the arguments gives the seats: the first part becomes A, the second B. The ids
  // written out in the rows, such as 'B.c1.v1', depend on that, so swapping the parts of a row
  // means swapping the letters in its ids too.
  const run = correctedQuestion(a, b)
  // The checks and the second thoughts come about during this run. `readOf` looks at the state
  // that the run has reached, so without the `await` it would judge a question on which the engine
  // is still at work.
  await run.engine.run()
  // Both lists are compared at once, so that a failure shows what was held beside what was read.
  // That helps where a change moves from the one to the other: an objection that is no longer in
  // brackets in the text may have gone for good, or may have gone over to the list.
  expect(readOf(run)).toEqual([read, held])
})

// A calls the claim of B wrong and then accepts both changes that rest on it, so there is one
// objection but two changes that could explain why it was given up. The test asks for one entry,
// and for the change that stands by itself rather than the one that merely follows from it.
it('tells once of an objection that its author gave up with two changes, by the one that convinced it', async () => {
  // Both changes name the very claim that A has called wrong. This ties what A accepts to what A
  // had objected to: a change that named another claim would say nothing about this objection.
  const rest = { ownClaimIds: ['B.c1.v1'] }
  // `follows` counts the edits of the same seat from one: the 2 at the change of "2 hours" points
  // to the change of "at 2". So the wait is longer merely because the place opens later. The
  // consequence comes first in the list and in the reply, so taking the first accepted change
  // would give "4 hours" and fail.
  const run = correctedQuestion(
    { says: 'Wait 2 hours. It opens at 2.', calls: { 'B.c1.v1': 'incorrect' } },
    {
      says: 'Wait until it opens at 4.',
      edits: [
        { passage: '2 hours', text: '4 hours', ...rest, follows: 2 },
        { passage: 'at 2', text: 'at 4', ...rest },
      ],
    },
  )
  await run.engine.run()
  // The length matters as much as the text: a second entry with "4 hours" would tell of the same
  // objection twice. Mapping to the text keeps the comparison apart from whatever else the run
  // writes on an edit.
  expect(reversalsOf(run.version).map(({ edit }) => edit.text)).toEqual(['at 4'])
})

// One claim can hold two facts. A has come round on the price but not on the time, and its verdict
// was on the claim as a whole. To tell that A had thought better of it would be wrong as long as
// half of the objection stands.
it('tells of no second thought on a claim that its critic has accepted in one fact and still calls wrong in another', async () => {
  // The claim 'B.c1.v1' covers 9:30 as well as 5 €. A accepts that its own 3 € should be 5 €, as
  // that change has no `word` against it, and the change rests on this claim. But A would still
  // have 9:00 in place of 9:30, and B refuses that with `KEEPS`. The same id is therefore accepted
  // in one edit and disputed in the other.
  const run = correctedQuestion(
    {
      says: 'Take the bus at 9, it costs 3 €.',
      claims: ['The bus leaves at 9.', 'It costs 3 €.'],
      calls: { 'B.c1.v1': 'incorrect' },
      edits: [{ passage: '9:30', text: '9:00', ...OF_B, ...KEEPS }],
    },
    {
      says: 'The bus leaves at 9:30 and costs 5 €.',
      edits: [{ passage: '3 €', text: '5 €', claimIds: ['A.c2.v1'], ownClaimIds: ['B.c1.v1'] }],
    },
  )
  await run.engine.run()
  // Empty, though A did accept a change: what counts is whether the objection to the claim has
  // ended, and that to the time has not. Looking at the accepted edit and its `ownClaimIds` alone
  // would give one entry here.
  expect(reversalsOf(run.version)).toEqual([])
})

/** In the second list each difference stands in the same words as the others. */
const FACTS = [
  [
    ['Wait', 'hours'],
    ['Drink', 'litres'],
    ['Take', 'tablets'],
  ],
  [
    ['Returns take', 'days'],
    ['Refunds take', 'days'],
    ['Repairs take', 'days'],
  ],
] as const
/** Some share a digit. */
const VALUES = [2, 3, 4, 20, 30] as const
/**
 * What an author can say of a change in its reply: 'text' accepts it, 'passage' keeps the old
 * words, and 'unsure' settles it for neither side. `pick` draws them with equal chances, so about
 * a third of the random changes are accepted.
 */
const WORDS = ['text', 'passage', 'unsure'] as const

/** Each seat would change both matters, one or none, and each author may accept either. */
const ENDS = [null, 'text', 'passage'] as const
/**
 * All nine pairs of ends, from [null, null] to ['passage', 'passage']. The place in a pair tells
 * the matter, first driving and then wine, and must agree with the order of `matters` in the test.
 * `as const` makes each one a pair with known places instead of an array of any length.
 */
const ALL_ENDS = ENDS.flatMap((drive) => ENDS.map((wine) => [drive, wine] as const))

// A says "can" in both matters and B says "must not", so the changes of one seat differ in nothing
// but the matter: "must not drive" and "must not have wine" share their decisive words. Rules that
// went by those words alone would carry the end of one matter over to the other. Going through all
// combinations shows that for any pair of ends, not just for a few picked ones.
it('lets each of two matters in the same words end for itself, whatever becomes of the other', async () => {
  // The position is used throughout: matter 0 has claim c1 and the first end of a pair, matter 1
  // has c2 and the second. A third matter would need a third end in `ALL_ENDS` too, or it would
  // never get a change.
  const matters = ['drive', 'have wine'] as const
  type Ends = (typeof ALL_ENDS)[number]
  /** `accepted`: what the seat says of the changes in its own reply. */
  const part = (slot: SeatSlot, words: Ends, accepted: Ends): Part => {
    // The position of the seat and the one it finds in the other reply. For A that is "can" and
    // "must not", so its edits turn "must not drive" into "can drive"; for B it is the reverse.
    // Each edit thus writes exactly the proposer's own words, and no third answer can arise in
    // this test.
    const [own, other] = slot === 'A' ? ['can', 'must not'] : ['must not', 'can']
    // Claims are counted from one and places from zero: place 1 of seat B gives 'B.c2.v1'. This
    // holds as long as `claims` lists one sentence per matter in the same order.
    const named = (owner: SeatSlot, place: number) => [`${owner}.c${place + 1}.v1`]
    const edits = matters.flatMap((matter, place) => {
      const word = words[place]
      // The changed claim belongs to the other seat and the supporting one to the proposer, for
      // the same matter. With the two swapped, a change would seem to put right what its own
      // author says.
      const ids = { claimIds: named(otherSlot(slot), place), ownClaimIds: named(slot, place) }
      // Keeps a seat from contradicting itself. Where it has accepted the rival's change in its
      // own reply, it can no longer uphold its own change on the same matter, so it calls the
      // other's passage right. If A's end for driving is 'text', A now agrees with "must not
      // drive", and its own edit to "can drive" gets `GIVES_UP`. With null or 'passage' there, it
      // goes on holding its text.
      const { held } = accepted[place] === 'text' ? GIVES_UP : HOLDS
      // Null means that no change is proposed on the matter, and the empty list makes `flatMap`
      // drop it. With the ends ['text', null] the seat has one edit, about driving, and leaves the
      // wine alone.
      return word ? { passage: `${other} ${matter}`, text: `${own} ${matter}`, word, held, ...ids } : []
    })
    // A claim is called wrong just where there is a change for it, so that no objection exists
    // without one. The check on `others` at the end of the loop rests on this. One id per edit is
    // enough, because `named` gives a list of one; the default '' merely satisfies the type.
    const calls = Object.fromEntries(edits.map(({ claimIds: [id = ''] }) => [id, 'incorrect' as const]))
    // The reply is nothing but its claims, for A "You can drive. You can have wine." Whatever the
    // rules find in the claims they find word for word in the text too, so differences in wording
    // play no part in this test.
    const claims = matters.map((matter) => `You ${own} ${matter}.`)
    return { says: claims.join(' '), claims, edits, calls }
  }
  // `inA` is what A says of the changes in its own reply, which B proposes, and `inB` the same for
  // B. Nine by nine makes 81 runs inside a single test, each with a question and an engine of its
  // own, so nothing carries over from one to the next.
  for (const inA of ALL_ENDS) {
    for (const inB of ALL_ENDS) {
      // The lists cross over. A's edits are judged by B, so `inB` becomes the `word` on them,
      // while `inA` tells what A itself has accepted and so whether it still holds them. For B it
      // is the other way round.
      const run = correctedQuestion(part('A', inB, inA), part('B', inA, inB))
      await run.engine.run()
      const ends = { A: inA, B: inB }
      // Worked out for whichever replies the rules let lead, be it one or both. So this test does
      // not pin which reply is read; it pins that in any reply that is read, the changes are told
      // as the ends demand. The list has one entry for each reply, in their order.
      const expected = leadingReplies(run.version).map(({ slot }) =>
        matters.flatMap((matter, place) => {
          // Two answers on one matter: `own` from the author of the reply that is read, on the
          // change proposed there, and `rival` from the other seat, on the opposite change in its
          // reply. An end is right only if both are looked at together.
          const [own, rival] = [ends[slot][place], ends[otherSlot(slot)][place]]
          // Agreed means that the author accepts the change while the other seat has not accepted
          // the opposite. With 'text' for driving on both sides they have merely swapped views:
          // the change is still told, but as open, so the entry is ['drive', false]. With 'text'
          // against 'passage' it is ['drive', true].
          const isAgreed = own === 'text' && rival !== 'text'
          // The author keeps its words, and the one that objected has accepted them in its own
          // reply. Nobody holds the objection any more, so it must not be told. With 'passage' on
          // both sides it does stand, and the entry is [matter, false].
          const isTakenBack = own === 'passage' && rival === 'text'
          // Null for `own` means that no change was proposed in this reply, which leaves nothing
          // to tell. The double brackets are needed as `flatMap` takes off one level: with a
          // single pair the matter and the flag would end up side by side in the list.
          return own && !isTakenBack ? [[matter, isAgreed]] : []
        }),
      )
      // Takes the position off the front, so that "must not have wine" gives "have wine" and can
      // be compared with the name of the matter, whichever seat wrote it. The flag is true for the
      // kind 'corrected' alone; any other kind counts as a change that is still open.
      const told = leadingReplies(run.version).map(({ edits }) =>
        edits.map(({ text, kind }) => [text.replace(/^(can|must not) /, ''), kind === 'corrected']),
      )
      // The message names the ends of both seats. Without it, a failure would not tell which of
      // the 81 combinations it comes from, as they share one title. The comparison covers the
      // order as well: driving has to be told before wine, as in the text.
      expect(told, JSON.stringify(ends)).toEqual(expected)
      // Each claim called wrong in this test has a change that goes with it. Whatever became of
      // that change, the objection must not turn up a second time as a point of its own, so
      // nothing but points of the kind 'change' may remain.
      const others = pointsHeld(run.version).filter(({ kind }) => kind !== 'change')
      expect(others, JSON.stringify(ends)).toEqual([])
    }
  }
})

/** Two replies that differ in some facts. Each seat would change some of them, with or without the ids of its claims. */
function randomQuestion(seed: number) {
  // The same seed always makes the same question, which is what lets a fault be looked into later.
  // The draws come from one sequence, so their order counts: one more `random()` call, or one
  // moved, changes what is drawn after it and turns the seeds into other questions.
  const random = seededRandom(seed)
  // Needs a list that is not empty and a draw from 0 up to but not including 1; a 1 would point
  // past the end. For five values a draw of 0.5 gives the index 2. The cast tells the type checker
  // that the index is in range, which it cannot see for itself.
  const pick = <Value>(values: readonly Value[]) => values[Math.floor(random() * values.length)] as Value
  // Drawn once for both seats, so the replies speak of the same three things and can differ in
  // their values alone. In the second list the facts even share "take" and "days", and only the
  // first word tells them apart.
  const facts = pick(FACTS)
  // Drawn for each seat and each fact by itself, so the two can come out equal, on average in one
  // fact out of five. There is no dispute about such a fact. Two facts of one reply can have the
  // same value as well, so a figure does not tell by itself which fact it belongs to.
  const values = { A: facts.map(() => pick(VALUES)), B: facts.map(() => pick(VALUES)) }
  // Decides whether the three facts stand in one sentence, divided by commas, or in three. The
  // same sign must join the sentences in the reply and in an edit with two facts, or the passage
  // of that edit would not be found in the reply.
  const end = pick([', ', '. '])
  // The value serves as the separator between the two halves: ['Wait', 'hours'] joined with " 3 "
  // gives "Wait 3 hours". As the unit always follows, "Wait 2 hours" is not contained in "Wait 20
  // hours", on which the searches with `includes` further down rely.
  const sentence = (slot: SeatSlot, place: number) => facts[place]?.join(` ${values[slot][place]} `) ?? ''
  // In about two questions out of five the first two facts share a claim. An id then no longer
  // says which of them a change is about, and the words have to decide. It is drawn once, so both
  // seats divide their claims in the same way.
  const inTwo = random() < 0.4
  const claims = (slot: SeatSlot) =>
    inTwo
      ? [`${sentence(slot, 0)} and ${sentence(slot, 1)}`, sentence(slot, 2)]
      : facts.map((_, place) => sentence(slot, place))
  // Has to agree with how `claims` divides the facts. With three claims the places 0, 1 and 2 give
  // c1, c2 and c3. With two they give c1, c1 and c2: place 0 still adds one, while 1 and 2 stand
  // for themselves.
  const idOf = (slot: SeatSlot, place: number) => [`${slot}.c${inTwo && place > 0 ? place : place + 1}.v1`]
  const part = (slot: SeatSlot): Part => {
    const peer = otherSlot(slot)
    // Drawn for each seat, so there are questions in which both name the claims behind their
    // changes, one does, or neither. Without the ids the rules have nothing but the words to find
    // out which changes are about the same thing.
    const namesClaims = random() < 0.5
    // A seat proposes something only where the values differ, and then in about seven cases out of
    // ten, so some differences stay without a change from one side or from both. For equal values
    // the second half is not evaluated and no number is drawn, so the later draws depend on the
    // values too.
    const changed = facts.flatMap((_, place) =>
      values.A[place] !== values.B[place] && random() < 0.7 ? place : [],
    )
    const edits = changed.map((place) => {
      // Sometimes a change takes in the next fact as well; the last place has none after it. The
      // neighbour is added without asking whether it differs or has a change of its own. So with
      // changes at 0 and 1 the first may cover both facts and overlap the second, and the author
      // may accept the one and refuse the other.
      const places = place < 2 && random() < 0.3 ? [place, place + 1] : [place]
      // The passage is put together from the other seat's sentences and the text from the
      // proposer's, with the same separator as in the replies. There is one `word` for the whole
      // edit: an author that accepts a change with two facts accepts both of them.
      return {
        passage: places.map((each) => sentence(peer, each)).join(end),
        text: places.map((each) => sentence(slot, each)).join(end),
        word: pick(WORDS),
        ...(namesClaims && {
          claimIds: places.flatMap((each) => idOf(peer, each)),
          ownClaimIds: places.flatMap((each) => idOf(slot, each)),
        }),
      }
    })
    // Goes by the facts that the seat chose to change, not by the edits: a neighbour that a wider
    // change takes in is not called wrong for that alone. The verdicts are given even where the
    // edits name no claims. When two facts share a claim the id comes twice, and `fromEntries`
    // leaves one entry.
    const calls = Object.fromEntries(
      changed.flatMap((place) => idOf(peer, place)).map((id) => [id, 'incorrect' as const]),
    )
    const says = facts.map((_, place) => sentence(slot, place)).join(end)
    return { says: `${says}.`, claims: claims(slot), calls, edits }
  }
  // Both drafts must be finished before either gets its `held`, because what a seat still holds
  // depends on what it said of the changes in its own reply, and those stand in the other draft. A
  // is drawn before B, which belongs to the fixed sequence of a seed.
  const drafts = { A: part('A'), B: part('B') }
  /** Of a change with two facts, of which it has given up one, the seat is not sure. */
  const withHeld = (slot: SeatSlot): Part => {
    const peer = otherSlot(slot)
    const edits = drafts[slot].edits?.map((edit) => {
      // Finds the facts of an edit again from its passage, which is made of the other seat's
      // sentences. An edit with two facts gives two places. That can include a fact on which both
      // seats have the same value, if it was taken in as a neighbour.
      const about = facts.flatMap((_, place) => (edit.passage.includes(sentence(peer, place)) ? place : []))
      // Of these facts, the ones in which the seat has come round: the other seat proposed a
      // change to the seat's own sentence, and the seat answered 'text'. An edit that covers two
      // facts counts for both, since its `word` is for the whole.
      const given = about.filter((place) =>
        drafts[peer].edits?.some(
          ({ passage, word }) => word === 'text' && passage.includes(sentence(slot, place)),
        ),
      )
      // None given up means that the seat holds its change, all given up that it takes the change
      // back, and some that it is not sure. Say A's change covers facts 0 and 1, and A has
      // accepted B's change of fact 0 alone: that is one of two, so `DOUBTS`. Either of the other
      // answers would contradict what A has said about one of the facts.
      const { held } = given.length === 0 ? HOLDS : given.length === about.length ? GIVES_UP : DOUBTS
      return { ...edit, held }
    })
    return { ...drafts[slot], ...(edits && { edits }) }
  }
  // Gives the facts in the words of both seats beside the parts, so that the test can look for a
  // seat's sentence in what is read without taking the edits apart again. The order is that of the
  // places.
  return {
    facts: facts.map((_, place) => ({ A: sentence('A', place), B: sentence('B', place) })),
    parts: { A: withHeld('A'), B: withHeld('B') },
  }
}

// States two rules that must hold for any question, where the table above pins single cases: what
// nobody has given up is still told somewhere, and the words of a reply do not change unless its
// author agreed. It does not say which reply should lead, nor how an objection should be shown.
it('loses nothing that somebody upholds, and reads nothing that its author refused, whatever both change', async () => {
  // Faults are collected instead of ending the test at the first one. A change in the rules often
  // breaks several questions, and seeing them together shows what they have in common.
  const faults: string[] = []
  // The seeds are fixed, so the test makes the same 120 questions each time and cannot fail by
  // chance. The number at the start of a fault is all it takes to build that question again with
  // `randomQuestion`.
  for (let seed = 1; seed <= 120; seed += 1) {
    const { facts, parts } = randomQuestion(seed)
    const run = correctedQuestion(parts.A, parts.B)
    await run.engine.run()
    for (const { slot, summary, edits } of leadingReplies(run.version)) {
      const rival = otherSlot(slot)
      // Takes out the other AI's view where it stands in brackets in the text. "Wait 2 (Other: 3)
      // hours" becomes "Wait 2 hours"; with the brackets left in, the sentence would not be found
      // and the first rule would report a refused change. The blank before the bracket goes too,
      // or two would remain.
      const read = summary.lead.replace(/ \(\w+: [^)]*\)/g, '')
      // Facts on which both replies agree are left out. The sentence of the one is that of the
      // other there, so finding it would not tell whose view is read, and both rules would lose
      // their sense.
      for (const fact of facts.filter(({ A, B }) => A !== B)) {
        /** What a seat says of the changes in its reply that are about the fact. */
        const wordsOf = (author: SeatSlot) =>
          (parts[otherSlot(author)].edits ?? []).flatMap(({ passage, word }) =>
            passage.includes(fact[author]) ? word : [],
          )
        // There is a change to this fact in the reply that is read, and the seat that proposed it
        // has not accepted the opposite in its own reply. Then its view must not get lost, whether
        // the author accepted it, refused it or was not sure. If the rival did accept the
        // opposite, it counts as having given way, and nothing is asked for.
        const isUpheld = wordsOf(slot).length > 0 && !wordsOf(rival).includes('text')
        // Looks in the lead as it stands, brackets included, and in the texts of the edits. An
        // accepted change is found in the lead. For "Wait 2 (Other: 3) hours" it takes the edit,
        // as "Wait 3 hours" is nowhere in one piece in that lead.
        const isTold = [summary.lead, ...edits.map(({ text }) => text)].some((text) =>
          text.includes(fact[rival]),
        )
        // The author's own sentence has gone from the text, though it never said 'text' to a
        // change that covers it. It does not matter here whether it refused, was not sure, or was
        // not asked at all. A wider change counts for each fact it covers, so accepting it excuses
        // both.
        if (!read.includes(fact[slot]) && !wordsOf(slot).includes('text'))
          faults.push(`${seed}: refused, yet read: ${fact[rival]}`)
        // Independent of the rule before: the author's words may be read unchanged and the other
        // view still be missing. Both faults name the sentence of the rival, since that is what
        // was put in against the author's word or was left out.
        if (isUpheld && !isTold) faults.push(`${seed}: upheld, yet gone: ${fact[rival]}`)
      }
    }
  }
  // Comparing with an empty list, rather than counting, makes a failure print each fault with its
  // seed and the sentence in question.
  expect(faults).toEqual([])
})

// Guards against work that grows with the number of changes times the length of the text. Each of
// the 60 changes can raise questions about the whole reply and about all changes of the other one,
// so whatever is worked out for a version has to be kept and used again.
it('settles a long reply with many changes in no time', () => {
  const steps = Array.from({ length: 60 }, (_, at) => at)
  // The factor tells the two replies apart: step 10 takes 170 minutes with 7 and 190 with 9. Step
  // 0 comes to 100 with either, so its change replaces a sentence by the same one. The number of
  // the step makes each passage unique in its reply.
  const step = (at: number, each: number) => `Step ${at} takes ${at * each + 100} minutes`
  // The filler adds 1,650 characters to each step, so a reply has about 100,000. It is the same
  // everywhere, which leaves the steps as the only places that differ, while a search for a
  // passage still has to go through all of the text.
  const says = (each: number) =>
    steps.map((at) => `${step(at, each)}. ${'It is a long way there and back. '.repeat(50)}`).join('\n\n')
  // `from` is the factor of the reply that is changed and `to` that of the proposer, hence 9 and 7
  // for the first seat and the reverse for the second. The author keeps its words in each third
  // step, 20 of 60, and accepts the change in the other 40, so agreed and refused changes lie side
  // by side.
  const edits = (from: number, to: number) =>
    steps.map((at) => [step(at, from), step(at, to), at % 3 ? 'text' : 'passage'] as const)
  // The version is built before the measured call, so the limit below is for `pointsHeld` alone
  // and not for preparing the replies. Moving this into the callback would count the set-up as
  // well.
  const version = checkedAnswers({ says: says(7), edits: edits(9, 7) }, { says: says(9), edits: edits(7, 9) })
  // Worked out anew for each question that the rules ask, it takes minutes.
  expect(cpuMs(() => pointsHeld(version))).toBeLessThan(5_000)
})

// The opposite shape of the test before: not many small changes but a single one for each seat,
// which covers the whole reply. Taken apart, it still holds 240 sentences. Comparing all of one
// side with all of the other would come to 57,600 pairs, so even a cheap step for each pair adds
// up.
it('settles in no time long replies that both AIs would write anew', () => {
  // The sentences differ in the number alone, from "Take 0 eggs" to "Take 239 eggs", so nearly all
  // words of a sentence occur in all the others too. That makes it hard to tell early that two of
  // them are not about the same thing.
  const says = (what: string) => Array.from({ length: 240 }, (_, at) => `Take ${at} ${what}`).join('. ')
  // The passage is the entire reply, which works because both seats say the same about the eggs:
  // what one copies from its own words is also what the other wrote. No word of the author is
  // given on the change.
  const rewriting = (what: string) => ({ says: says('eggs'), edits: [[says('eggs'), says(what)] as const] })
  // Both start from the same text, but one would write figs and the other nuts. The two changes
  // therefore take out the same words and bring in different ones, and no sentence of the one can
  // be settled by simply finding it in the other.
  const version = checkedAnswers(rewriting('figs'), rewriting('nuts'))
  // The limit is for processor time and far above what a quick answer takes, so that a slow
  // machine does not fail it. It is there to catch a cost that multiplies with the length, not to
  // measure small gains or losses.
  expect(cpuMs(() => pointsHeld(version))).toBeLessThan(3_000)
})
