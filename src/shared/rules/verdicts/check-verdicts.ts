/** How grave the verdicts of a check are, and what can be read off a whole check by them. */
import type { CheckFinding, CheckVerdict, ClaimMark, CrossCheckRecord } from '../../question/checks'

/** The verdicts that find fault. */
export const ISSUE_VERDICTS: ReadonlySet<CheckVerdict> = new Set(['incorrect', 'unsupported', 'conditional'])

/** The verdicts of a claim that was checked, the gravest first. */
export const COUNTED_VERDICTS = ['incorrect', 'unsupported', 'conditional', 'supported'] as const

export const GRAVITY: Readonly<Record<CheckVerdict, number>> = Object.freeze({
  incorrect: 4,
  unsupported: 3,
  conditional: 2,
  supported: 1,
  not_checked: 0,
})

/**
 * What became of something that a check held against an answer, where nobody upholds it any more:
 * - `kept`: the claim stands in the answer after all.
 * - `corrected`: it stands there as the other seat corrected it.
 * - `amended`: its author has put it right itself.
 * - `dropped`: it is not in the answer, whose writer had corrected it.
 */
export type Settlement = 'kept' | 'corrected' | 'amended' | 'dropped'

/** By the ids of the targets, conclusions included. */
export type SettledTargets = ReadonlyMap<string, Settlement>

const WEAKEST_FIRST: readonly ClaimMark[] = ['disputed', 'unsupported', 'conditional', 'one_sided', 'agreed']

export function weakestMark(marks: readonly ClaimMark[]): ClaimMark | null {
  return WEAKEST_FIRST.find((mark) => marks.includes(mark)) ?? null
}

/** Whether the other seat speaks against the claim. */
export function isContested(mark: ClaimMark): boolean {
  return mark === 'disputed' || mark === 'unsupported'
}

/** Whether the finding speaks against its target. */
export function refutes({ verdict }: Pick<CheckFinding, 'verdict'>): boolean {
  return verdict === 'incorrect' || verdict === 'unsupported'
}

/** Findings of equal gravity keep their order. */
export function gravestFirst(findings: readonly CheckFinding[]): CheckFinding[] {
  return [...findings].sort((one, other) => GRAVITY[other.verdict] - GRAVITY[one.verdict])
}

/** The findings on claims and decision rows, then those on the conclusion. */
export function allFindings(check: CrossCheckRecord): CheckFinding[] {
  return [...check.findings, ...(check.conclusionFindings ?? [])]
}

/** Whether the check came to anything: a verdict, or a change of the answer. */
export function hasJudged(check: CrossCheckRecord): boolean {
  return (
    (check.edits ?? []).some(({ isOwn }) => !isOwn) ||
    allFindings(check).some(({ verdict }) => verdict !== 'not_checked')
  )
}

export function substantiveFindings(check: CrossCheckRecord): number {
  return allFindings(check).filter(({ verdict }) => ISSUE_VERDICTS.has(verdict)).length
}

export function finds(check: CrossCheckRecord, ...verdicts: readonly CheckVerdict[]): boolean {
  return allFindings(check).some(({ verdict }) => verdicts.includes(verdict))
}

export function hasNoSupportVerdict(check: CrossCheckRecord): boolean {
  return finds(check, 'unsupported')
}

/** A reviewer that was shown no page cannot know that nothing supports a claim: that stays to be checked. */
export function holdBlindVerdicts(check: CrossCheckRecord): CrossCheckRecord {
  const held = (finding: CheckFinding): CheckFinding =>
    finding.verdict === 'unsupported'
      ? { ...finding, verdict: 'not_checked', requiresNewEvidence: true }
      : finding
  return {
    ...check,
    findings: check.findings.map(held),
    ...(check.conclusionFindings && { conclusionFindings: gravestFirst(check.conclusionFindings.map(held)) }),
  }
}

/** A finding that waits for evidence before anything can be said. */
export function isHeldFinding({ verdict, requiresNewEvidence }: CheckFinding): boolean {
  return verdict === 'not_checked' && requiresNewEvidence
}
