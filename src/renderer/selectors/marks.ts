/** Counts and compares the marks that the cross-checks left on claims. */
import type { ClaimMark } from '../../shared/question/checks'
import type { VersionState } from '../../shared/question/version-state'
import { presentMark } from '../../shared/rules/quick-groups'
import { checkedById, settledClaims } from './version'

/**
 * The sum can be smaller than the number of ids asked for, since unknown and replaced claims fall
 * into no group.
 */
export type ClaimTally = {
  readonly agreed: number
  readonly oneSided: number
  readonly conditional: number
  /** Unsupported claims included. */
  readonly disputed: number
}

/**
 * A missing mark gives no warning, so callers may pass the result of an optional lookup. A
 * conditional mark gives none either.
 */
export function isWarnMark(mark: ClaimMark | null | undefined): boolean {
  return mark === 'disputed' || mark === 'unsupported'
}

export function claimTally(version: VersionState, claimIds: readonly string[]): ClaimTally {
  const checked = checkedById(version)
  // Ids without a checked entry vanish here, while an id passed twice counts twice.
  const standing = claimIds
    .flatMap((id) => checked.get(id) ?? [])
    .filter((entry) => entry.replacedBy === undefined)
  const settled = settledClaims(version)
  // Counts the mark as presented in light of the settled claims, not the raw one.
  const marks = standing.map(({ claim, mark }) => presentMark({ claimId: claim.claimId, mark }, settled))
  const count = (mark: ClaimMark) => marks.filter((each) => each === mark).length
  return {
    agreed: count('agreed'),
    oneSided: count('one_sided'),
    conditional: count('conditional'),
    disputed: count('disputed') + count('unsupported'),
  }
}
