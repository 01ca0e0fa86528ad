/** The sources of a version as the window shows them: what each page came to mean for the answer. */
import type { CheckedClaim, CrossCheckRecord } from '../../../../shared/question/checks'
import type { QuoteCheck, SourceLayer, SourceSupport } from '../../../../shared/question/sources'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SourceRegistry } from './source-registry'

/** What accepted source statements add to the layers. */
export type StatementLayers = {
  readonly checked: readonly CheckedClaim[]
  readonly quotes: readonly QuoteCheck[]
  readonly support: readonly SourceSupport[]
}

/** What a seat cites outside the checked claims: in a text of its own, or as the organiser. */
export type FurtherCitations = { readonly slot: SeatSlot; readonly sourceIds: readonly string[] }

/** One layer for each registered page that is cited or judged, in the order of registration. */
export function sourceLayers(
  checked: readonly CheckedClaim[],
  crossChecks: readonly CrossCheckRecord[],
  quoteChecks: readonly QuoteCheck[],
  registry: Pick<SourceRegistry, 'registered'>,
  further: readonly FurtherCitations[] = [],
  statements?: StatementLayers,
): SourceLayer[] {
  const citations = [...checked, ...(statements?.checked ?? [])].flatMap(({ claim, owner }) =>
    claim.evidenceIds.map((sourceId) => ({ sourceId, slot: owner })),
  )
  for (const { slot, sourceIds } of further)
    citations.push(...sourceIds.map((sourceId) => ({ sourceId, slot })))
  const quotes = [...quoteChecks, ...(statements?.quotes ?? [])]
  const support = [...crossChecks.flatMap((check) => check.sourceSupport), ...(statements?.support ?? [])]

  const layers = registry.registered().map(({ sourceId, status, refusal, httpStatus }): SourceLayer => {
    const citing = citations.filter((citation) => citation.sourceId === sourceId)
    return {
      sourceId,
      fetch: status,
      ...(refusal === undefined ? {} : { refusal }),
      ...(httpStatus === undefined ? {} : { httpStatus }),
      quotes: quotes
        .filter((quote) => quote.sourceId === sourceId)
        .map((quote) => ({ claimId: quote.claimId, status: quote.status })),
      support: support.filter((row) => row.sourceId === sourceId),
      citedBy: [...new Set(citing.map((citation) => citation.slot))],
    }
  })
  return layers.filter((layer) => layer.citedBy.length > 0 || layer.support.length > 0)
}
