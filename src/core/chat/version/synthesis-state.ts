/** Where a version's deep synthesis stands: whether it has its review, and its retirement. */
import type { DeepSynthesis, SynthesisReview } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import { keptReview, reviewIsClean } from '../../../shared/rules/deep-answer'
import { synthesisHash, textHash } from '../answer/synthesis/synthesis-hash'

const HASH_PATTERN = /^[0-9a-f]{64}$/

/** The review of exactly this synthesis. */
export function boundReview(version: VersionState, synthesis: DeepSynthesis): SynthesisReview | null {
  const hash = synthesisHash(synthesis)
  return version.reviews.find((review) => review.textHash === hash) ?? null
}

/**
 * The review of this synthesis. If its writer has kept the text against an earlier review, that one stands until the reviewer
 * has spoken again.
 */
export function standingReview(version: VersionState, synthesis: DeepSynthesis): SynthesisReview | null {
  return boundReview(version, synthesis) ?? keptReview(synthesis, version.reviews.at(-1))
}

/** What the user must know of a synthesis that has not become the answer yet. */
export function synthesisReviewNotice(
  version: VersionState,
): 'final_review_missing' | 'final_review_open_items' | null {
  if (version.synthesis === null || version.answer !== null) return null
  const review = standingReview(version, version.synthesis)
  if (review === null) return 'final_review_missing'
  return reviewIsClean(review) ? null : 'final_review_open_items'
}

/** Sets aside a synthesis whose inputs changed, with all that rests on it. Revisions used stay used. */
export function invalidateSynthesisInputs(version: VersionState): void {
  const { synthesis, reviews, synthesisInputKey: key } = version
  if (synthesis !== null || reviews.length > 0) {
    version.supersededSynthesis ??= []
    version.supersededSynthesis.push({
      synthesis,
      reviews,
      ...(key !== undefined && { inputKey: asHash(key) }),
    })
  }
  version.synthesis = null
  version.reviews = []
  delete version.synthesisInputKey
  if (version.answer?.tier === 'deep') version.answer = null
}

/** An earlier stored form kept the whole input text as the key. */
function asHash(key: string): string {
  return HASH_PATTERN.test(key) ? key : textHash(key)
}
