import { expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import type { AnswerClaim, FirstAnswer } from '../question/answer/first-answer'
import type { AnswerEdit, CheckFinding, ClaimMark, CrossCheckRecord } from '../question/checks'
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
    const { edits = [], refutes = [], contradictedByPage = [] } = seats[reviewer]
    const finding = real.crossChecks.A?.findings[0] as CheckFinding
    return {
      ...(real.crossChecks[reviewer] as CrossCheckRecord),
      edits: edits.map(([passage, text]): AnswerEdit => ({ passage, text, reason: 'why' })),
      better: null,
      findings: refutes.map((at) => ({ ...finding, targetClaimId: `${target}${at}`, verdict: 'incorrect' })),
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
    'The tower is 330 m (GPT says 324 m) tall.',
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
    'The tower is 330 m (GPT says 324 m) tall.',
    'open',
  ],
  [
    'stands beside it when the author refuted the claim that holds the new figure',
    { says: TOWER, refutes: [0] },
    { says: 'It is 324 metres.', claims: ['It is 324 m tall.'], edits: [['330 m', '324 m']] },
    'The tower is 330 m (GPT says 324 m) tall.',
    'open',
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
    'The tower is 330 m (GPT says 324 m) tall.',
    'open',
  ],
  [
    'is not proved by the same digit of something else',
    { says: 'Wait 6 hours.' },
    { says: 'Take 4 tablets at most.', edits: [['6 hours', '4 hours']] },
    'Wait 6 hours (GPT says 4 hours).',
    'open',
  ],
  [
    'counts in words too',
    { says: 'Wait six hours.' },
    { says: 'Wait a while.', edits: [['six hours', 'four hours']] },
    'Wait six hours (GPT says four hours).',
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
    'stands beside it in the language of the answer',
    { says: '铁塔高 330 米。' },
    { says: '很高。', edits: [['330 米', '324 米']] },
    '铁塔高 330 米（GPT 认为是 324 米）。',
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
    'It costs **much less today**.',
    'corrected',
  ],
  [
    'takes marks of its own for those around the passage',
    'Take the **train** there.',
    [['train', '**bus**']],
    'Take the **bus** there.',
    'corrected',
  ],
  [
    'mends what is wrong wherever it stands',
    'Go to Nikko. Nikko is near.',
    [['Nikko', 'Hakone']],
    'Go to Hakone. Hakone is near.',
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
