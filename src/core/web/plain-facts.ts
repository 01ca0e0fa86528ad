/** What a page says of itself stands in lines of the program, and must not turn such a line round or break it. */
import { foldSpace } from '../../shared/basics/fold-space'
import type { SourceFetchOutcome } from './fetch/outcome'

export function withPlainFacts(outcome: SourceFetchOutcome): SourceFetchOutcome {
  const { title, publisher, publishedAt } = outcome
  return { ...outcome, title: plain(title), publisher: plain(publisher), publishedAt: plain(publishedAt) }
}

/** Without control characters and direction marks; null when nothing is left. */
function plain(fact: string | null): string | null {
  return foldSpace((fact ?? '').replace(/\p{Bidi_Control}/gu, '').replace(/\p{Cc}/gu, ' ')) || null
}
