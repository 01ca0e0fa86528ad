/** Whether the reply that is read, or a line below it, tells what the other seat holds against a claim, or has it right. */
import type { Summary } from '../question/answer/first-answer'
import { amountsIn, isSameAmount } from './corrections/amounts'
import { sharesWords } from './corrections/matter'
import { holdsPassage } from './corrections/passages'
import { DIFFERING, type ShownEdit } from './edits'
import { textsOf } from './summaries'

/** An addition leaves what it goes on from as it was. */
export function isToldInText(claim: string, edits: readonly ShownEdit[]): boolean {
  return edits.some(
    ({ kind, passage }) => (kind === 'corrected' || DIFFERING.has(kind)) && isAboutTheSame(claim, passage),
  )
}

/** Whether the text has the other seat's correction in the place of what the claim says. */
export function isPutRight(claim: string, edits: readonly ShownEdit[]): boolean {
  return isToldInText(
    claim,
    edits.filter(({ kind }) => kind === 'corrected'),
  )
}

/** Whether nothing of what a correction takes out of a claim stands in the reply, as "0.42" where "0.48" is right. */
export function isGone(claim: string, correction: string, reply: Summary): boolean {
  const [right, read] = [correction, textsOf(reply).join('\n')].map(amountsIn)
  const wrong = amountsIn(claim).filter((amount) => !right?.some((each) => isSameAmount(each, amount)))
  return wrong.length > 0 && !wrong.some((amount) => read?.some((each) => isSameAmount(each, amount)))
}

/** A claim says in words of its own what the changed passage says. */
function isAboutTheSame(claim: string, passage: string): boolean {
  if (holdsPassage(claim, passage) || holdsPassage(passage, claim)) return true
  const amounts = amountsIn(passage)
  if (amountsIn(claim).some((amount) => amounts.some((each) => isSameAmount(each, amount)))) return true
  return sharesWords(claim, passage)
}
