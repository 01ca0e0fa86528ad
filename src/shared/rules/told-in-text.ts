/** Whether the reply that is read already tells what the other seat holds against a claim, or has it put right. */
import { amountsIn, isSameAmount } from './corrections/amounts'
import { sharesWords } from './corrections/matter'
import { holdsPassage } from './corrections/passages'
import type { ShownEdit } from './edits'

/** An addition leaves what it goes on from as it was. */
export function isToldInText(claim: string, edits: readonly ShownEdit[]): boolean {
  return edits.some(
    ({ kind, passage }) => (kind === 'corrected' || kind === 'open') && isAboutTheSame(claim, passage),
  )
}

/** Whether the text has the other seat's correction in the place of what the claim says. */
export function isPutRight(claim: string, edits: readonly ShownEdit[]): boolean {
  return isToldInText(
    claim,
    edits.filter(({ kind }) => kind === 'corrected'),
  )
}

/** A claim says in words of its own what the changed passage says. */
function isAboutTheSame(claim: string, passage: string): boolean {
  if (holdsPassage(claim, passage) || holdsPassage(passage, claim)) return true
  const amounts = amountsIn(passage)
  if (amountsIn(claim).some((amount) => amounts.some((each) => isSameAmount(each, amount)))) return true
  return sharesWords(claim, passage)
}
