/** Tests the quotes of claims: those of pages in the stored pages, those of the user's files in the files' texts. */
import type { AnswerClaim, ClaimQuote, FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { QuoteCheck, QuoteMatch, QuoteMatchStatus } from '../../../../shared/question/sources'
import { isRecognised } from '../../../materials/material-reading'
import { FoldedPages } from '../../../web/quotes/folded-pages'
import type { QuoteLocation } from '../../../web/quotes/locate'
import { carriesAnItem } from '../../answer/synthesis/seat-quotes'
import type { EngineView } from './engine-view'

const QUOTED = /[“"「]([^“”"「」]+)[”"」]/g
const WRITTEN_QUOTES_MAX = 3
/** A long file takes more than a second to make ready for the search. */
const BEFORE_CHECK_MS = 2_000

/**
 * Adds to the claim's quotes the words that its text puts in quotation marks, if they stand in one of its pages. A seat that
 * found a page itself could not list them, since the page had no id yet.
 */
export async function withWrittenQuotes(
  { registry }: Pick<EngineView, 'registry'>,
  claim: AnswerClaim,
  questionVersion: number,
): Promise<AnswerClaim> {
  const listed = new Set(claim.quotes.map(({ text }) => text))
  const written = [...claim.text.matchAll(QUOTED)]
    .flatMap(([, text = '']) => (carriesAnItem(text) && !listed.has(text) ? text : []))
    .slice(0, WRITTEN_QUOTES_MAX)
  const quotes = claim.evidenceIds.flatMap((sourceId) =>
    written.map((text): ClaimQuote => ({ sourceId, text, kind: 'verbatim' })),
  )
  if (quotes.length === 0) return claim
  const checks = await registry.quoteChecks([{ ...claim, quotes }], questionVersion)
  const located = quotes.filter((_, place) => checks[place]?.status === 'verbatim')
  return { ...claim, quotes: [...claim.quotes, ...located] }
}

/** One check for each quote, in the order of the claims and their quotes. */
export async function quoteChecks(
  { registry, materialText }: Pick<EngineView, 'registry' | 'materialText'>,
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
      else if (file !== null) inFiles.set(quote, (await locateInFile(folded, id, file, quote.text)).status)
    }
  }
  return inPages.map((check, place) => {
    const quote = quotes[place]
    if (quote === undefined || !isFile(quote.sourceId)) return check
    return { ...check, status: inFiles.get(quote) ?? 'source_unavailable' }
  })
}

/**
 * The claims with a quote that is not in its source, for the seat that is about to check them. None where the test takes
 * long.
 */
export async function misquotingClaims(
  engine: Pick<EngineView, 'runner' | 'registry' | 'materialText'>,
  { claims, questionVersion }: Pick<FirstAnswer, 'claims' | 'questionVersion'>,
): Promise<string[]> {
  const test = () => quoteChecks(engine, claims, questionVersion)
  const checks = await engine.runner.optionalWork(test, engine.runner.deadlineAfter(BEFORE_CHECK_MS))
  const misquotes = (checks ?? []).filter(({ status }) => status === 'not_found')
  return [...new Set(misquotes.map(({ claimId }) => claimId))]
}

/** Where each quote stands in its page or in the user's file. */
export async function locateQuotes(
  { registry, materialText }: Pick<EngineView, 'registry' | 'materialText'>,
  quotes: readonly Pick<ClaimQuote, 'sourceId' | 'text'>[],
  questionVersion: number,
): Promise<QuoteMatch[]> {
  const folded = new FoldedPages(1)
  const matches: QuoteMatch[] = []
  for (const { sourceId, text } of quotes) {
    const file = isFile(sourceId) ? await materialText(sourceId) : null
    matches.push(
      file === null
        ? await registry.locateStatementQuote({ sourceId, text, kind: 'verbatim' }, questionVersion)
        : { sourceId, snapshotSha256: null, ...(await locateInFile(folded, sourceId, file, text)) },
    )
  }
  return matches
}

/**
 * Where a file's text was recognised in a picture, a quote that is missing there proves nothing: the seat may have read the
 * picture better.
 */
async function locateInFile(
  folded: FoldedPages,
  id: string,
  file: string,
  quote: string,
): Promise<QuoteLocation> {
  const location = await folded.locate(id, file, quote)
  const isMissed = location.status === 'not_found' && isRecognised(file)
  return isMissed ? { ...location, status: 'source_unavailable' } : location
}

function isFile(sourceId: string): boolean {
  return sourceId.startsWith('M')
}
