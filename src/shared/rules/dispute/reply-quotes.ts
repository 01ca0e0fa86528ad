/** The words of pages and files, located there, that bear out a reply beside what its text cites. */
import type { EditQuote, ShownEdit } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, type SeatSlot } from '../../question/vocabulary'
import { quotesBehind } from './edits'
import { quotesThatSettled, upheldEdits } from './second-thoughts'

/**
 * What the changes in the reply quote, what settled a dispute, and what its author holds against the other reply for a claim of
 * its own.
 */
export function quotesFor(version: VersionState, slot: SeatSlot, edits: readonly ShownEdit[]): EditQuote[] {
  const against = upheldEdits(version, otherSlot(slot)).flatMap(({ quote, ownClaimIds = [] }) =>
    quote?.found && ownClaimIds.length > 0 ? quote : [],
  )
  return [...quotesBehind(edits), ...quotesThatSettled(version), ...against]
}
