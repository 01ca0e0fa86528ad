/** What the requests that write, review and revise a deep synthesis have in common. */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import { hasAnalysis, type SeatAnalysis, type SeatRequest } from '../../../seats/seat-request'

export type SynthesisShape = NonNullable<SeatRequest['synthesisShape']>

export type SynthesisWriting = {
  readonly analyses?: readonly SeatAnalysis[] | null
  /** "structure" when absent. */
  readonly shape?: SynthesisShape
  /** What the host found unfit in the thesis. */
  readonly hostItems?: readonly string[]
}

/** The request's `analyses` field, where it has one. */
export function analysesOf(
  snapshot: QuestionSnapshot,
  { analyses }: SynthesisWriting = {},
): Pick<SeatRequest, 'analyses'> {
  return snapshot.tier === 'deep' && analyses && analyses.length > 0 ? { analyses } : {}
}

/** Whether the request carries some seat's full reasoning, and not only summaries. */
export function depthInputs(snapshot: QuestionSnapshot, writing: SynthesisWriting = {}): boolean {
  return hasAnalysis(analysesOf(snapshot, writing).analyses)
}

/** A copy whose paragraphs tell their position from 1, for a seat to name them by. It is never stored. */
export function numbered(synthesis: DeepSynthesis): DeepSynthesis {
  if (!synthesis.paragraphs?.length) return synthesis
  const paragraphs = synthesis.paragraphs.map((paragraph, position) => ({
    index: position + 1,
    ...paragraph,
  }))
  return { ...synthesis, paragraphs }
}
