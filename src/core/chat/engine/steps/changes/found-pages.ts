/**
 * Pages that a seat finds only while it checks. The changes of a quick check quote them by their address, which stands in the
 * place of a source id until the page is there.
 * No check is made again because of such a page, since the seat that found it has read it. Only the last words wait for it,
 * even where no judge is left to ask.
 */
import type { VersionState } from '../../../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../../../shared/question/vocabulary'
import { normalizeUrl } from '../../../../../shared/web-addresses'
import type { SearchedAddresses } from '../../../../seats/chat-seat'
import type { SeatRequest } from '../../../../seats/seat-request'
import { allowedAddresses } from '../allowed-addresses'
import type { EngineView } from '../engine-view'
import { fetchPages } from '../pages'
import { amendEdits, editsOf } from './last-words'

/**
 * What a quote of the page names as its source: the source id if the page is known, else the address. Null for a page that
 * may not be opened.
 */
export function foundSource(
  engine: EngineView,
  version: VersionState,
  request: SeatRequest,
  searched: SearchedAddresses,
  address: string,
): string | null {
  if (!engine.registry.fetchesPages || !isAddress(address)) return null
  return (
    engine.registry.idOf(address) ??
    allowedAddresses(engine, version, request, searched, [address])[0] ??
    null
  )
}

/**
 * Fetches the pages that the changes quote. Resolves when each has come or failed. A page that is there or on its way is not
 * fetched again.
 */
export function fetchFound(engine: EngineView, version: VersionState): Promise<unknown> {
  const addresses = foundAddresses(version)
  if (addresses.length > 0) engine.registry.admitFound(version.snapshot.questionVersion)
  return Promise.all(addresses.map((address) => fetchPages(engine, version, [address], { keepLate: true })))
}

/**
 * Replaces the addresses in the quotes by source ids. `missing` says what becomes of a quote whose page is not there: it is
 * kept for a later try, or dropped.
 */
export function nameFound({ registry }: EngineView, version: VersionState, missing: 'keep' | 'drop'): void {
  for (const judge of SEAT_SLOTS) {
    amendEdits(version, judge, (edit) => {
      const { quote } = edit
      if (!quote || !isAddress(quote.sourceId)) return edit
      const sourceId = registry.idOf(quote.sourceId)
      if (sourceId !== null) return { ...edit, quote: { ...quote, sourceId } }
      return missing === 'drop' ? { ...edit, quote: null } : edit
    })
  }
}

export function foundAddresses(version: VersionState): string[] {
  const quotes = SEAT_SLOTS.flatMap((judge) => editsOf(version, judge).flatMap(({ quote }) => quote ?? []))
  return quotes.map(({ sourceId }) => sourceId).filter(isAddress)
}

function isAddress(source: string): boolean {
  return normalizeUrl(source) !== null
}
