/** What claims quote from pages and from the user's files: which words stand there, and which claims quote others. */
import type { AnswerClaim, ClaimQuote } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import { organisedAnswer, textClaimIds } from '../../../shared/rules/deep-answer'
import { leadingReplies } from '../../../shared/rules/dispute'
import { quotesThatAre } from '../../../shared/rules/quote-checks'
import { once, settledClaims, standingClaims } from '../version'

export type FileQuote = { readonly materialId: string; readonly title: string; readonly text: string }

export function locatedQuotes(version: VersionState, claim: AnswerClaim): ClaimQuote[] {
  return quotesThatAre('verbatim', version, claim)
}

/**
 * The claims of the reply that quote words which are not in that page or file, or without one in any, but for claims that
 * were put right.
 */
export function misquotingClaims(version: VersionState, sourceId?: string): string[] {
  const settled = settledClaims(version)
  const isMeant = (quote: ClaimQuote) => sourceId === undefined || quote.sourceId === sourceId
  return replyClaims(version).flatMap((claim) => {
    const stands = (settled.get(claim.claimId) ?? 'kept') === 'kept'
    return stands && quotesThatAre('not_found', version, claim).some(isMeant) ? claim.text : []
  })
}

/** Each source asks for them. */
const replyClaims = once((version): readonly AnswerClaim[] => {
  const { answer } = version
  if (answer?.tier === 'single') return answer.claims
  const organised = organisedAnswer(answer)
  const used = organised && textClaimIds(organised)
  const slots = leadingReplies(version).map(({ slot }) => slot)
  return standingClaims(version).flatMap(({ claim, owner }) =>
    (used ? used.has(claim.claimId) : slots.includes(owner)) ? claim : [],
  )
})

/** The passages of the user's files that the claims quote. One that stands within another is left out. */
export function fileQuotes(version: VersionState, claims: readonly AnswerClaim[]): FileQuote[] {
  const titles = new Map(version.snapshot.materials.map(({ id, title }) => [id, title]))
  const quotes = claims
    .flatMap((claim) => locatedQuotes(version, claim))
    .flatMap(({ sourceId, text }) => {
      const title = titles.get(sourceId)
      return title === undefined ? [] : [{ materialId: sourceId, title, text }]
    })
  return quotes.filter(
    ({ materialId, text }, place) =>
      !quotes.some(
        (other, at) =>
          other.materialId === materialId &&
          other.text.includes(text) &&
          (other.text.length > text.length || at < place),
      ),
  )
}
