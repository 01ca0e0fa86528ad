/** Quotes that the program has found on a page or in a file, and that bear out a reply beside those in its text. */
import type { AnswerEdit, EditQuote, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { reversalsOf } from '../changes/reversals'
import { upheldEdits } from '../changes/upheld'
import { IN_TEXT } from './agreed-changes'

/** Those that prove the changes made in the reply. */
export function quotesBehind(edits: readonly ShownEdit[]): EditQuote[] {
  return locatedIn(edits.filter(({ kind }) => IN_TEXT.has(kind)))
}

/** Also those that convinced an AI, and those with which this author defends a claim of its own against the other reply. */
export function quotesFor(version: VersionState, slot: SeatSlot, edits: readonly ShownEdit[]): EditQuote[] {
  const convincing = reversalsOf(version).map(({ edit }) => edit)
  const against = upheldEdits(version, otherSlot(slot)).filter(
    ({ ownClaimIds = [] }) => ownClaimIds.length > 0,
  )
  return [...quotesBehind(edits), ...locatedIn([...convincing, ...against])]
}

function locatedIn(edits: readonly AnswerEdit[]): EditQuote[] {
  return edits.flatMap(({ quote }) => (quote?.found ? quote : []))
}
