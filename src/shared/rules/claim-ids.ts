/** Finds the claims of a version by their ids, and puts into words what a seat calls by its id. */
import { shortened } from '../markdown/quoting'
import type { AnswerClaim } from '../question/answer/first-answer'
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'
import { withoutAddresses } from '../web-addresses'

const CLAIM_ID = /\b[AB]\.(?:[cs]\d+|conclusion)\.v\d+\b/g

const QUOTED_CHARS = 60

export function claimById(version: VersionState, claimId: string): AnswerClaim | undefined {
  const isWanted = (claim: AnswerClaim) => claim.claimId === claimId
  return (
    version.initial.A?.claims.find(isWanted) ??
    version.initial.B?.claims.find(isWanted) ??
    version.checked?.find((entry) => isWanted(entry.claim))?.claim
  )
}

export function ownerOfClaim(claimId: string): SeatSlot {
  return claimId.startsWith('B') ? 'B' : 'A'
}

/** What a seat remarks, with the beginning of each claim, or of a conclusion, in the place of its id, and no address. */
export function remarkText(version: VersionState, text: string): string {
  return withoutAddresses(text).replace(CLAIM_ID, (id) => {
    const said = id.includes('conclusion')
      ? version.initial[ownerOfClaim(id)]?.conclusion
      : claimById(version, id)?.text
    return said === undefined ? id : `“${shortened(said, QUOTED_CHARS)}”`
  })
}
