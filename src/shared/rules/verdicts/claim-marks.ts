/** Marks an answer's claims and its conclusion by the other seat's check: the gravest finding decides. */
import type { FirstAnswer } from '../../question/answer/first-answer'
import type {
  CheckedClaim,
  CheckFinding,
  CheckVerdict,
  ClaimMark,
  CrossCheckRecord,
} from '../../question/checks'
import type { SourceSupport } from '../../question/sources'
import type { ConclusionCheck } from '../../question/version-state'
import { gravestFirst } from './check-verdicts'

const MARK_BY_VERDICT: Readonly<Record<CheckVerdict, ClaimMark>> = Object.freeze({
  supported: 'agreed',
  incorrect: 'disputed',
  unsupported: 'unsupported',
  conditional: 'conditional',
  not_checked: 'one_sided',
})

/** The findings on a claim or a decision row, gravest first. */
export function findingsOn(check: CrossCheckRecord | null, targetId: string): CheckFinding[] {
  return gravestFirst(check?.findings.filter((finding) => finding.targetClaimId === targetId) ?? [])
}

/** The mark that findings give, which must stand gravest first, and the finding that decides it. */
export function markOf(findings: readonly CheckFinding[]): { mark: ClaimMark; finding: CheckFinding | null } {
  const [gravest = null] = findings
  const mark = MARK_BY_VERDICT[gravest?.verdict ?? 'not_checked']
  return { mark, finding: mark === 'one_sided' ? null : gravest }
}

/** The claims that the check found borne out by a fetched page. */
export function supportedClaims({ sourceSupport }: CrossCheckRecord): string[] {
  return sourceSupport.filter(isSupport).map(({ claimId }) => claimId)
}

function isSupport({ judgement }: SourceSupport): boolean {
  return judgement === 'supports'
}

/** A page that bears out a claim becomes its source, though the claim's seat may not have known of it. */
export function markClaims(answer: FirstAnswer, peerCheck: CrossCheckRecord | null): CheckedClaim[] {
  const support = peerCheck?.sourceSupport.filter(isSupport) ?? []
  return answer.claims.map((given) => {
    const found = support.filter((row) => row.claimId === given.claimId).map(({ sourceId }) => sourceId)
    const claim = { ...given, evidenceIds: [...new Set([...given.evidenceIds, ...found])] }
    const findings = findingsOn(peerCheck, claim.claimId)
    const evidence = claim.evidenceIds.length > 0 ? 'cited' : 'none'
    return { claim, owner: answer.slot, ...markOf(findings), findings, evidence }
  })
}

export function checkConclusion(answer: FirstAnswer, peerCheck: CrossCheckRecord | null): ConclusionCheck {
  const findings = peerCheck?.conclusionFindings ?? []
  return { slot: answer.slot, text: answer.conclusion, ...markOf(findings), findings }
}
