/** A deep synthesis as the answer that it makes: of a finished version, and of one that stopped before its last check. */
import type { DeepAnswer, DeepSynthesis, SynthesisReview } from '../question/answer/deep-synthesis'
import type { VersionState } from '../question/version-state'
import { otherSlot } from '../question/vocabulary'

/** `review` is one of this very text. */
export function answerOf(
  synthesis: DeepSynthesis,
  review: SynthesisReview | null,
  {
    organizer,
    reviewer,
    textHash,
    revisions,
  }: Pick<DeepAnswer, 'organizer' | 'reviewer' | 'textHash' | 'revisions'>,
): DeepAnswer {
  const { summary, paragraphs, equivalentClaims, structure, ...rest } = synthesis
  const state = reviewState(review)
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

/** Whether it is a deep answer that nobody organised, and gives the seats' own replies. */
export function standsAsWritten(answer: VersionState['answer']): boolean {
  return answer?.tier === 'deep' && answer.replyFrom !== undefined
}

/** A deep answer that was written out of both seats' replies. */
export function organisedAnswer(answer: VersionState['answer']): DeepAnswer | null {
  return answer?.tier === 'deep' && !standsAsWritten(answer) ? answer : null
}

/** What a version without an answer has written of one. */
export function unfinishedAnswer(version: VersionState): DeepAnswer | null {
  const { synthesis, reviews, organizer, revisions, answer } = version
  if (synthesis === null || answer !== null) return null
  const last = reviews.at(-1)
  // A revision names the text that it has replaced, and the last review may be of that one.
  const review = last && last.textHash !== synthesis.revision?.of ? last : null
  const textHash = review?.textHash ?? ''
  return answerOf(synthesis, review, { organizer, reviewer: otherSlot(organizer), textHash, revisions })
}

/** Whether the other seat has reviewed the very text that is read. Its review says itself what it still objects to there. */
export function isReviewed(answer: VersionState['answer']): boolean {
  return (organisedAnswer(answer)?.review ?? 'missing') !== 'missing'
}

/** The claims that the answer says it used, then those of its paragraphs, each once. */
export function textClaimIds({ usedClaimIds, paragraphs = [] }: DeepAnswer): Set<string> {
  return new Set([...usedClaimIds, ...paragraphs.flatMap(({ claimIds }) => claimIds)])
}

/** The claims that a deep answer gives as the other seat corrected them. */
export function correctedClaimIds({ structure, paragraphs = [] }: DeepAnswer): Set<string> {
  const items = structure ? [...structure.insights, ...structure.proposals, ...structure.risks] : paragraphs
  return new Set(items.flatMap(({ correctionOf = [] }) => correctionOf))
}

export function reviewIsClean(review: SynthesisReview): boolean {
  return openItems(review).length === 0
}

/** What the reviewer found amiss, each item behind the word for its kind. */
export function openItems(review: SynthesisReview): string[] {
  return [
    ...review.newFacts.map((text) => `new_fact: ${text}`),
    ...review.changedConditions.map((text) => `changed_condition: ${text}`),
    ...review.disagreementAsConsensus.map((text) => `disagreement_as_consensus: ${text}`),
    ...(review.depthLost ?? []).map((text) => `depth_lost: ${text}`),
  ]
}

function reviewState(review: SynthesisReview | null): DeepAnswer['review'] {
  if (review === null) return 'missing'
  return reviewIsClean(review) ? 'approved' : 'open_items'
}
