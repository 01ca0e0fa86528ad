/** Tests the quotes of claims: those of pages in the stored pages, those of the user's files in the files' texts. */
import type { AnswerClaim } from '../../../../shared/question/answer/first-answer'
import type { QuoteCheck, QuoteMatchStatus } from '../../../../shared/question/sources'
import { FoldedPages } from '../../../web/quotes/folded-pages'
import type { Stage } from './stage'

/** Large files take long to search for the first time. */
const FILES_KEPT = 4

/** One check for each quote, in the order of the claims and their quotes. */
export async function quoteChecks(
  { registry, materialText }: Pick<Stage, 'registry' | 'materialText'>,
  claims: readonly AnswerClaim[],
  questionVersion: number,
): Promise<QuoteCheck[]> {
  const inPages = await registry.quoteChecks(claims, questionVersion)
  const folded = new FoldedPages(FILES_KEPT)
  const files = new Map<string, Promise<string | null>>()
  const statusInFile = async (id: string, text: string): Promise<QuoteMatchStatus> => {
    const reading = files.get(id) ?? materialText(id)
    files.set(id, reading)
    const file = await reading
    return file === null ? 'source_unavailable' : (await folded.locate(id, file, text)).status
  }
  const checks: QuoteCheck[] = []
  for (const [place, { sourceId, text, kind }] of claims.flatMap(({ quotes }) => quotes).entries()) {
    const check = inPages[place]
    if (check === undefined) continue
    if (!sourceId.startsWith('M')) checks.push(check)
    else if (kind === 'paraphrase') checks.push({ ...check, status: 'paraphrase_declared' })
    else checks.push({ ...check, status: await statusInFile(sourceId, text) })
  }
  return checks
}
