/** The fetched pages that bear out a reply: those that it cites, and those that the other seat found to support it. */
import type { SourceRecord } from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { idsInText } from '../../../shared/rules/chat-answer-media'
import { quotesFor } from '../../../shared/rules/dispute'
import { authorsTextsOf } from '../../../shared/rules/summaries'
import { misquotingClaims } from '../../selectors/sources/located-quotes'
import { hostOf } from '../../selectors/sources/source-addresses'
import { answerSourceIds } from '../../selectors/sources/source-items'
import { settledClaims } from '../../selectors/version'
import { verdictOf } from './verdict'

export function supportingPages(view: QuestionView, version: VersionState): SourceRecord[] {
  const ids = version.answer?.tier === 'quick' ? quickSourceIds(view, version) : answerSourceIds(version)
  return view.sources
    .map(({ record }) => record)
    .filter(({ sourceId, status }) => status === 'fetched' && ids.has(sourceId))
}

/** A site with the first of its pages. */
export type Site = { readonly host: string; readonly sourceId: string }

/** Without the pages on which the reply quotes words that are not there. */
export function supportingSites(view: QuestionView, version: VersionState): Site[] {
  const sites = supportingPages(view, version)
    .filter(({ sourceId }) => misquotingClaims(version, sourceId).length === 0)
    .map(({ sourceId, finalUrl, requestUrl }) => {
      return { sourceId, host: hostOf(finalUrl ?? requestUrl).replace(/^www\./, '') }
    })
  return sites.filter(({ host }, place) => sites.findIndex((site) => site.host === host) === place)
}

/** Of a quick answer's claims, only the leading seat's are what is read at the top. */
function quickSourceIds(view: QuestionView, version: VersionState): Set<string> {
  const verdict = verdictOf(view, version)
  if (verdict === null) return new Set()
  const { slot, summary, edits } = verdict
  const settled = settledClaims(version)
  return new Set([
    ...authorsTextsOf(summary).flatMap(idsInText),
    ...(version.crossChecks[otherSlot(slot)]?.sourceSupport ?? [])
      // A page can bear out what has been corrected since.
      .filter(
        ({ judgement, claimId }) => judgement === 'supports' && (settled.get(claimId) ?? 'kept') === 'kept',
      )
      .map(({ sourceId }) => sourceId),
    ...quotesFor(version, slot, edits).map(({ sourceId }) => sourceId),
  ])
}
