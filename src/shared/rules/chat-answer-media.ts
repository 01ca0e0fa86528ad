/** Which pages an answer rests on. The main process picks pictures by it, and the window shows its source chips. */
import { SOURCE_ID_PATTERN, type SourceRecord } from '../question/sources'
import type { VersionAnswer, VersionState } from '../question/version-state'
import type { QuestionView } from '../question/view'

/** The sources that the version's answer cites, each once, in the order in which the answer first does. */
export function answerCitedSourceIds({ answer }: Pick<VersionState, 'answer'>): string[] {
  if (answer === null) return []
  const ids = new Set([...idsInBody(answer), ...answer.citedSourceIds])
  return [...ids].filter((id) => SOURCE_ID_PATTERN.test(id))
}

/** The ids that the claims, items or paragraphs of an answer cite. */
export function idsInBody(answer: VersionAnswer): string[] {
  switch (answer.tier) {
    case 'quick':
      return answer.sections.flatMap(({ items }) => items.flatMap((item) => item.evidenceIds))
    case 'single':
      return answer.claims.flatMap((claim) => claim.evidenceIds)
    case 'deep':
      return (answer.paragraphs ?? []).flatMap((paragraph) => paragraph.sourceIds)
  }
}

/** The ids that a text cites, also where a link names the source, as in "[NHS](S2)". */
export function idsInText(text: string): string[] {
  return [...text.matchAll(/[[(](S[1-9]\d{0,3})[\])]/g)].flatMap(([, sourceId]) => sourceId ?? [])
}

/**
 * The pages that offer pictures for the version's answer: the cited ones, and after them the others that the version
 * read. An answer that cites nothing has neither.
 */
export function picturePages(
  { sources }: Pick<QuestionView, 'sources'>,
  version: VersionState,
): SourceRecord[][] {
  const cited = answerCitedSourceIds(version)
  if (cited.length === 0) return []
  const records = sources.map(({ record }) => record).filter(offersPictures)
  return [
    cited.flatMap((id) => records.find(({ sourceId }) => sourceId === id) ?? []),
    records.filter(
      ({ sourceId, registeredAtVersion }) =>
        registeredAtVersion === version.snapshot.questionVersion && !cited.includes(sourceId),
    ),
  ]
}

export function offersPictures({ status, imageUrls = [] }: SourceRecord): boolean {
  return status === 'fetched' && imageUrls.length > 0
}

/** The page that a record stands for, also when its text came from an archive or a site's interface. */
export function pageAddressOf(record: Pick<SourceRecord, 'originalUrl' | 'finalUrl' | 'requestUrl'>): string {
  return record.originalUrl ?? record.finalUrl ?? record.requestUrl
}
