/** What a check held against an answer's claims, and nobody upholds any more. */
import type { VersionState } from '../question/version-state'
import { otherSlot } from '../question/vocabulary'
import { allFindings, finds, type SettledTargets, type Settlement } from './check-verdicts'
import { leadingConclusions } from './conclusions'
import { isPutRight } from './told-in-text'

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
  if (read === undefined || rival !== undefined) return new Map()
  const { slot, claims } = read.answer
  const settled = new Map<string, Settlement>(
    claims.filter(({ text }) => isPutRight(text, read.edits)).map(({ claimId }) => [claimId, 'corrected']),
  )
  const held = version.crossChecks[slot]
  const yielded = version.crossChecks[otherSlot(slot)]
  if (!held || !yielded || finds(yielded, 'incorrect', 'unsupported')) return settled
  for (const { targetClaimId } of allFindings(held)) settled.set(targetClaimId, 'dropped')
  return settled
}
