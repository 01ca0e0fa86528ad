/** Counts and compares the marks that the cross-checks left on claims. */
import type { CheckedClaim, ClaimMark } from '../../shared/question/checks'
import type { VersionState } from '../../shared/question/version-state'
import { checkedById, openInReply, settledClaims, standingClaims } from './version'

export type ClaimTally = {
  readonly agreed: number
  readonly oneSided: number
  readonly conditional: number
  /** Unsupported claims included. */
  readonly disputed: number
}

export function isWarnMark(mark: ClaimMark | null | undefined): boolean {
  return mark === 'disputed' || mark === 'unsupported'
}

export function claimTally(version: VersionState, claimIds: readonly string[]): ClaimTally {
  const checked = checkedById(version)
  const standing = claimIds
    .flatMap((id) => checked.get(id) ?? [])
    .filter((entry) => entry.replacedBy === undefined)
  const count = (mark: ClaimMark) => standing.filter((entry) => entry.mark === mark).length
  return {
    agreed: count('agreed'),
    oneSided: count('one_sided'),
    conditional: count('conditional'),
    disputed: count('disputed') + count('unsupported'),
  }
}

/** A claim about which the answer, or a change that it does not take, tells of a disagreement is told there. */
export function openClaims(version: VersionState | undefined): {
  readonly disputed: CheckedClaim[]
  readonly unsupported: CheckedClaim[]
} {
  if (version === undefined) return { disputed: [], unsupported: [] }
  const { answer } = version
  const stated = answer?.tier === 'deep' ? (answer.structure?.disagreements ?? []) : []
  const { refused } = openInReply(version)
  const told = new Set([
    ...settledClaims(version).keys(),
    ...stated.flatMap(({ claimIds }) => claimIds),
    ...refused.flatMap(({ claimIds = [] }) => claimIds),
  ])
  const standing = standingClaims(version).filter(({ claim }) => !told.has(claim.claimId))
  return {
    disputed: standing.filter((entry) => entry.mark === 'disputed'),
    unsupported: standing.filter((entry) => entry.mark === 'unsupported'),
  }
}
