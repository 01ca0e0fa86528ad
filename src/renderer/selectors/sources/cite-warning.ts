/** Whether a cite is shown in doubt: its page was not read, or does not bear out what it is cited for. */
import type { SynthesisParagraph } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { isTakenBack, ownLayerOf } from './source-items'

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
  if (paragraph !== undefined && altersStatement(version, paragraph, sourceId)) return true
  const support = ownLayerOf(version, sourceId)?.support ?? []
  return (
    support.some(
      (row) =>
        row.judgement !== 'supports' &&
        !isTakenBack(version, row) &&
        (claimIds?.includes(row.claimId) ?? true),
    ) || citeWarnInReply(view, version, sourceId, claimIds)
  )
}

/**
 * A reply that stands alone says in words what a page speaks against. It may cite that very page for what it has put
 * right, so only a page that was not read, or that lacks the quoted words, is in doubt there.
 */
export function citeWarnInReply(
  view: QuestionView,
  version: VersionState,
  sourceId: string,
  claimIds?: readonly string[],
): boolean {
  const source = view.sources.find(({ record }) => record.sourceId === sourceId)
  if (source?.record.status !== 'fetched') return true
  const quotes = ownLayerOf(version, sourceId)?.quotes ?? []
  const counted = quotes.filter(({ claimId }) => claimIds?.includes(claimId) ?? true)
  return counted.length > 0 && !counted.some((row) => row.status === 'verbatim')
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
