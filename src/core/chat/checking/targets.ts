/** What a cross-check can pass a verdict on: an answer's claims, the rows of its decision section, its conclusion. */
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { decisionRowIds } from '../answer/first/decision-conditions'
import { claimIds } from '../answer/first/first-answer'

export function conclusionTargetId(slot: SeatSlot, questionVersion: number): string {
  return `${slot}.conclusion.v${questionVersion}`
}

/** Every target of the answer; its own seat may judge none of them. */
export function ownIds(answer: FirstAnswer): Set<string> {
  return new Set([
    ...claimIds(answer),
    ...decisionRowIds(answer.decisionConditions),
    conclusionTargetId(answer.slot, answer.questionVersion),
  ])
}
