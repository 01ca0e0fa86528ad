/** Reads the source statements out of a raw cross-check reply, each for itself. */
import { isRecord } from '../../../../shared/basics/is-record'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SourceStatement } from '../../../../shared/question/statements'
import type { QuestionTier, SeatSlot } from '../../../../shared/question/vocabulary'
import { sourceStatementReplySchema } from '../../../seats/reply/check-reply'

/** How many statements one cross-check may make. */
export const STATEMENT_CAP: Readonly<Record<QuestionTier, number>> = Object.freeze({
  quick: 2,
  deep: 3,
  single: 3,
})

/** What does not fit is noted and dropped; a statement keeps the number of its place in the reply. */
export function parseSourceStatements(
  reply: unknown,
  questionId: string,
  questionVersion: number,
  author: SeatSlot,
  tier: QuestionTier,
  diagnostics: Diagnostic[],
): SourceStatement[] {
  // A reply without the key made no statements, which is no error, so nothing is noted.
  if (!isRecord(reply) || !('sourceStatements' in reply)) return []
  const entries = reply['sourceStatements']
  const note = (code: string, detail: string) => diagnostics.push({ code, slot: author, detail })
  if (!Array.isArray(entries)) {
    note('source_statement_invalid', 'sourceStatements must be an array')
    return []
  }
  const cap = STATEMENT_CAP[tier]
  // Going over the cap costs only the surplus: with the tier deep, four entries leave a note and
  // the first three are still read.
  if (entries.length > cap) note('source_statement_cap', `${entries.length} > ${cap}`)

  const statements: SourceStatement[] = []
  // Positions count entries, not successes. If the second of three is invalid, the others become
  // s1 and s3, so an id always points to its place in the reply.
  for (const [index, entry] of entries.slice(0, cap).entries()) {
    const position = index + 1
    const read = sourceStatementReplySchema.safeParse(entry)
    if (!read.success) {
      note('source_statement_invalid', `${position}: ${JSON.stringify(read.error.issues)}`)
      continue
    }
    const { text, replaces, quotes } = read.data
    // The kind is set after the spread, so each quote leaves here as verbatim.
    statements.push({
      statementId: statementIdOf(author, position, questionVersion),
      questionId,
      questionVersion,
      author,
      text,
      replaces,
      quotes: quotes.map((quote) => ({ ...quote, kind: 'verbatim' })),
    })
  }
  return statements
}

/**
 * For author A, place 2 and version 1 this gives A.s2.v1. The preflight check rebuilds ids with it
 * to test stored statements, so both change together.
 */
export function statementIdOf(author: SeatSlot, position: number, questionVersion: number): string {
  return `${author}.s${position}.v${questionVersion}`
}
