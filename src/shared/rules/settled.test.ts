import { expect, it } from 'vitest'
import { checkedAnswers } from '../../../test/support/questions/checked-answers'
import { sampleView } from '../../../test/support/questions/question-run'
import type { QuickAnswer } from '../question/answer/quick-answer'
import type { CheckFinding, CheckVerdict, CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
import { replyToStore } from './conclusions'
import { settledTargets } from './settled'

const real = (await sampleView({ staging: { disagreement: true } })).versions[0] as VersionState

/** Seat A's answer is read. It found a claim of B's wrong, and B's check passes `verdict` on one of A's. */
function withVerdict(verdict: CheckVerdict): VersionState {
  const check = real.crossChecks.B as CrossCheckRecord
  const finding = check.findings[0] as CheckFinding
  return {
    ...real,
    crossChecks: { ...real.crossChecks, B: { ...check, findings: [{ ...finding, verdict }] } },
  }
}

it.each<[CheckVerdict, 'dropped' | undefined]>([
  ['supported', 'dropped'],
  ['conditional', 'dropped'],
  ['not_checked', 'dropped'],
  ['incorrect', undefined],
  ['unsupported', undefined],
])(
  'whoever calls a claim of the reply %s leaves what was held against its own answer %s',
  (verdict, settled) => {
    expect(settledTargets(withVerdict(verdict)).get('B.c2.v1')).toBe(settled)
  },
)

it.each([
  ['text', 'corrected'],
  ['passage', undefined],
  ['unsure', undefined],
] as const)(
  'a claim that a change names is settled where its author calls the %s right: %s',
  (right, settled) => {
    const edits = [['It is 330 m', 'It is 324 m', right, { claimIds: ['A0'] }]] as const
    const version = checkedAnswers({ says: 'It is 330 m.' }, { says: 'Other.', edits })
    const reply = replyToStore(version, { authors: { A: '', B: '' }, reviewers: { A: '', B: '' } })
    const answer = { ...(real.answer as QuickAnswer), ...reply }
    expect(settledTargets({ ...version, answer }).get('A0')).toBe(settled)
  },
)

it('settles nothing before both checks are in, or of the answer that is read', () => {
  expect(settledTargets({ ...real, checked: null }).size).toBe(0)
  expect([...settledTargets(real).keys()].filter((id) => id.startsWith('A'))).toEqual([])
})
