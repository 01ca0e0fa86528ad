/** Which quotes of a claim stand in the page or file that they name. */
import type { AnswerClaim, ClaimQuote } from '../question/answer/first-answer'
import type { QuoteMatchStatus } from '../question/sources'
import type { VersionState } from '../question/version-state'

export function quotesThatAre(
  status: QuoteMatchStatus,
  { quoteChecks }: Pick<VersionState, 'quoteChecks'>,
  { claimId, quotes }: AnswerClaim,
): ClaimQuote[] {
  // A claim has one check for each of its quotes, in their order.
  const checks = quoteChecks.filter((check) => check.claimId === claimId)
  return quotes.filter((_, place) => checks[place]?.status === status)
}
