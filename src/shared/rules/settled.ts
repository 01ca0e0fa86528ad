/** What a check held against an answer's claims, and nobody upholds any more. */
import type { AnswerEdit, CrossCheckRecord } from '../question/checks'
import type { VersionState } from '../question/version-state'
import { otherSlot } from '../question/vocabulary'
import { allFindings, isContested, type SettledTargets, type Settlement } from './check-verdicts'
import { leadingReplies } from './conclusions'
import { editsThatAre, givesWay } from './corrections/second-thoughts'
import { DIFFERING } from './edits'

export function settledTargets(version: VersionState): SettledTargets {
  return version.snapshot.tier === 'deep' ? settledInDeep(version) : settledInQuick(version)
}

/**
 * The claims that a deep answer stands on or gives corrected, where it names no disagreement about them, and the seat
 * that had to give way wrote that very text or has approved it: whoever objected to a claim that stands, or whose claim
 * stands corrected.
 */
function settledInDeep({ answer, checked }: VersionState): SettledTargets {
  if (answer?.tier !== 'deep' || !answer.structure) return new Map()
  const { insights, proposals, risks, disagreements } = answer.structure
  const items = [...insights, ...proposals, ...risks]
  const given = new Set(items.flatMap(({ claimIds }) => claimIds))
  const corrected = new Set(items.flatMap(({ correctionOf }) => correctionOf))
  const settled = new Map<string, Settlement>()
  for (const { claim, owner } of checked ?? []) {
    const isCorrected = corrected.has(claim.claimId)
    const gaveWay = isCorrected ? owner : otherSlot(owner)
    if (!isCorrected && !given.has(claim.claimId)) continue
    if (answer.review === 'approved' || gaveWay === answer.organizer)
      settled.set(claim.claimId, isCorrected ? 'corrected' : 'kept')
  }
  for (const id of disagreements.flatMap(({ claimIds }) => claimIds)) settled.delete(id)
  return settled
}

/**
 * What stands corrected in the reply that is read, by what its corrections name. And what speaks against the other one,
 * where its writer found no fault with the one that is read.
 */
function settledInQuick(version: VersionState): SettledTargets {
  const [read, rival] = version.checked === null ? [] : leadingReplies(version)
  if (read === undefined || rival !== undefined) return new Map()
  const rivalSlot = otherSlot(read.slot)
  const settled = new Map<string, Settlement>()
  const settle = (edits: readonly AnswerEdit[], claims: Settlement, grounds: Settlement) => {
    for (const id of edits.flatMap(({ claimIds = [] }) => claimIds)) settled.set(id, claims)
    for (const id of edits.flatMap(({ ownClaimIds = [] }) => ownClaimIds)) settled.set(id, grounds)
  }
  settle(editsThatAre('takenBack', version, read.slot), 'kept', 'dropped')
  // Whoever agrees to a change accepts what it rests on, whatever it said of that before.
  settle(editsThatAre('agreed', version, rivalSlot), 'dropped', 'kept')
  // A change without a place in the text is agreed to all the same.
  const agreed = read.edits.filter(({ kind }) => !DIFFERING.has(kind))
  settle(agreed, 'corrected', 'kept')
  const { [read.slot]: own, [rivalSlot]: other } = version.conclusionChecks ?? {}
  const settleConclusions = (ofRead: Settlement, ofRival: Settlement) => {
    if (own?.finding && isContested(own.mark)) settled.set(own.finding.targetClaimId, ofRead)
    if (other?.finding && isContested(other.mark)) settled.set(other.finding.targetClaimId, ofRival)
  }
  if (givesWay(version, rivalSlot)) settleConclusions('kept', 'dropped')
  if (agreed.length > 0 && givesWay(version, read.slot)) settleConclusions('corrected', 'kept')
  const check = version.crossChecks[read.slot]
  if (!check || !findsNoFault(version.crossChecks[rivalSlot], settled)) return settled
  for (const { targetClaimId } of allFindings(check)) {
    if (!settled.has(targetClaimId)) settled.set(targetClaimId, 'dropped')
  }
  return settled
}

/** Beside what has been put right. */
function findsNoFault(check: CrossCheckRecord | undefined, settled: SettledTargets): boolean {
  if (check === undefined) return false
  const open = allFindings(check).filter(({ targetClaimId }) => settled.get(targetClaimId) !== 'corrected')
  return !open.some(({ verdict }) => verdict === 'incorrect' || verdict === 'unsupported')
}
