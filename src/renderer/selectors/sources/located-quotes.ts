/** What claims quote from pages and from the user's files, as far as the words do stand there. */
import type { AnswerClaim, ClaimQuote } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'

export type FileQuote = { readonly materialId: string; readonly title: string; readonly text: string }

export function locatedQuotes({ quoteChecks }: VersionState, claim: AnswerClaim): ClaimQuote[] {
  // A claim has one check for each of its quotes, in their order.
  const checks = quoteChecks.filter(({ claimId }) => claimId === claim.claimId)
  return claim.quotes.filter((_, place) => checks[place]?.status === 'verbatim')
}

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
