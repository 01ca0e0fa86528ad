import { expect, it } from 'vitest'
import { sampleView } from '../../../test/support/questions/question-run'
import type { FirstAnswer } from '../question/answer/first-answer'
import type { CheckFinding, CheckVerdict, CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'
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

const EDITS = [
  { passage: 'Cooler radiators raise efficiency', text: 'Larger radiators raise efficiency', reason: 'why' },
]

it('settles what stands corrected in the reply', () => {
  const check = { ...(real.crossChecks.B as CrossCheckRecord), edits: EDITS }
  const settled = settledTargets({ ...real, crossChecks: { ...real.crossChecks, B: check } })
  expect(settled.get('A.c1.v1')).toBe('corrected')
})

it.each<[what: string, upheld: boolean, settled: 'corrected' | undefined]>([
  ['accepts the other answer', false, 'corrected'],
  ['objects to it', true, undefined],
])(
  'of a wrong claim that the corrected reply no longer shows, whose writer %s',
  (_case, upheld, expected) => {
    const { A, B } = real.crossChecks as Record<SeatSlot, CrossCheckRecord>
    const claims = real.initial.A?.claims.map((claim) => ({ ...claim, text: 'A day takes 0.42 kWh.' })) ?? []
    const [finding] = B.findings as [CheckFinding]
    const wrong = { ...finding, verdict: 'incorrect', proposedCorrection: 'A day takes 0.48 kWh.' } as const
    const settled = settledTargets({
      ...real,
      initial: { ...real.initial, A: { ...(real.initial.A as FirstAnswer), claims } },
      crossChecks: { A: upheld ? A : { ...A, findings: [] }, B: { ...B, edits: EDITS, findings: [wrong] } },
    })
    expect(settled.get(wrong.targetClaimId)).toBe(expected)
  },
)

it('settles nothing before both checks are in, in an older answer, or of the answer that is read', () => {
  const { A, B } = real.crossChecks as Record<SeatSlot, CrossCheckRecord>
  const older = ({ edits, ...check }: CrossCheckRecord): CrossCheckRecord => check
  expect(settledTargets({ ...real, checked: null }).size).toBe(0)
  expect(settledTargets({ ...real, crossChecks: { A: older(A), B: older(B) } }).size).toBe(0)
  expect([...settledTargets(real).keys()].filter((id) => id.startsWith('A'))).toEqual([])
})
