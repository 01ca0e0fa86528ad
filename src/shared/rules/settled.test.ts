import { expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import type { CheckFinding, CheckVerdict, CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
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

it('settles what stands corrected in the reply', () => {
  const edits = [
    {
      passage: 'Cooler radiators raise efficiency',
      text: 'Larger radiators raise efficiency',
      reason: 'why',
    },
  ]
  const check = { ...(real.crossChecks.B as CrossCheckRecord), edits }
  const settled = settledTargets({ ...real, crossChecks: { ...real.crossChecks, B: check } })
  expect(settled.get('A.c1.v1')).toBe('corrected')
})

it('settles nothing before both checks are in, or of the answer that is read', () => {
  expect(settledTargets({ ...real, checked: null }).size).toBe(0)
  expect([...settledTargets(real).keys()].filter((id) => id.startsWith('A'))).toEqual([])
})
