import { describe, expect, it } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { ClaimMark } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionKind, SeatSlot } from '../../../shared/question/vocabulary'
import { pointText, userNumbering, withUserNumbers } from '../../../shared/rules/summaries'
import { isCheckedBeside, shownVerdict, verdictOf } from './verdict'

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
    [
      'the first, though it holds on a condition',
      { mark: 'conditional' },
      { mark: 'agreed' },
      'A',
      'conditional',
    ],
    ['the first, though nobody judged it', {}, { mark: 'agreed' }, 'A', 'one_sided'],
    ['an unjudged one over a disputed one', { mark: 'disputed' }, {}, 'B', 'one_sided'],
    [
      'one without a basis over a refuted one',
      { mark: 'disputed' },
      { mark: 'unsupported' },
      'B',
      'unsupported',
    ],
    ['the first of two refuted ones', { mark: 'disputed' }, { mark: 'disputed' }, 'A', 'disputed'],
    [
      'the first of two agreed ones',
      { mark: 'agreed' },
      { mark: 'agreed', summary: summary('No.') },
      'A',
      'agreed',
    ],
  ])('takes %s', (_, A, B, slot, mark) => {
    expect(verdictOf(quick, unanswered({ A, B }))).toMatchObject({ slot, mark, deep: false })
  })

  it("prefers the summary that keeps the user's numbering, though longer, and numbers it", () => {
    const A = { mark: 'agreed', summary: summary('', 'a', 'b', 'c') } as const
    const B = { mark: 'agreed', summary: summary('A long lead.', 'Costs', 'Noise') } as const
    expect(verdictOf(quick, unanswered({ A, B }, '1) costs? 2) noise?'))?.summary).toEqual(
      summary('A long lead.', '1) Costs', '2) Noise'),
    )
  })

  it('follows the seat that streamed first while none has landed', () => {
    const streaming = (A: string, B: string): VersionState => ({
      ...unanswered({ A: {}, B: {} }),
      initial: {},
      summaryStreams: { B: summary(B), A: summary(A) },
    })
    expect(verdictOf(quick, streaming('a', 'b'))?.slot).toBe('B')
    expect(verdictOf(quick, streaming('a', ''))?.slot).toBe('A')
    expect(verdictOf(quick, streaming('', ''))).toBeNull()
  })
})

it('holds back what to choose until both checks are in, and no other advice', () => {
  const kindOf = (kind: QuestionKind, more: Partial<VersionState> = {}) =>
    shownVerdict(quick, { ...unanswered({ A: { recommends: true }, B: {} }, 'Which?', kind), ...more })?.kind
  const unchecked = { checked: null }
  expect([kindOf('choice', unchecked), kindOf('choice'), kindOf('answer', unchecked)]).toEqual([
    'choicePending',
    'shown',
    'shown',
  ])
})

it.each<[ClaimMark, ClaimMark, SeatSlot]>([
  ['disputed', 'unsupported', 'B'],
  ['unsupported', 'disputed', 'A'],
  ['one_sided', 'conditional', 'A'],
  ['agreed', 'disputed', 'A'],
])('of a %s and a %s conclusion this one stands at the top: %s', (A, B, slot) => {
  const version = unanswered({ A: { mark: A }, B: { mark: B } })
  expect(verdictOf(quick, version)?.slot).toBe(slot)
})

it('takes from a deep answer without a summary only a bold first line', () => {
  const version = deep.versions[0] as VersionState
  const { answer } = version
  if (answer?.tier !== 'deep') throw new Error('No sample')
  const written = (text: string) =>
    verdictOf(deep, { ...version, answer: { ...answer, summary: undefined, text, review: 'open_items' } })
  expect(written('**Yes.**\n\nMore.')).toMatchObject({ summary: summary('**Yes.**'), mark: 'one_sided' })
  expect(written('**Yes,\nbut.**\n\nMore.')).toBeNull()
  expect(verdictOf(deep, version)).toMatchObject({ mark: 'agreed', deep: true })
})

it('reads what a single answer says behind its points as its end', async () => {
  const single = await sampleView({ tier: 'single' })
  const version = single.versions[0] as VersionState
  const { answer } = version
  if (answer?.tier !== 'single') throw new Error('No sample')
  const written = { ...answer, page: true as const, summary: summary('Yes.', 'Why'), analysis: 'Take care.' }
  expect(verdictOf(single, { ...version, answer: written })?.summary.points.at(-1)).toEqual({
    heading: '',
    text: 'Take care.',
  })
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

it.each([
  ['4 %', 'Rates: 4 %'],
  ['| Rate |\n|---|', 'Rates: \n\n| Rate |\n|---|'],
])('writes the point %j so that a table stays one', (text, written) =>
  expect(pointText({ heading: 'Rates', text })).toBe(written),
)

it('a draft below which the user has written on counts as being checked without a break, until the last judge has spoken', async () => {
  const found: boolean[] = []
  const onEvent = () => {
    const view = run.view()
    const [first, next] = view.versions
    if (first && next) found.push(isCheckedBeside(view, first))
  }
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.' },
    { says: 'Every 6 hours.', edits: [{ passage: '4', text: '6' }] },
    { web: 'off', options: { onEvent } },
  )
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  run.engine.interject('And tomorrow?')
  await run.pass(0)
  checks.open()
  await run.pass(0)
  expect(found.filter((each, place) => each !== found[place - 1])).toEqual([true, false])
})

it.each<[why: string, held: Cue, capUsd: number]>([
  ['the replies of the checks could not be read', { phase: 'cross_check' }, 100],
  ['the spend cap keeps the checks from starting', { slot: 'B', phase: 'initial' }, 0.008],
  ['the spend cap keeps the last word from starting', { phase: 'cross_check' }, 0.02],
])('and no longer where %s', async (_, cue, capUsd) => {
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.' },
    { says: 'Every 6 hours.', edits: [{ passage: '4', text: '6' }] },
    { web: 'off', options: { spendCapUsdFor: () => capUsd } },
  )
  if (capUsd === 100) run.script.rewrite({ phase: 'cross_check', questionVersion: 1 }, () => 'Sorry.')
  const held = run.script.hold({ ...cue, questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  run.engine.interject('And tomorrow?')
  await run.pass(0)
  held.open()
  await run.pass(60_000)
  const view = run.view()
  const [first] = view.versions as [VersionState]
  expect([view.versions.length, view.run.status]).toEqual([2, 'running'])
  expect(isCheckedBeside(view, first)).toBe(false)
})
