/** Reads the other seat's review of a deep synthesis. A review belongs to the one synthesis whose hash it echoes. */
import type { DeepSynthesis, SynthesisReview } from '../../../../shared/question/answer/deep-synthesis'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { invalidReply } from '../../../seats/reply/invalid-reply'
import { readReply } from '../../../seats/reply/read-reply'
import { depthLostReplySchema, incrementalReviewReplySchema } from '../../../seats/reply/revise'
import { synthesisHash } from './synthesis-hash'

/**
 * Gives either a review or exactly one diagnostic, never both, so a null review always comes with
 * its reason.
 */
export function parseIncrementalReview(
  reply: unknown,
  reviewer: SeatSlot,
  synthesis: DeepSynthesis,
): { review: SynthesisReview | null; diagnostics: Diagnostic[] } {
  const read = readReply(incrementalReviewReplySchema, reply)
  if (!read.success) return { review: null, diagnostics: [invalidReply(reviewer, read.issues)] }
  const { textHash, newFacts, changedConditions, disagreementAsConsensus } = read.data
  const expected = synthesisHash(synthesis)
  // The hash covers the reader-visible content and the revision's `kept`, so a verdict on any
  // other state of the synthesis is dropped whole instead of being attached to this one.
  if (textHash !== expected) {
    const detail = `${textHash} != ${expected}`
    return { review: null, diagnostics: [{ code: 'review_hash_mismatch', slot: reviewer, detail }] }
  }
  // Parsed apart from the fields above: a list that fails its schema gives undefined here, and the
  // rest of the review still stands.
  const depthLost = depthLostReplySchema.safeParse(reply).data?.depthLost
  // An absent `depthLost` stays absent, whereas a list of blank entries becomes an empty one.
  const review: SynthesisReview = {
    reviewer,
    questionVersion: synthesis.questionVersion,
    textHash,
    newFacts,
    changedConditions,
    disagreementAsConsensus,
    ...(depthLost === undefined
      ? {}
      : { depthLost: depthLost.map((text) => text.trim()).filter((text) => text !== '') }),
  }
  return { review, diagnostics: [] }
}
