/** The answer that a version gives in the deep tier: its last synthesis, and what the other seat said of it. */
import type {
  DeepAnswer,
  DeepSynthesis,
  SynthesisReview,
} from '../../../../shared/question/answer/deep-synthesis'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { answerOf, keptReview } from '../../../../shared/rules/deep-answer'
import { synthesisHash } from './synthesis-hash'

/**
 * Only a review of exactly this synthesis counts, or what is left of the one that its revision answers. The answer shares
 * no record with the synthesis.
 */
export function deepAnswer(
  synthesis: DeepSynthesis,
  organizer: SeatSlot,
  reviewer: SeatSlot,
  lastReview: SynthesisReview | null,
  revisions: number,
): DeepAnswer {
  const textHash = synthesisHash(synthesis)
  const review = lastReview?.textHash === textHash ? lastReview : keptReview(synthesis, lastReview)
  return answerOf(structuredClone(synthesis), review, { organizer, reviewer, textHash, revisions })
}
