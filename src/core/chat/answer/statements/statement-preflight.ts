/**
 * What the host itself can test of a source statement before it asks the other seat: its form, what it
 * corrects, its quotes in the fetched pages, and its numbers in those quotes.
 */
import type { CheckedClaim, CrossCheckRecord } from '../../../../shared/question/checks'
import type { QuoteMatch } from '../../../../shared/question/sources'
import type {
  SourceStatement,
  StatementDecision,
  StatementQuote,
  StatementRefusal,
} from '../../../../shared/question/statements'
import { otherSlot, type WebAccess } from '../../../../shared/question/vocabulary'
import { refutes } from '../../../../shared/rules/verdicts/check-verdicts'
import { STATEMENT_LIMITS } from '../../../seats/reply/source-statements'
import type { SourceRegistry } from '../sources/source-registry'
import { numberCoverage } from './statement-lexing'
import { statementIdOf } from './statement-reading'

const POSITIONS = [1, 2, 3]

export type StatementCheckContext = {
  readonly questionId: string
  readonly questionVersion: number
  readonly web: WebAccess
  /** The version's checked claims without those that statements made. */
  readonly checked: readonly CheckedClaim[]
  readonly crossChecks: readonly CrossCheckRecord[]
  readonly registry: Pick<SourceRegistry, 'get' | 'locateStatementQuote' | 'recordStatementSupport'>
  /** Whether the check is still wanted; asked again after every wait. */
  readonly active: () => boolean
}

/**
 * The decision with the first reason that speaks against the statement, or with "confirm_missing" when only
 * the other seat's word is missing. Never rejects for anything that a statement holds.
 */
export async function checkSourceStatement(
  statement: SourceStatement,
  context: StatementCheckContext,
): Promise<StatementDecision> {
  const quotes: QuoteMatch[] = []
  const decide = (reason: StatementRefusal, numbers: StatementDecision['numbers'] = 'none') => ({
    statement,
    confirmation: null,
    quotes,
    numbers,
    reason,
  })

  const flaw = flawOf(statement, context)
  if (flaw !== null) return decide(flaw)
  for (const quote of statement.quotes) {
    const refusal = await locate(quote, context, quotes)
    if (refusal !== null) return decide(refusal)
  }

  const passages = quotes.map((match) => match.matched ?? '')
  const numbers = numberCoverage(statement.text, passages)
  if (numbers === 'mismatch') return decide('number_mismatch', numbers)
  if (numbers === 'unparsed') return decide('number_unparsed', numbers)
  return decide('confirm_missing', numbers)
}

/** What is wrong with the statement before any page is looked at. */
function flawOf(statement: SourceStatement, context: StatementCheckContext): StatementRefusal | null {
  const { questionId, questionVersion } = context
  const { author, text, quotes, replaces } = statement
  const isCurrent = statement.questionId === questionId && statement.questionVersion === questionVersion
  if (!context.active() || !isCurrent) return 'stale_version'

  const hasOwnId = POSITIONS.some(
    (at) => statement.statementId === statementIdOf(author, at, questionVersion),
  )
  const isText = text.trim() !== '' && text.length <= STATEMENT_LIMITS.textMaxChars
  if (!hasOwnId || !isText || quotes.length > STATEMENT_LIMITS.quotesMax) return 'invalid_statement'

  if (context.web === 'off' || quotes.length === 0) return 'no_quote'
  return replaces === null || mayReplace(statement, replaces, context) ? null : 'target_invalid'
}

/** Only a claim of the other seat that the author itself found wrong or without ground may be replaced. */
function mayReplace({ author }: SourceStatement, claimId: string, context: StatementCheckContext): boolean {
  const { questionVersion } = context
  const owner = context.checked.find((row) => row.claim.claimId === claimId)?.owner
  const check = context.crossChecks.find(
    (record) => record.reviewer === author && record.questionVersion === questionVersion,
  )
  if (owner !== otherSlot(author) || check?.target !== owner) return false
  return check.findings.some(
    (finding) =>
      finding.targetClaimId === claimId && finding.questionVersion === questionVersion && refutes(finding),
  )
}

/** Finds a quote in its page, adds what was found to `quotes`, and answers why it does not count. */
async function locate(
  quote: StatementQuote,
  context: StatementCheckContext,
  quotes: QuoteMatch[],
): Promise<StatementRefusal | null> {
  const { questionId, questionVersion, registry, active } = context
  const record = registry.get(quote.sourceId)
  if (
    record === null ||
    record.questionId !== questionId ||
    record.registeredAtVersion > questionVersion ||
    record.status !== 'fetched'
  ) {
    return 'source_not_fetched'
  }
  if (quote.kind !== 'verbatim') return 'quote_paraphrase'

  const match = await registry.locateStatementQuote(quote, questionVersion)
  if (!active()) return 'stale_version'
  quotes.push(match)
  if (match.status === 'quote_too_short') return 'quote_too_short'
  if (match.status === 'paraphrase_declared') return 'quote_paraphrase'
  const isInRegisteredText =
    match.status === 'verbatim' &&
    Boolean(match.matched) &&
    match.snapshotSha256 !== null &&
    match.snapshotSha256 === record.snapshotSha256
  const isSameQuote = match.sourceId === quote.sourceId && match.quote === quote.text
  return isInRegisteredText && isSameQuote ? null : 'quote_not_located'
}
