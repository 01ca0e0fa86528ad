/** A seat whose vendor refuses it the web search. The engine notes it on the version, and the window tells it. */
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'

export const SEARCH_REFUSED = 'seat_search_refused'

/** Of the seat that has the slot now. */
export function searchRefused(
  { diagnostics, seatDiagnosticStarts }: Pick<VersionState, 'diagnostics' | 'seatDiagnosticStarts'>,
  slot: SeatSlot,
): boolean {
  return diagnostics
    .slice(seatDiagnosticStarts?.[slot] ?? 0)
    .some((noted) => noted.code === SEARCH_REFUSED && noted.slot === slot)
}
