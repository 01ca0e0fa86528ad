/** What the readers of a deep synthesis are told about its version, and what they make of a revision. */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { CitationContext } from '../first/first-answer'

/** What a reader of syntheses is told about the version. */
export type SynthesisContext = CitationContext & {
  /** Whether the question needs a decision section. */
  readonly decisionApplies: boolean
  /** The claims that both seats hold to be right. */
  readonly agreedText: string
  /** What each seat wrote in its first answer and its cross-check. */
  readonly seatWords: SeatTexts
  /** What each seat wrote in its first answer. */
  readonly seatAnswers: SeatTexts
}

export type SeatTexts = Partial<Readonly<Record<SeatSlot, string>>>

/** A revised synthesis, the reviewed one itself where the organiser keeps it, or why the reply cannot be used. */
export type RevisionOutcome = { readonly synthesis: DeepSynthesis } | { readonly unusable: string }
