import { expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import type { AnswerClaim, FirstAnswer } from '../question/answer/first-answer'
import type { AnswerEdit, CheckedClaim, CheckFinding, ClaimMark, CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'
import { leadingConclusions } from './conclusions'
import { editedReply } from './edits'

const real = (await sampleView()).versions[0] as VersionState

type Seat = {
  readonly says: string
  readonly claims?: readonly string[]
  /** The numbers of the other seat's claims that this one found wrong. */
  readonly refutes?: readonly number[]
  readonly limits?: readonly number[]
  readonly contradictedByPage?: readonly number[]
  readonly edits?: readonly (readonly [passage: string, text: string])[]
}

function checked(a: Seat, b: Seat): VersionState {
  const seats = { A: a, B: b }
  const answer = (slot: SeatSlot): FirstAnswer => {
    const { says, claims = [] } = seats[slot]
    const claim = real.initial.A?.claims[0] as AnswerClaim
    return {
      ...(real.initial[slot] as FirstAnswer),
      conclusion: says,
      summary: { lead: says, points: [] },
      claims: claims.map((text, at) => ({ ...claim, claimId: `${slot}${at}`, text })),
    }
  }
  const check = (reviewer: SeatSlot, target: SeatSlot): CrossCheckRecord => {
    const { edits = [], refutes = [], limits = [], contradictedByPage = [] } = seats[reviewer]
    const finding = real.crossChecks.A?.findings[0] as CheckFinding
    return {
      ...(real.crossChecks[reviewer] as CrossCheckRecord),
      edits: edits.map(([passage, text]): AnswerEdit => ({ passage, text, reason: 'why' })),
      better: null,
      findings: [
        ...refutes.map((at) => ({
          ...finding,
          targetClaimId: `${target}${at}`,
          verdict: 'incorrect' as const,
        })),
        ...limits.map((at) => ({
          ...finding,
          targetClaimId: `${target}${at}`,
          verdict: 'conditional' as const,
        })),
      ],
      sourceSupport: contradictedByPage.map((at) => ({
        sourceId: 'S1',
        claimId: `${target}${at}`,
        judgement: 'contradicts',
        judge: reviewer,
      })),
    }
  }
  return {
    ...real,
    initial: { A: answer('A'), B: answer('B') },
    crossChecks: { A: check('A', 'B'), B: check('B', 'A') },
  }
}

const asRead = (a: Seat, b: Seat) => {
  const { summary, edits } = editedReply(checked(a, b), 'A', () => 'GPT')
  return [summary.lead, ...edits.map(({ kind }) => kind)]
}

const TOWER = 'The tower is 330 m tall.'

it.each<[what: string, a: Seat, b: Seat, lead: string, kind: string]>([
  [
    'stands beside the right one when only the reviewer says so',
    { says: TOWER },
    { says: 'Very tall.', edits: [['330 m', '324 m']] },
    'The tower is 330 m (GPT: 324 m) tall.',
    'open',
  ],
  [
    'takes the place of one that the reviewer had answered otherwise by itself',
    { says: TOWER },
    { says: 'It is 324 metres.', edits: [['330 m', '324 m']] },
    'The tower is 324 m tall.',
    'corrected',
  ],
  [
    'stands beside it when the author objects to that very figure',
    { says: TOWER, edits: [['324 metres', '330 metres']] },
    { says: 'It is 324 metres.', edits: [['330 m', '324 m']] },
    'The tower is 330 m (GPT: 324 m) tall.',
    'open',
  ],
  [
    'stands beside it when the author refuted the claim that holds the new figure',
    { says: TOWER, refutes: [0] },
    { says: 'It is 324 metres.', claims: ['It is 324 m tall.'], edits: [['330 m', '324 m']] },
    'The tower is 330 m (GPT: 324 m) tall.',
    'open',
  ],
  [
    'takes its place when the author only names a condition of it',
    { says: TOWER, limits: [0] },
    { says: 'It is 324 metres.', claims: ['It is 324 m tall.'], edits: [['330 m', '324 m']] },
    'The tower is 324 m tall.',
    'corrected',
  ],
  [
    'takes its place when a page contradicts the claim with the old figure',
    { says: TOWER, claims: ['It opened in 1889.', 'It is 330 m tall.'] },
    { says: 'Tall.', edits: [['330 m', '324 m']], contradictedByPage: [1] },
    'The tower is 324 m tall.',
    'corrected',
  ],
  [
    'is not helped by a page that contradicts another claim',
    { says: TOWER, claims: ['It opened in 1889.', 'It is 330 m tall.'] },
    { says: 'Tall.', edits: [['330 m', '324 m']], contradictedByPage: [0] },
    'The tower is 330 m (GPT: 324 m) tall.',
    'open',
  ],
  [
    'is not proved by the same digit of something else',
    { says: 'Wait 6 hours.' },
    { says: 'Take 4 tablets at most.', edits: [['6 hours', '4 hours']] },
    'Wait 6 hours (GPT: 4 hours).',
    'open',
  ],
  [
    'is not proved by the same number of something else that is counted alike',
    { says: 'Stay 2 nights in Nikko.' },
    { says: 'Try one night in a ryokan.', edits: [['2 nights', 'one night']] },
    'Stay 2 nights (GPT: one night) in Nikko.',
    'open',
  ],
  [
    'counts in words too',
    { says: 'Wait six hours.' },
    { says: 'Wait a while.', edits: [['six hours', 'four hours']] },
    'Wait six hours (GPT: four hours).',
    'open',
  ],
  [
    'takes its place where the reviewer worked it out more exactly',
    { says: 'It costs 46 a year.' },
    { says: '365 × 0.144 = 52.56.', edits: [['46', '53']] },
    'It costs 53 a year.',
    'corrected',
  ],
  [
    'is not given twice where the reviewer gives the old one too',
    { says: 'It has 274 moons, as of March.' },
    { says: 'Many.', edits: [['274 moons, as of March', '274 moons by a count of March, or 146 before it']] },
    'It has 274 moons by a count of March, or 146 before it.',
    'open',
  ],
  [
    'is the same however it is written',
    { says: 'You pay €1,265 a year.' },
    { says: 'That makes 1.417 € in all.', edits: [['€1,265', '€1,417']] },
    'You pay €1,417 a year.',
    'corrected',
  ],
  [
    'takes its place wherever it stands',
    { says: '691 € now, 691 € later' },
    { says: 'It is 720 € each time.', edits: [['691 €', '720 €']] },
    '720 € now, 720 € later',
    'corrected',
  ],
  [
    'stands beside it in the language of the answer',
    { says: '铁塔高 330 米。' },
    { says: '很高。', edits: [['330 米', '324 米']] },
    '铁塔高 330 米（GPT：324 米）。',
    'open',
  ],
])('a new figure %s', (_case, a, b, lead, kind) => {
  expect(asRead(a, b)).toEqual([lead, kind])
})

it.each<[what: string, says: string, edits: Seat['edits'], ...expected: string[]]>([
  [
    'mends a wrong word',
    'Use `drop()` on the list.',
    [['drop()', 'pop()']],
    'Use `pop()` on the list.',
    'corrected',
  ],
  [
    'goes on behind its passage',
    'Yes, you can. Rest too.',
    [['Yes, you can.', 'Yes, you can, but not with alcohol.']],
    'Yes, you can, but not with alcohol. Rest too.',
    'added',
  ],
  [
    'finds words across their marks and keeps those in pairs',
    'It costs **much more** today.',
    [['more today', 'less today']],
    'It costs **much less** today.',
    'corrected',
  ],
  [
    'takes marks of its own for those around the passage',
    'Take the **train** there.',
    [['train', '**bus**']],
    'Take the **bus** there.',
    'corrected',
  ],
  ['changes no part of a word', 'Start with art.', [['art', 'craft']], 'Start with craft.', 'corrected'],
  [
    'puts no second version into a text that will be sent',
    'Write him:\n\n> I sleep till seven.',
    [['till seven', 'till six']],
    'Write him:\n\n> I sleep till seven.',
    'unplaced',
  ],
  [
    'puts none into code either',
    '```\nwait(30)\n```',
    [['wait(30)', 'wait(60)']],
    '```\nwait(30)\n```',
    'unplaced',
  ],
  ['is kept without a place', 'Yes.', [['Certainly.', 'No.']], 'Yes.', 'unplaced'],
  [
    'does not guess which of several letters is meant',
    'A is in, B is in.',
    [['in', 'out']],
    'A is in, B is in.',
    'unplaced',
  ],
  [
    'adds two things at most',
    'One. Two. Three.',
    [
      ['One.', 'One. And a.'],
      ['Two.', 'Two. And b.'],
      ['Three.', 'Three. And c.'],
    ],
    'One. And a. Two. And b. Three.',
    'added',
    'added',
    'unplaced',
  ],
])('an edit %s', (_case, says, edits = [], ...expected) => {
  expect(asRead({ says }, { says: 'Other.', edits })).toEqual(expected)
})

it.each<[says: string, edits: Seat['edits'], read: string, ...kinds: string[]]>([
  ['**Yes, you can.**', [['**Yes, you can', '**No, you cannot']], '**No, you cannot.**', 'corrected'],
  ['5 days. Return it in 5 days.', [['5 days', '14 days']], '5 days. Return it in 5 days.', 'unplaced'],
  ['691 € now, 691 € later', [['691 €', '720 €']], '691 € (GPT: 720 €) now, 691 € later', 'open'],
  ['Take 500 mg.', [['500 mg', '500 g']], 'Take 500 mg (GPT: 500 g).', 'open'],
  ['Take 500 mg.', [['mg', 'ml']], 'Take 500 mg (GPT: 500 ml).', 'open'],
  ['$5 million', [['$5 million', '$5 billion']], '$5 million (GPT: $5 billion)', 'open'],
  ['Take two tablets.', [['two tablets', 'one tablet']], 'Take two tablets (GPT: one tablet).', 'open'],
  ['It takes twenty days.', [['twenty', 'thirty']], 'It takes twenty days (GPT: thirty days).', 'open'],
  ['Wait 6 hours.', [['6 hours', '4 to 6 hours']], 'Wait 6 hours (GPT: 4 to 6 hours).', 'open'],
  [
    'After two weeks, rest.',
    [['After two weeks,', 'After two to four weeks,']],
    'After two weeks (GPT: two to four weeks), rest.',
    'open',
  ],
  ['Zwei Wochen, 330 m.', [['330 m', '324 m']], 'Zwei Wochen, 330 m (GPT: 324 m).', 'open'],
  ['一共一百二十元。', [['一百二十元', '一百四十五元']], '一共一百二十元（GPT：一百四十五元）。', 'open'],
  ['It takes 7½ hours.', [['7½ hours', '8½ hours']], 'It takes 7½ hours (GPT: 8½ hours).', 'open'],
  ['At 120 km/h you save.', [['120 km/h', '130 km/h']], 'At 120 km/h (GPT: 130 km/h) you save.', 'open'],
  ['It uses 18 kWh/100 km.', [['18', '20']], 'It uses 18 kWh/100 km (GPT: 20 kWh/100 km).', 'open'],
  [
    'Take it three times a day.',
    [['three times', 'twice']],
    'Take it three times (GPT: twice) a day.',
    'open',
  ],
  ['Water it twice a week.', [['twice', 'once']], 'Water it twice (GPT: once) a week.', 'open'],
  ['Rest a few days.', [['a few days', 'two weeks']], 'Rest a few days (GPT: two weeks).', 'open'],
  ['Add 2 eggs.', [['2 eggs', 'a good part of them']], 'Add a good part of them.', 'corrected'],
  ['Leave at 8:30 pm.', [['8:30 pm', '8:30 am']], 'Leave at 8:30 pm (GPT: 8:30 am).', 'open'],
  ['Due 31 July 2027.', [['31 July 2027', '31 May 2027']], 'Due 31 July (GPT: 31 May) 2027.', 'open'],
  ['Bis zum 3. Werktag.', [['3. Werktag', '5. Werktag']], 'Bis zum 3. (GPT: 5.) Werktag.', 'open'],
  ['It is cheap (about €1,100).', [['€1,100', '€1,300']], 'It is cheap (about €1,100; GPT: €1,300).', 'open'],
  ['Max 4,000 mg a day.', [['4,000 mg', '4 g']], 'Max 4 g a day.', 'corrected'],
  ['You save roughly 670 €.', [['670 €', '675 €']], 'You save roughly 675 €.', 'corrected'],
  ['Since 1989 it is so.', [['1989', '1990']], 'Since 1989 (GPT: 1990) it is so.', 'open'],
  ['It is safe.', [['safe', 'not safe']], 'It is not safe.', 'corrected'],
  ['You may swim.', [['You may', 'You may not']], 'You may not swim.', 'corrected'],
  ['Rest now. Rest well.', [['Rest', 'Rest and drink']], 'Rest now. Rest well.', 'unplaced'],
  ['691 € now, 691 € later', [['691 €', '691 € in cash']], '691 € now, 691 € later', 'unplaced'],
  ['他不同意。她同意。', [['同意', '反对']], '他不同意。她同意。', 'unplaced'],
  ['It weighs 1,265 kg.', [['265', '300']], 'It weighs 1,265 kg.', 'unplaced'],
  [
    'Turn left, then right.',
    [
      ['left', 'right'],
      ['right', 'left'],
    ],
    'Turn right, then left.',
    'corrected',
    'corrected',
  ],
  [
    'Turn left.',
    [
      ['left', 'right'],
      ['Turn left', 'Go on'],
    ],
    'Turn right.',
    'corrected',
    'unplaced',
  ],
  [
    '| A | 6 h |\n| B | 8 h |',
    [['| A | 6 h |', '| A | 7 h |']],
    '| A | 6 h (GPT: 7 h) |\n| B | 8 h |',
    'open',
  ],
  ['| A | 6 h |\n| B | 8 h |', [['| A | 6 h |', '']], '| B | 8 h |', 'corrected'],
  ['Run `x ** 2`, **now**.', [['x ** 2', 'y ** 2']], 'Run `y ** 2`, **now**.', 'corrected'],
  ['Run `sleep 300`.', [['300', '400']], 'Run `sleep 300`.', 'unplaced'],
  ['[691 €](https://a.example/691)', [['691', '720']], '[691 € (GPT: 720 €)](https://a.example/691)', 'open'],
  ['[Offer](https://a.example/691)', [['691', '720']], '[Offer](https://a.example/691)', 'unplaced'],
  ['* Rest\n* Sleep', [['* Rest', '* Walk']], '* Walk\n* Sleep', 'corrected'],
  ['*very big* house', [['*very big', 'quite small']], '*quite small* house', 'corrected'],
  ['**Sleep:** little', [['Sleep: little', '**Sleep:** much']], '**Sleep:** much', 'corrected'],
  ['He said “go home”.', [['"go home"', '"stay here"']], 'He said “stay here”.', 'corrected'],
  ['Yes.', [['', 'Ask a doctor.']], 'Yes.', 'unplaced'],
])('of %j, changed by %j, %j is read', (says, edits = [], ...expected) => {
  expect(asRead({ says }, { says: 'Other.', edits })).toEqual(expected)
})

const CLOSED = 'The valley is closed to private cars; take a bus from town.'
const RENTAL = [
  'closed to private cars; take a bus from town',
  'best reached by rental car, except in winter',
] as const

it.each<[what: string, own: string, read: string]>([
  [
    "leaves the old one as it stands on one model's word",
    'Go hiking.',
    'The valley is closed to private cars; take a bus from town.',
  ],
  [
    'takes its place when the reviewer had written it by itself',
    'You reach the valley best by rental car, but not in winter.',
    'The valley is best reached by rental car, except in winter.',
  ],
])('another statement %s', (_case, own, read) => {
  expect(asRead({ says: CLOSED }, { says: own, edits: [RENTAL] })[0]).toBe(read)
})

it.each<[what: string, own: string, read: string]>([
  ["leaves it as it stands on one model's word", 'It depends.', 'Electric cars lose value faster now.'],
  [
    'takes its place when the reviewer had written it by itself',
    'Electric cars lose value more slowly than others.',
    'Electric cars lose value more slowly now.',
  ],
])('the contrary of a claim %s', (_case, own, read) => {
  const author = {
    says: 'Electric cars lose value faster now.',
    claims: ['Electric cars lose value faster.'],
  }
  const reviewer = { says: own, refutes: [0], edits: [['value faster', 'value more slowly']] } as const
  expect(asRead(author, reviewer)[0]).toBe(read)
})

it('leaves what follows from a denied statement as it stands, too', () => {
  const author = { says: 'Bread dries faster there. So keep it out.', claims: ['Bread dries faster.'] }
  const edits = [
    ['dries faster', 'dries more slowly'],
    ['keep it out', 'put it in'],
  ] as const
  const read = asRead(author, { says: 'It depends.', refutes: [0], edits })
  expect(read).toEqual([author.says, 'denied', 'denied'])
})

it.each([
  ['- **Value.** Old cars lose **little** of it.', ['Old cars ', ' of it.']],
  ['Well:\n- Old cars lose **little** of it.\n- New', ['Old cars ', ' of it.']],
])('of %j, the sentence around a change is told without marks', (says, around) => {
  const edits = [['lose **little**', 'lose much']] as const
  const { edits: shown } = editedReply(checked({ says }, { says: 'Other.', edits }), 'A', () => 'GPT')
  expect(shown[0]?.around).toEqual(around)
})

it('swaps two figures as the reviewer has them in its own answer', () => {
  const edits = [
    ['2.1 bar', '2.4 bar'],
    ['2.4 bar', '2.1 bar'],
  ] as const
  const read = asRead(
    { says: 'Front 2.1 bar, rear 2.4 bar.' },
    { says: 'Front 2.4 bar, rear 2.1 bar.', edits },
  )
  expect(read[0]).toBe('Front 2.4 bar, rear 2.1 bar.')
})

it.each<[what: string, own: Seat['edits'], read: string]>([
  ['names the very words', [['train', 'bus']], 'Take the bus (GPT: train).'],
  ['is a tiny one elsewhere', [['is', 'was']], 'Take the train.'],
  ['is an empty one', [['', 'More.']], 'Take the train.'],
])("a correction that the author's own change %s", (_case, edits, read) => {
  const reviewer = { says: 'This is the train.', edits: [['bus', 'train']] } as const
  expect(asRead({ says: 'Take the bus.', edits }, reviewer)[0]).toBe(read)
})

const MARKED = [
  '**Yes, you can** swim there, *but only* from `May` on: see [the rules](https://lake.example/rules_2024).',
  '* **Sleep:** little, and ~~never~~ rarely `x ** 2` by day\n* _Rest_ well; call `init(**kwargs)` or __main__',
  '| Town | Costs |\n|---|---|\n| **Husum** | *much* less |\n| Kiel | far `more` |',
  '> A quote with **bold *and nested* words** in it, don’t you think?\n\n```\na = b * c\n```',
  '他**不同意**这个方案，我们*同意*。 “Curly quotes” and snake_case_names stay.',
].join('\n\n')

it('puts a word into any copied passage as plain replacement does', () => {
  const pieces = MARKED.match(/[\p{L}\p{N}]+|[*_~`]+|[\s\S]/gu) ?? []
  const passages = pieces.flatMap((_, from) =>
    [1, 2, 5, 12, 30].map((length) => pieces.slice(from, from + length)),
  )
  const wrong = passages.filter((passage, place) => {
    const words = passage.filter((piece) => /\p{L}/u.test(piece))
    const copied = passage.join('')
    if (words.length === 0 || MARKED.split(copied).length !== 2) return false
    const changed = passage.with(passage.indexOf(words[place % words.length] ?? ''), 'zebra').join('')
    const [read] = asRead({ says: MARKED }, { says: 'Other.', edits: [[copied, changed]] })
    return read !== MARKED.replace(copied, () => changed)
  })
  expect(wrong).toEqual([])
})

it('in a letter takes a figure over that the user gave', () => {
  const version = checked(
    { says: '> I wake at seven now.' },
    { says: 'Hi!', edits: [['at seven now', 'at six now']] },
  )
  const asked = { ...version, snapshot: { ...version.snapshot, question: 'Write him: it barks at 6.' } }
  expect(editedReply(asked, 'A', () => 'GPT').summary.lead).toBe('> I wake at six now.')
})

it('changes nothing before both checks are in', () => {
  const version = {
    ...checked({ says: TOWER }, { says: '324 m', edits: [['330 m', '324 m']] }),
    checked: null,
  }
  expect(editedReply(version, 'A', () => 'GPT')).toEqual({ summary: { lead: TOWER, points: [] }, edits: [] })
})

const refutedClaim = { ...(real.checked?.[0] as CheckedClaim), owner: 'A', mark: 'disputed' } as const

it.each<[what: string, change: (version: VersionState) => VersionState, slots: readonly SeatSlot[]]>([
  ['stays with the one that is being read', (version) => version, ['A']],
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
    (version) => withMarks({ ...version, checked: [refutedClaim] }, 'agreed', 'agreed'),
    ['B'],
  ],
  ['is shared by two refuted ones', (version) => withMarks(version, 'disputed', 'unsupported'), ['B', 'A']],
  [
    'is not shared where one was merely not judged',
    (version) => withMarks(version, 'disputed', 'one_sided'),
    ['B'],
  ],
])('the lead %s', (_case, change, slots) => {
  const both = { ...checked({ says: 'One.' }, { says: 'Other.' }), checked: [] }
  const leading = leadingConclusions(change(withMarks(both, 'agreed', 'agreed')), () => 'GPT', 'A')
  expect(leading.map(({ answer }) => answer.slot)).toEqual(slots)
})

it.each<[a: ClaimMark, b: ClaimMark, older: readonly SeatSlot[], newer: readonly SeatSlot[]]>([
  ['conditional', 'agreed', ['B'], ['A']],
  ['conditional', 'one_sided', ['A', 'B'], ['A']],
  ['unsupported', 'conditional', ['B', 'A'], ['B']],
  ['agreed', 'agreed', ['A'], ['A']],
])(
  'of a %s and a %s answer, one from before checks could change it opens as it was read',
  (a, b, older, newer) => {
    const version = withMarks({ ...checked({ says: 'One.' }, { says: 'Other.' }), checked: [] }, a, b)
    const { A, B } = version.crossChecks as Record<SeatSlot, CrossCheckRecord>
    const unedited = ({ edits: _, ...check }: CrossCheckRecord) => check
    const slotsOf = (of: VersionState) =>
      leadingConclusions(of, () => 'GPT', 'A').map(({ answer }) => answer.slot)
    expect(slotsOf({ ...version, crossChecks: { A: unedited(A), B: unedited(B) } })).toEqual(older)
    expect(slotsOf({ ...version, crossChecks: { A, B: unedited(B) } })).toEqual(newer)
  },
)

const YES = 'Yes, it is a Monday. Go early.'
const NO = 'No, it is a Sunday. Go early.'
const turned = {
  [YES]: ['Yes, it is a Monday', 'No, it is a Sunday'],
  [NO]: ['No, it is a Sunday', 'Yes, it is a Monday'],
} as const

it.each<[what: string, a: Seat, b: Seat, marks: [ClaimMark, ClaimMark], read: readonly string[]]>([
  [
    'both where each corrects how the other one begins',
    { says: YES, edits: [turned[NO]] },
    { says: NO, edits: [turned[YES]] },
    ['agreed', 'agreed'],
    [YES, NO],
  ],
  [
    'both where the author of the corrected one found the other wrong as a whole',
    { says: YES },
    { says: NO, edits: [turned[YES]] },
    ['agreed', 'disputed'],
    [YES, NO],
  ],
  [
    'both where the author of the corrected one found the very claim wrong',
    { says: 'Yes, you can take it with milk. Go on.', refutes: [0] },
    {
      says: 'It is an antibiotic.',
      claims: ['Milk keeps it from working: never take both.'],
      edits: [['Yes, you can take it with milk', 'No, never take it with milk']],
    },
    ['agreed', 'agreed'],
    ['Yes, you can take it with milk. Go on.', 'It is an antibiotic.'],
  ],
  [
    'one where its author has nothing against the other',
    { says: YES },
    { says: NO, edits: [turned[YES]] },
    ['agreed', 'agreed'],
    [NO],
  ],
  [
    'one where the other begins with an amount that is open',
    { says: 'It is 330 m. Go.', edits: [['324 m', '330 m']] },
    { says: 'It is 324 m. Go.', edits: [['330 m', '324 m']] },
    ['agreed', 'agreed'],
    ['It is 330 m (GPT: 324 m). Go.'],
  ],
  [
    'one where each only adds to how the other begins',
    { says: YES, edits: [['No, it is a Sunday.', 'No, it is a Sunday. Rest.']] },
    { says: NO, edits: [['Yes, it is a Monday.', 'Yes, it is a Monday. Hurry up.']] },
    ['agreed', 'agreed'],
    ['Yes, it is a Monday. Hurry up. Go early.'],
  ],
])('at the top stands %s', (_case, a, b, [markA, markB], read) => {
  const version = withMarks({ ...checked(a, b), checked: [] }, markA, markB)
  const leading = leadingConclusions(version, () => 'GPT', 'A')
  expect(leading.map(({ summary }) => summary.lead)).toEqual(read)
  if (read.length > 1)
    expect(leading.flatMap(({ edits }) => edits.map(({ kind }) => kind))).toContain('unplaced')
})

function withBetter(
  version: VersionState,
  better: Partial<Record<SeatSlot, CrossCheckRecord['better']>>,
): VersionState {
  const { A, B } = version.crossChecks as Record<SeatSlot, CrossCheckRecord>
  const of = (check: CrossCheckRecord) => ({ ...check, better: better[check.reviewer] ?? null })
  return { ...version, crossChecks: { A: of(A), B: of(B) } }
}

function withMarks(version: VersionState, a: ClaimMark, b: ClaimMark): VersionState {
  const of = (slot: SeatSlot, mark: ClaimMark) => ({ slot, text: '', mark, finding: null, findings: [] })
  return { ...version, conclusionChecks: { A: of('A', a), B: of('B', b) } }
}
