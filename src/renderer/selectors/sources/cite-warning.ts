/** Whether a cite is shown in doubt: its page was not read, or does not bear out what it is cited for. */
import type { SynthesisParagraph } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { ownLayerOf } from './source-items'

/** A paragraph of a deep answer, or its whole text. */
export type CitingParagraph = Pick<SynthesisParagraph, 'text' | 'claimIds' | 'sourceIds'>

/** With `claimIds`, only what the version found about those claims counts. */
export function citeWarn(
  view: QuestionView,
  version: VersionState,
  sourceId: string,
  claimIds?: readonly string[],
  paragraph?: CitingParagraph,
): boolean {
  if (view.sources.find(({ record }) => record.sourceId === sourceId)?.record.status !== 'fetched')
    return true
  if (paragraph !== undefined && altersStatement(version, paragraph, sourceId)) return true

  const layer = ownLayerOf(version, sourceId)
  if (layer === undefined) return false
  const counts = ({ claimId }: { readonly claimId: string }) => claimIds?.includes(claimId) ?? true
  if (layer.support.filter(counts).some((row) => row.judgement !== 'supports')) return true
  const quotes = layer.quotes.filter(counts)
  return quotes.length > 0 && !quotes.some((row) => row.status === 'verbatim')
}

/** A source statement was confirmed in its exact words and with all its pages; a paraphrase of it was not. */
function altersStatement(version: VersionState, paragraph: CitingParagraph, sourceId: string): boolean {
  return (version.checked ?? []).some(
    ({ claim, source }) =>
      source !== undefined &&
      paragraph.claimIds.includes(claim.claimId) &&
      claim.evidenceIds.includes(sourceId) &&
      (paragraph.text !== claim.text || !claim.evidenceIds.every((id) => paragraph.sourceIds.includes(id))),
  )
}
