/** The answer that a version gives in the deep tier: its last synthesis, and what the other seat said of it. */
import type {
  DeepAnswer,
  DeepSynthesis,
  SynthesisReview,
} from '../../../../shared/question/answer/deep-synthesis'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { synthesisHash } from './synthesis-hash'
import { openItems, reviewIsClean } from './synthesis-review'

/** Only a review of exactly this synthesis counts; the answer shares no record with the synthesis. */
export function deepAnswer(
  synthesis: DeepSynthesis,
  organizer: SeatSlot,
  reviewer: SeatSlot,
  lastReview: SynthesisReview | null,
  revisions: number,
): DeepAnswer {
  const textHash = synthesisHash(synthesis)
  const review = lastReview?.textHash === textHash ? lastReview : null
  const state = reviewState(review)
  const { summary, paragraphs, equivalentClaims, structure, ...rest } = structuredClone(synthesis)
  return {
    tier: 'deep',
    questionVersion: rest.questionVersion,
    organizer,
    reviewer,
    text: rest.text,
    ...(summary && { summary }),
    textHash,
    usedClaimIds: rest.usedClaimIds,
    citedSourceIds: rest.citeSourceIds,
    modelProvidedLinks: rest.modelProvidedLinks,
    decisionConditions: rest.decisionConditions,
    approval: state === 'approved' ? { reviewer, textHash } : null,
    reservations: review === null ? [] : openItems(review),
    review: state,
    revisions,
    ...(paragraphs && { paragraphs }),
    ...(equivalentClaims && { equivalentClaims }),
    ...(structure && { structure, page: true }),
  }
}

function reviewState(review: SynthesisReview | null): DeepAnswer['review'] {
  if (review === null) return 'missing'
  return reviewIsClean(review) ? 'approved' : 'open_items'
}
