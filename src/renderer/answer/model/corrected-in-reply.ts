/** Whether the reply that is read has the other seat's correction in the place of what a claim says. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { isPutRight } from '../../../shared/rules/told-in-text'
import { verdictsOf } from './verdict'

export function isCorrectedInReply(
  view: QuestionView,
  version: VersionState,
  { owner, text }: { readonly owner: SeatSlot; readonly text: string },
): boolean {
  const read = verdictsOf(view, version).find(({ slot }) => slot === owner)
  return read !== undefined && isPutRight(text, read.edits)
}
