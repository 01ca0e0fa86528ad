import { describe, expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { ClaimMark } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionKind, SeatSlot } from '../../../shared/question/vocabulary'
import { summaryLength, userNumbering, withUserNumbers } from './summary'
import { chosenVerdict, draftOf, shownVerdict, verdictOf } from './verdict'

const quick = await sampleView()
const deep = await sampleView({ tier: 'deep', kind: 'choice' })

const summary = (lead: string, ...headings: string[]): Summary => ({
  lead,
  points: headings.map((heading) => ({ heading, text: '' })),
})

type Seat = { readonly mark?: ClaimMark; readonly summary?: Summary; readonly recommends?: boolean }

/** The quick question before its answer; seat A was the first to land. */
function unanswered(seats: Record<SeatSlot, Seat>, question = 'Which?', kind: QuestionKind = 'answer') {
  const real = quick.versions[0] as VersionState
  const version: VersionState = {
    ...real,
    snapshot: { ...real.snapshot, question, outputScope: { language: 'en', kind } },
    answer: null,
    initial: {},
    conclusionChecks: {},
  }
  for (const slot of ['A', 'B'] as const) {
    const { mark, recommends, ...own } = seats[slot]
    const first = real.initial[slot]
    if (!first) throw new Error('Both seats answer')
    const claims = first.claims.filter((claim) => recommends || claim.kind !== 'recommendation')
    version.initial[slot] = { ...first, claims, summary: summary('Same.'), ...own }
    if (mark) version.conclusionChecks = { ...version.conclusionChecks, [slot]: { mark } }
  }
  return version
}

describe('the choice between two first answers', () => {
  it.each<[string, Seat, Seat, SeatSlot, ClaimMark]>([
    ['an agreed one over a conditional one', { mark: 'conditional' }, { mark: 'agreed' }, 'B', 'agreed'],
    ['a conditional one over an unjudged one', {}, { mark: 'conditional' }, 'B', 'conditional'],
    ['an unjudged one over a disputed one', { mark: 'disputed' }, {}, 'B', 'one_sided'],
    ['the first when both are faulted', { mark: 'disputed' }, { mark: 'unsupported' }, 'A', 'disputed'],
    ['the first of two equal ones', { mark: 'agreed' }, { mark: 'agreed' }, 'A', 'agreed'],
    ['the shorter', { mark: 'agreed' }, { mark: 'agreed', summary: summary('No.') }, 'B', 'agreed'],
  ])('takes %s', (_, A, B, slot, mark) => {
    expect(chosenVerdict(quick, unanswered({ A, B }))).toMatchObject({ slot, mark, deep: false })
  })

  it("prefers the summary that keeps the user's numbering, though longer, and numbers it", () => {
    const A = { mark: 'agreed', summary: summary('', 'a', 'b', 'c') } as const
    const B = { mark: 'agreed', summary: summary('A long lead.', 'Costs', 'Noise') } as const
    expect(verdictOf(quick, unanswered({ A, B }, '1) costs? 2) noise?'))?.summary).toEqual(
      summary('A long lead.', '1) Costs', '2) Noise'),
    )
  })

  it('takes the advising seat outright, no stronger than its advice', () => {
    const { answer, checked } = quick.versions[0] as VersionState
    const decisionConditions = deep.versions[0]?.answer?.decisionConditions ?? null
    if (answer?.tier !== 'quick' || !checked || !decisionConditions) throw new Error('No sample')
    const version: VersionState = {
      ...unanswered({ A: { mark: 'agreed' }, B: { mark: 'agreed' } }),
      answer: { ...answer, decisionConditions, decisionConditionsFrom: 'B' },
      checked: checked.map((row) => ({
        ...row,
        mark: row.owner === 'B' ? 'conditional' : 'disputed',
        claim: { ...row.claim, kind: 'recommendation', essential: true },
      })),
    }
    expect(chosenVerdict(quick, version)).toMatchObject({ slot: 'B', mark: 'conditional' })
    expect(draftOf(quick, version)?.slot).toBe('A')
  })

  it('follows the seat that streamed first while none has landed', () => {
    const streaming = (A: string, B: string): VersionState => ({
      ...unanswered({ A: {}, B: {} }),
      initial: {},
      summaryStreams: { B: summary(B), A: summary(A) },
    })
    expect(chosenVerdict(quick, streaming('a', 'b'))?.slot).toBe('B')
    expect(chosenVerdict(quick, streaming('a', ''))?.slot).toBe('A')
    expect(chosenVerdict(quick, streaming('', ''))).toBeNull()
  })
})

it.each<[Seat, QuestionKind, string | undefined]>([
  [{ recommends: true }, 'answer', undefined],
  [{ recommends: true }, 'choice', undefined],
  [{ recommends: true, mark: 'agreed' }, 'choice', 'choicePending'],
  [{ recommends: true, mark: 'agreed' }, 'answer', 'shown'],
  [{}, 'answer', 'shown'],
])('before the answer, %j in a question of the kind %s gives %s', (A, kind, shown) => {
  expect(shownVerdict(quick, unanswered({ A, B: {} }, 'Which?', kind))?.kind).toBe(shown)
})

it('takes from a deep answer without a summary only a bold first line', () => {
  const version = deep.versions[0] as VersionState
  const { answer } = version
  if (answer?.tier !== 'deep') throw new Error('No sample')
  const written = (text: string) =>
    chosenVerdict(deep, { ...version, answer: { ...answer, summary: undefined, text, review: 'open_items' } })
  expect(written('**Yes.**\n\nMore.')).toMatchObject({ summary: summary('**Yes.**'), mark: 'one_sided' })
  expect(written('**Yes,\nbut.**\n\nMore.')).toBeNull()
  expect(chosenVerdict(deep, version)).toMatchObject({ mark: 'agreed', deep: true })
})

describe("the user's numbering", () => {
  it('is that of the latest message, else of the question', () => {
    const numberingAfter = (text: string) =>
      userNumbering({ ...quick.snapshot, question: '1. a 2. b', additions: [{ id: 'u1', text, at: 0 }] })
    expect(numberingAfter('1、甲；2、乙')).toEqual(['1、', '2、'])
    expect(numberingAfter('And in winter?')).toEqual(['1.', '2.'])
  })

  it.each([summary('', 'a'), summary('1) x 2) y', 'a', 'b'), summary('', 'a', '(2) b')])(
    'leaves %j alone',
    (own) => expect(withUserNumbers(own, ['1)', '2)'])).toBe(own),
  )
})

it('weighs a Latin letter half, a blank nothing, and any other character one', () => {
  expect(summaryLength(summary('ab 1, 好', '😀'))).toBe(4.5)
})
