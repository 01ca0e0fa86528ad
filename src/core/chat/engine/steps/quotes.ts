/** Tests the quotes of claims: those of pages in the stored pages, those of the user's files in the files' texts. */
import type { AnswerClaim, ClaimQuote } from '../../../../shared/question/answer/first-answer'
import type { QuoteCheck, QuoteMatchStatus } from '../../../../shared/question/sources'
import { FoldedPages } from '../../../web/quotes/folded-pages'
import type { Stage } from './stage'

/** One check for each quote, in the order of the claims and their quotes. */
export async function quoteChecks(
  { registry, materialText }: Pick<Stage, 'registry' | 'materialText'>,
  claims: readonly AnswerClaim[],
  questionVersion: number,
): Promise<QuoteCheck[]> {
  const inPages = await registry.quoteChecks(claims, questionVersion)
  const quotes = claims.flatMap((claim) => claim.quotes)
  const inFiles = new Map<ClaimQuote, QuoteMatchStatus>()
  // One file after another: a large one takes long to read and to make ready for the search.
  for (const id of new Set(quotes.map(({ sourceId }) => sourceId).filter(isFile))) {
    const file = await materialText(id)
    const folded = new FoldedPages(1)
    for (const quote of quotes.filter(({ sourceId }) => sourceId === id)) {
      if (quote.kind === 'paraphrase') inFiles.set(quote, 'paraphrase_declared')
      else if (file !== null) inFiles.set(quote, (await folded.locate(id, file, quote.text)).status)
    }
  }
  return inPages.map((check, place) => {
    const quote = quotes[place]
    if (quote === undefined || !isFile(quote.sourceId)) return check
    return { ...check, status: inFiles.get(quote) ?? 'source_unavailable' }
  })
}

function isFile(sourceId: string): boolean {
  return sourceId.startsWith('M')
}
