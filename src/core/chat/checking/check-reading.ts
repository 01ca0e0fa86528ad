/**
 * Reads one seat's check of the other's answer. Inside a reply that fits its form, whatever does not hold is
 * dropped and noted, and the rest is kept.
 */
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../shared/question/budget'
import type { CheckFinding, CheckVerdict, CrossCheckRecord } from '../../../shared/question/checks'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SourceSupport } from '../../../shared/question/sources'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { claimNature } from '../../../shared/rules/claim-nature'
import { gravestFirst } from '../../../shared/rules/verdicts/check-verdicts'
import { crossCheckReplySchema } from '../../seats/reply/check-reply'
import { invalidReply } from '../../seats/reply/invalid-reply'
import { readReply } from '../../seats/reply/read-reply'
import { parseChallenge, parseStrengthenings } from './challenge'
import { parseEdits } from './edit-reading'
import {
  type CrossCheckReply,
  clipSummary,
  findingsFromVerdicts,
  type GivenFinding,
  targetsOverCap,
} from './findings'
import { conclusionTargetId } from './targets'

export type CrossCheckScope = {
  /** The pages whose support may be judged; without them, whatever is citable. */
  readonly fetchedIds?: ReadonlySet<string>
  /** The rows of the checked answer's decision section. */
  readonly peerRowIds?: Iterable<string>
  /** How many points the checked answer's summary has. */
  readonly summaryPointCount?: number
  /** What stands for a page that the reviewer names by its address; null for one that may not be quoted. */
  readonly found?: (address: string) => string | null
}

type Note = (code: string, detail: string) => void

/** No record, and one "reply_invalid", when the reply does not fit its form. Never throws. */
export function parseCrossCheck(
  reply: unknown,
  reviewer: SeatSlot,
  target: SeatSlot,
  questionVersion: number,
  peerClaims: readonly AnswerClaim[],
  ownIds: ReadonlySet<string>,
  budget: ChatBudget,
  citable: ReadonlySet<string>,
  scope: CrossCheckScope = {},
): { check: CrossCheckRecord | null; diagnostics: Diagnostic[] } {
  const read = readReply(crossCheckReplySchema, reply)
  if (!read.success) return { check: null, diagnostics: [invalidReply(reviewer, read.issues)] }
  const { fetchedIds = citable, peerRowIds = [], summaryPointCount = 0, found = () => null } = scope
  const diagnostics: Diagnostic[] = []
  const note: Note = (code, detail) => diagnostics.push({ code, slot: reviewer, detail })
  const isDeep = budget.tier === 'deep'
  const claimIds = new Set(peerClaims.map((claim) => claim.claimId))
  const conclusionId = conclusionTargetId(target, questionVersion)

  const given = [...read.data.findings, ...findingsFromVerdicts(read.data, reviewer, diagnostics)]
  const frame: FindingFrame = {
    questionVersion,
    conclusionId,
    summaryPointCount,
    citable,
    strengthenings: isDeep ? strengtheningsOfViews(reply, peerClaims, conclusionId) : new Map(),
  }
  const targets = new Set([...claimIds, ...peerRowIds, conclusionId])
  const kept = onTargets(given, targets, ownIds, note).map((finding) => storedFinding(finding, frame))
  const findings = kept.filter((finding) => finding.targetClaimId !== conclusionId)

  const unjudgedEssential = unjudged(peerClaims, findings, note)
  const cappedTargets = targetsOverCap(findings, budget, reviewer, diagnostics)
  const check: CrossCheckRecord = {
    reviewer,
    target,
    questionVersion,
    findings: findings.filter((finding) => !cappedTargets.includes(finding.targetClaimId)),
    premiseIssue: read.data.premiseIssue,
    sourceSupport: knownSupport(read.data.sourceSupport, fetchedIds, claimIds, reviewer, note),
    unjudgedEssential,
    cappedTargets,
    conclusionFindings: gravestFirst(kept.filter((finding) => finding.targetClaimId === conclusionId)),
    ...(!isDeep && parseEdits(reply, reviewer, { peerIds: claimIds, ownIds, citable, found }, diagnostics)),
    ...(isDeep && parseChallenge(reply, reviewer, peerClaims, ownIds, diagnostics)),
  }
  return { check, diagnostics }
}

/** The findings on the other seat's answer. A second one on a target is noted and stays: the gravest decides. */
function onTargets(
  given: readonly GivenFinding[],
  targets: ReadonlySet<string>,
  ownIds: ReadonlySet<string>,
  note: Note,
): GivenFinding[] {
  const verdicts = new Map<string, CheckVerdict>()
  return given.filter(({ targetClaimId: id, verdict }) => {
    if (ownIds.has(id) || !targets.has(id)) {
      note(ownIds.has(id) ? 'finding_target_own_claim' : 'finding_target_unknown', id)
      return false
    }
    const earlier = verdicts.get(id)
    if (earlier !== undefined) note('finding_duplicate_target', `${id}: ${earlier} + ${verdict}`)
    verdicts.set(id, verdict)
    return true
  })
}

type FindingFrame = {
  readonly questionVersion: number
  readonly conclusionId: string
  readonly summaryPointCount: number
  readonly citable: ReadonlySet<string>
  readonly strengthenings: ReadonlyMap<string, string>
}

function storedFinding(given: GivenFinding, frame: FindingFrame): CheckFinding {
  const { targetClaimId, pointIndex, verdict } = given
  const namesPoint =
    targetClaimId === frame.conclusionId && pointIndex !== null && pointIndex < frame.summaryPointCount
  const strengthening = verdict === 'supported' ? frame.strengthenings.get(targetClaimId) : undefined
  // A synthesis is bound to a hash of the findings' JSON text, so the order of the fields matters.
  return {
    targetClaimId,
    pointIndex: namesPoint ? pointIndex : null,
    verdict,
    checkableReason: given.checkableReason,
    issueType: given.issueType,
    severity: given.severity,
    evidenceIds: given.evidenceIds.filter((id) => frame.citable.has(id)),
    proposedCorrection: given.proposedCorrection,
    requiresNewEvidence: given.requiresNewEvidence,
    summary: clipSummary(given.summary),
    questionVersion: frame.questionVersion,
    ...(strengthening !== undefined && { strengthening }),
    ...(given.news && { news: given.news }),
  }
}

/** Only a view can be made stronger; a fact is right or wrong. The conclusion counts as a view. */
function strengtheningsOfViews(
  reply: unknown,
  peerClaims: readonly AnswerClaim[],
  conclusionId: string,
): Map<string, string> {
  const views = peerClaims.filter((claim) => claimNature(claim.kind) === 'view')
  const viewIds = new Set([...views.map((claim) => claim.claimId), conclusionId])
  return new Map([...parseStrengthenings(reply)].filter(([id]) => viewIds.has(id)))
}

/** The essential claims that the reviewer passed over. */
function unjudged(
  peerClaims: readonly AnswerClaim[],
  findings: readonly CheckFinding[],
  note: Note,
): string[] {
  const judged = new Set(findings.map((finding) => finding.targetClaimId))
  const ids = peerClaims
    .filter((claim) => claim.essential && !judged.has(claim.claimId))
    .map((claim) => claim.claimId)
  for (const id of ids) note('essential_claim_unjudged', id)
  return ids
}

function knownSupport(
  rows: CrossCheckReply['sourceSupport'],
  fetchedIds: ReadonlySet<string>,
  claimIds: ReadonlySet<string>,
  judge: SeatSlot,
  note: Note,
): SourceSupport[] {
  return rows.flatMap((row) => {
    if (fetchedIds.has(row.sourceId) && claimIds.has(row.claimId)) return [{ ...row, judge }]
    note('support_target_unknown', `${row.sourceId} -> ${row.claimId}`)
    return []
  })
}
