/** Whatever can be opened around a settled reply tells of no quarrel that has ended. */
import { fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../test/support/questions/corrected-question'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import type { VersionState } from '../../shared/question/version-state'
import { ChatRawAnswers } from '../answer/conclusion/raw-answers'
import { factCheckLines } from '../answer/detail/basis/fact-checks'
import { useAppearance } from '../state/appearance'
import { i18n } from '../texts/i18n'
import { ChatBasisPanel } from './basis/basis-panel'
import { ChatAnswer } from './card/answer-card'

bridgeUnderTest()
beforeEach(() => useAppearance.setState({ answerDetail: true }))

const DAYS = 'It takes 4 days.'
const WEEKS = 'It takes 4 weeks.'
const toDays = { passage: '4 weeks', text: '4 days' }
const toWeeks = { passage: '4 days', text: '4 weeks' }
const withCall = { passage: WEEKS, text: `${WEEKS} Call them first.` }
const refuted = (...ids: readonly string[]) =>
  Object.fromEntries(ids.map((id) => [`${id}.v1`, 'incorrect' as const]))

it.each<[what: string, a: Part, b: Part, reply: string]>([
  [
    'a claim and the answer with it, which the other one accepts in the end',
    { says: WEEKS, calls: refuted('B.c1', 'B.conclusion'), edits: [toWeeks] },
    { says: DAYS, calls: refuted('A.c1', 'A.conclusion'), edits: [{ ...toDays, word: 'passage' }] },
    WEEKS,
  ],
  [
    'an answer as a whole only',
    { says: WEEKS, calls: refuted('B.conclusion'), edits: [toWeeks] },
    { says: DAYS, calls: refuted('A.conclusion'), edits: [{ ...toDays, word: 'passage' }] },
    WEEKS,
  ],
  [
    'a warning, by a condition that came with a change',
    {
      says: 'Never soak it overnight: that is deadly.',
      calls: refuted('B.c1'),
      edits: [{ passage: 'Soak it overnight', text: 'Never soak it overnight' }],
    },
    {
      says: 'Soak it overnight.',
      calls: { 'A.c1.v1': 'conditional', 'A.conclusion.v1': 'conditional' },
      edits: [
        {
          passage: 'Never soak it overnight',
          text: 'Soak it overnight in winter only',
          claimIds: ['A.c1.v1'],
          word: 'passage',
        },
      ],
    },
    'Never soak it overnight: that is deadly.',
  ],
  [
    'the answer that was read first, and accepts what it rests on',
    {
      says: 'Yes, go: it is open.',
      claims: ['It is open.'],
      edits: [{ passage: 'It is closed', text: 'It is open', ownClaimIds: ['A.c1.v1'] }],
    },
    { says: 'It is closed.', calls: refuted('A.c1', 'A.conclusion') },
    'Yes, go: it is open.',
  ],
  [
    'the answer that was read first, whose author gives way',
    {
      says: 'Yes, go.',
      calls: refuted('B.conclusion'),
      edits: [{ passage: 'No, stay', text: 'Yes, go', word: 'passage' }],
    },
    {
      says: 'No, stay.',
      calls: refuted('A.c1', 'A.conclusion'),
      edits: [{ passage: 'Yes, go', text: 'No, stay' }],
    },
    'No, stay.',
  ],
  [
    'nothing, since it could not judge the claim that it then accepts',
    { says: WEEKS, edits: [{ ...toWeeks, ownClaimIds: ['A.c1.v1'] }] },
    { says: DAYS, calls: { 'A.c1.v1': 'not_checked' }, edits: [withCall] },
    withCall.text,
  ],
  [
    'nothing of what it could not judge in the answer that it prefers',
    { says: DAYS, calls: { 'B.c1.v1': 'not_checked' }, edits: [withCall], better: 'other' },
    { says: WEEKS, edits: [{ ...toWeeks, ownClaimIds: ['B.c1.v1'] }] },
    withCall.text,
  ],
  [
    'a claim that it could not judge, and that its author then corrects',
    { says: DAYS },
    {
      says: 'Four weeks.',
      calls: { 'A.c1.v1': 'not_checked' },
      edits: [{ ...toWeeks, claimIds: ['A.c1.v1'] }],
    },
    WEEKS,
  ],
])('where one AI first objected to %s', async (_, a, b, reply) => {
  const run = correctedQuestion(a, b)
  await run.engine.run()
  const view = run.view()
  const { container } = render(
    <>
      <ChatAnswer view={view} index={0} stopCause={null} onCite={() => {}} onContinue={() => {}} />
      <ChatBasisPanel view={view} focusSource={null} />
    </>,
  )
  // What is opened may have something to open in it.
  for (let depth = 0; depth < 2; depth += 1) {
    for (const fold of container.querySelectorAll('[aria-expanded="false"]')) fireEvent.click(fold)
  }
  const told = container.textContent ?? ''
  expect(told).toContain(reply)
  expect(told).toMatch(/Open disagreements ?None/)
  expect(told).not.toMatch(
    /disagrees|says otherwise|Still disputed|agrees on a condition|Holds on a condition|Condition:|Only \w+ says|One side|partly checked|re-checked/,
  )
})

it('tells what was taken back beside the originals, and in the record of the checks', async () => {
  const run = correctedQuestion(
    { says: WEEKS, calls: refuted('B.c1', 'B.conclusion'), edits: [toWeeks] },
    { says: DAYS, calls: refuted('A.c1', 'A.conclusion'), edits: [{ ...toDays, word: 'passage' }] },
  )
  await run.engine.run()
  const view = run.view()
  const version = view.versions[0] as VersionState
  const { container } = render(<ChatRawAnswers view={view} version={version} />)
  for (const line of screen.getAllByText('1 claim ›')) fireEvent.click(line)
  expect(container.textContent).toMatch(
    /Claude[^;]*wrote this; GPT[^;]*agrees.*GPT[^;]*wrote this; Claude[^;]*disagrees/,
  )
  expect(factCheckLines(i18n.t, view, version)).toEqual([
    "Claude checked 1 fact of GPT's: wrong 1",
    "GPT checked 1 fact of Claude's: wrong 1, 1 objection settled since",
  ])
})
