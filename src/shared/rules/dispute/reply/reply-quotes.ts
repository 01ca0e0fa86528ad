/** The words of pages and files, located there, that bear out a reply beside what its text cites. */
import type { AnswerEdit, EditQuote, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { reversalsOf } from '../changes/reversals'
import { upheldEdits } from '../changes/upheld'
import { IN_TEXT } from './agreed-changes'

/** On which the changes in the reply rest. */
export function quotesBehind(edits: readonly ShownEdit[]): EditQuote[] {
  return locatedIn(edits.filter(({ kind }) => IN_TEXT.has(kind)))
}

/** Also what settled a dispute, and what its author holds against the other reply for a claim of its own. */
export function quotesFor(version: VersionState, slot: SeatSlot, edits: readonly ShownEdit[]): EditQuote[] {
  const settling = reversalsOf(version).map(({ edit }) => edit)
  const against = upheldEdits(version, otherSlot(slot)).filter(
    ({ ownClaimIds = [] }) => ownClaimIds.length > 0,
  )
  return [...quotesBehind(edits), ...locatedIn([...settling, ...against])]
}

function locatedIn(edits: readonly AnswerEdit[]): EditQuote[] {
  return edits.flatMap(({ quote }) => (quote?.found ? quote : []))
}
