/** Whether the reply that is read already tells what the other seat holds against a claim, or has it put right. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { amountsIn, isSameAmount } from '../../../shared/rules/corrections/amounts'
import { sharesWords } from '../../../shared/rules/corrections/matter'
import { holdsPassage } from '../../../shared/rules/corrections/passages'
import type { ShownEdit } from '../../../shared/rules/edits'
import { verdictsOf } from './verdict'

/** An addition leaves what it goes on from as it was. */
export function isToldInText(claim: string, edits: readonly ShownEdit[]): boolean {
  return edits.some(
    ({ kind, passage }) => (kind === 'corrected' || kind === 'open') && isAboutTheSame(claim, passage),
  )
}

/** The reply has the other seat's correction in the place of what the claim says. */
export function isCorrectedInReply(
  view: QuestionView,
  version: VersionState,
  { owner, text }: { readonly owner: SeatSlot; readonly text: string },
): boolean {
  const read = verdictsOf(view, version).find(({ slot }) => slot === owner)
  const corrections = read?.edits.filter(({ kind }) => kind === 'corrected') ?? []
  return isToldInText(text, corrections)
}

/** A claim says in words of its own what the changed passage says. */
function isAboutTheSame(claim: string, passage: string): boolean {
  if (holdsPassage(claim, passage) || holdsPassage(passage, claim)) return true
  const amounts = amountsIn(passage)
  if (amountsIn(claim).some((amount) => amounts.some((each) => isSameAmount(each, amount)))) return true
  return sharesWords(claim, passage)
}
