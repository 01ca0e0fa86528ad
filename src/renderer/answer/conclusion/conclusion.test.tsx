import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentProps } from 'react'
import { afterEach, expect, it } from 'vitest'
import { citedAnswer, withAnswer } from '../../../../test/support/questions/cited-answers'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { DecisionThreshold } from '../../../shared/question/answer/decision-conditions'
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { CheckFinding, ClaimMark } from '../../../shared/question/checks'
import type { ConclusionCheck, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { i18n } from '../../texts/i18n'
import { templateSeatName } from '../model/seats'
import { ChatVerdict } from './chat-verdict'
import { decisionNote, thresholdText } from './decision-texts'
import { ChatRawAnswers } from './raw-answers'

afterEach(cleanup)

/** An answer that stored no reply: what stands at the top follows from the checks. */
const quick = withAnswer(await citedAnswer('quick'), { summaryFrom: undefined }).view
const deep = await sampleView({ tier: 'deep', kind: 'choice' })
const single = await sampleView({ tier: 'single' })
const versionOf = (view: QuestionView) => view.versions[0] as VersionState
const nameOf = (slot: SeatSlot, view = quick) => templateSeatName(view, versionOf(view), slot)

function show(
  view: QuestionView,
  changes: Partial<VersionState> = {},
  props: Partial<ComponentProps<typeof ChatVerdict>> = {},
) {
  const version = { ...versionOf(view), ...changes }
  const { container } = render(<ChatVerdict view={view} version={version} {...props} />)
  const texts = (selector: string) =>
    [...container.querySelectorAll(selector)].map((each) => each.textContent)
  return { text: container.textContent, texts }
}

it('shows one conclusion when neither was agreed to, with what is held against it, and how the other one begins', () => {
  const check = (slot: SeatSlot, mark: ClaimMark, checkableReason: string) => {
    const real = versionOf(quick).conclusionChecks?.[slot]?.finding as CheckFinding
    return {
      slot,
      text: '',
      mark,
      findings: [],
      finding: { ...real, checkableReason, proposedCorrection: 'Wait.' },
    }
  }
  const conclusionChecks = {
    A: check('A', 'disputed', 'Too dear.'),
    B: check('B', 'unsupported', 'No `data`.'),
  }
  const { texts } = show(quick, { conclusionChecks }, { detail: 'quick' })
  const [ofB, ofA] = (['B', 'A'] as const).map((slot) => versionOf(quick).initial[slot]?.summary?.lead)
  expect(texts('.chat-verdict__lead p:first-child')).toEqual([ofB?.split('\n', 1)[0]])
  expect(texts('.note')).toEqual([
    `${nameOf('B')} wrote this; ${nameOf('A')} sees too little evidence for it`,
    expect.stringMatching(/^Claude.*: No data\.$/),
    'Proposed correction: Wait.',
  ])
  expect(texts('.note code')).toEqual(['data'])
  expect(texts('.notice')).toEqual([expect.stringContaining(ofA?.slice(0, 40) ?? '')])
})

it('draws the table of a correction, and gives of a refuted answer only the first line and the reason', () => {
  const table = '| Rate | Payment |\n|---|---|\n| 4 % | 1,584 |'
  const answer = versionOf(quick).initial.B as FirstAnswer
  const summary = { lead: 'Side **by** side\n\n- one', points: [{ heading: 'Rates', text: table }] }
  const initial = { ...versionOf(quick).initial, B: { ...answer, summary } }
  const check = (mark: ClaimMark): ConclusionCheck => {
    const real = versionOf(quick).conclusionChecks?.B?.finding as CheckFinding
    const finding = { ...real, checkableReason: 'One is off.', proposedCorrection: table }
    return { slot: 'B', text: '', mark, findings: [], finding }
  }
  const { A } = versionOf(quick).conclusionChecks ?? {}
  const refuted = show(quick, { initial, conclusionChecks: { ...(A && { A }), B: check('disputed') } })
  expect(refuted.texts('.notice')).toEqual([
    `${nameOf('B')} answered “Side by side…”${nameOf('A')} says this is wrong: One is off.`,
  ])

  const baseless = { A: { ...check('unsupported'), slot: 'A' as const }, B: check('unsupported') }
  expect(show(quick, { initial, conclusionChecks: baseless }).texts('.note td')).toEqual(['4 %', '1,584'])
})

it('says of an answer that its author has given up that this was so at first', async () => {
  const run = correctedQuestion(
    {
      says: 'Yes, go now.',
      calls: { 'B.conclusion.v1': 'incorrect' },
      edits: [{ passage: 'No, stay', text: 'Yes, go now' }],
    },
    { says: 'No, stay.' },
  )
  await run.engine.run()
  expect(show(run.view()).texts('.notice')).toEqual([
    `At first, ${nameOf('B')} answered “No, stay”${nameOf('A')} says this is wrong: So it is.`,
  ])
})

it('leaves by-line and decision to the deep layout', () => {
  expect(show(deep, {}, { detail: 'deep' }).texts('.note, button')).toEqual([])
  expect(show(deep).texts('.note, button')).toEqual([
    `Organized by ${nameOf('A', deep)} · ${nameOf('B', deep)}: reviewed this complete version`,
    'When this recommendation holds ›',
    expect.stringMatching(/^recommendation: 1 · /),
  ])
})

it.each([
  ['approved', /^This section had the same final re-check by GPT/],
  ['open_items', /^This section had the same final re-check by GPT/],
  ['missing', /^This section was not re-checked by the other AI/],
] as const)('says of a decision whose review is %s whether there was one', (review, note) => {
  const version = versionOf(deep)
  const answer = { ...(version.answer as DeepAnswer), review }
  expect(decisionNote(i18n.t, deep, version, answer)).toMatch(note)
})

it('opens the decision into five rows, with the focus still on its button', () => {
  const { texts } = show(deep)
  const toggle = screen.getByRole('button', { expanded: false })
  toggle.focus()
  fireEvent.click(toggle)
  expect(texts('.chat-sections > dt')).toEqual(['Facts', 'Assumptions', 'Advice', 'Changes if', 'To confirm'])
  expect(screen.getByText(/^This section had the same final re-check by GPT/)).toBeDefined()
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Collapse', expanded: true }))
})

it.each<[Partial<DecisionThreshold>, string]>([
  [{ calculationEvidenceIds: ['S2', 'M1', 'S10'] }, 'Calculated from: [2] [10]'],
  [{ calculationEvidenceIds: ['M1'] }, 'Calculated from: the bills'],
  [{ thresholdWithoutBasis: true }, 'Directional, not calculated'],
  [{ precise: false }, 'Directional, not calculated'],
])('words the basis of the threshold %j', (row, text) => {
  const precise = { condition: '', change: '', basis: 'the bills', precise: true, calculationEvidenceIds: [] }
  expect(thresholdText(i18n.t, { ...precise, ...row })).toBe(text)
})

it('lists the original claims on request, with a verdict only where there is one', () => {
  const version = versionOf(quick)
  const checked = version.checked?.slice(0, 1) ?? null
  render(<ChatRawAnswers view={quick} version={{ ...version, checked }} />)
  for (const line of screen.getAllByText(/^\d+ claims ›$/)) fireEvent.click(line)
  expect(screen.getAllByText(/ wrote this; /).map((note) => note.textContent)).toEqual([
    `${nameOf('A')} wrote this; ${nameOf('B')} agrees`,
  ])
  expect(render(<ChatRawAnswers view={single} version={versionOf(single)} />).container.innerHTML).toBe('')
})
