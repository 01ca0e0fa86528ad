/** What a check held against an answer's claims, and nobody upholds any more. */
import type { AnswerClaim } from '../question/answer/first-answer'
import type { CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
import { otherSlot } from '../question/vocabulary'
import { allFindings, finds, type SettledTargets, type Settlement } from './check-verdicts'
import { isOlder, leadingConclusions, type SeatConclusion } from './conclusions'
import { isGone, isPutRight } from './told-in-text'

export function settledTargets(version: VersionState): SettledTargets {
  return version.snapshot.tier === 'deep' ? settledInDeep(version) : settledInQuick(version)
}

/**
 * The claims that a deep answer stands on or gives corrected, where it names no disagreement about them and the seat
 * that did not write it has approved that very text. Whatever a check held against them before, it is settled.
 */
function settledInDeep({ answer }: VersionState): SettledTargets {
  if (answer?.tier !== 'deep' || answer.review !== 'approved' || !answer.structure) return new Map()
  const { insights, proposals, risks, disagreements } = answer.structure
  const items = [...insights, ...proposals, ...risks]
  const settled = new Map<string, Settlement>()
  for (const id of items.flatMap(({ claimIds }) => claimIds)) settled.set(id, 'kept')
  for (const id of items.flatMap(({ correctionOf }) => correctionOf)) settled.set(id, 'corrected')
  for (const id of disagreements.flatMap(({ claimIds }) => claimIds)) settled.delete(id)
  return settled
}

/**
 * What stands corrected in the reply that is read. And what speaks against the other one, where its writer found no
 * fault with the one that is read.
 */
function settledInQuick(version: VersionState): SettledTargets {
  const [read, rival] = version.checked === null ? [] : leadingConclusions(version, () => '')
  // The rows of an older answer were part of it, whoever wrote them.
  if (read === undefined || rival !== undefined || isOlder(version)) return new Map()
  const { slot } = read.answer
  const settled = new Map<string, Settlement>(correctedClaims(version, read).map((id) => [id, 'corrected']))
  const check = version.crossChecks[slot]
  if (!check || !findsNoFault(version.crossChecks[otherSlot(slot)])) return settled
  for (const { targetClaimId } of allFindings(check)) settled.set(targetClaimId, 'dropped')
  return settled
}

/** Their writer may also have accepted the other answer, and what was wrong in them be gone with a correction. */
function correctedClaims(
  { crossChecks }: VersionState,
  { answer, summary, edits }: SeatConclusion,
): string[] {
  const findings = crossChecks[otherSlot(answer.slot)]?.findings ?? []
  const isYielded = edits.some(({ kind }) => kind === 'corrected') && findsNoFault(crossChecks[answer.slot])
  const isMended = ({ claimId, text }: AnswerClaim) =>
    findings.some(({ targetClaimId, proposedCorrection }) => {
      return targetClaimId === claimId && proposedCorrection && isGone(text, proposedCorrection, summary)
    })
  return answer.claims
    .filter((claim) => isPutRight(claim.text, edits) || (isYielded && isMended(claim)))
    .map(({ claimId }) => claimId)
}

function findsNoFault(check: CrossCheckRecord | undefined): boolean {
  return check !== undefined && !finds(check, 'incorrect', 'unsupported')
}
