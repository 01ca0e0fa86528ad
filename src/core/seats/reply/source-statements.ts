/** How much a source statement may hold, and the key that ties a confirmation to the very statement it is about. */
import type { SourceStatement } from '../../../shared/question/statements'

/** How much one statement may hold. `textMaxChars` is also the most of each quote. */
export const STATEMENT_LIMITS = Object.freeze({ textMaxChars: 300, quotesMax: 3 })

/**
 * Binds a confirmation to exactly what the confirmer was shown. Stored and computed again after a restart, so
 * the order of every key matters.
 */
export function statementKey(statement: SourceStatement): string {
  const { questionId, questionVersion, statementId, author, text, replaces } = statement
  const quotes = statement.quotes.map((quote) => ({
    sourceId: quote.sourceId,
    text: quote.text,
    kind: quote.kind,
  }))
  return JSON.stringify([questionId, questionVersion, statementId, author, text, replaces, quotes])
}
