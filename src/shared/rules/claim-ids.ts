/** Finds the claims of a version by their ids, and puts into words what a seat calls by its id. */
import { shortened } from '../markdown/quoting'
import type { AnswerClaim } from '../question/answer/first-answer'
import { SOURCE_ID_PATTERN } from '../question/sources'
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'
import { withoutAddresses, withSourceCites } from '../web-addresses'
import { textsOf, wholeReply } from './summaries'
import { userWrittenTexts } from './user-addresses'

const CLAIM_ID = /\b[AB]\.(?:[cs]\d+|conclusion)\.v\d+\b/g

/** As in "[S1]" or "[S1, S2]". */
const CITES = /\[S\d{1,4}(?:[,;、\s]+S\d{1,4})*\]/g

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

/** What a seat remarks, without what only refers to something. */
export function withoutReferences(text: string): string {
  return withoutAddresses(text).replace(CLAIM_ID, ' ').replace(CITES, ' ')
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

/** The same, with the cite of a source for its address and its bare id. `idOf` knows the source by both. */
export function citingRemark(
  version: VersionState,
  text: string,
  idOf: (name: string) => string | null | undefined,
): string {
  const cited = withSourceCites(text, (name) => (isWordOf(version, name) ? null : idOf(name)))
  return remarkText(version, cited)
}

/** A train can be called "S1" like a source. The user and the replies never name a source so, without brackets. */
function isWordOf({ snapshot, initial }: VersionState, name: string): boolean {
  if (!SOURCE_ID_PATTERN.test(name)) return false
  const replies = [initial.A, initial.B].flatMap((reply) => (reply ? textsOf(wholeReply(reply)) : []))
  const word = new RegExp(String.raw`(?<![\[\w])${name}(?![\]\w])`)
  return [...userWrittenTexts(snapshot), ...replies].some((text) => word.test(text))
}
