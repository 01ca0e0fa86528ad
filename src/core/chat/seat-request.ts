/** The request of one seat call: a plain record that the prompt builders make and the seats only read. */
import type { SeatSlot } from '../../shared/question'
import type { DeepSynthesis, SynthesisReview } from './answer/deep-synthesis'
import type { FirstAnswer, Summary } from './answer/first-answer'
import type { SeatSourceEntry } from './answer/source-registry'
import type { SourceStatement } from './answer/source-statements'
import type { CheckedClaim, CrossCheckRecord } from './check'
import type { SeatPhase } from './phases'
import type { QuestionSnapshot, UserMessage } from './snapshot'

export type SeatAnalysis = {
  readonly slot: SeatSlot
  readonly summary: Summary
  readonly analysis: string | null
}

export type SeatRequest = {
  readonly phase: SeatPhase
  /** The seat that must answer. */
  readonly slot: SeatSlot
  readonly questionVersion: number
  readonly snapshot: QuestionSnapshot
  /** The prompt lines, the common ones first. */
  readonly instructions: readonly string[]
  readonly limits: { readonly minClaims: number; readonly maxClaims: number; readonly maxIssues: number }
  readonly mode: 'full' | 'brief_counter_check' | 'patch' | null
  readonly latestUserMessage: UserMessage | null
  readonly previousAnswer: FirstAnswer | null
  readonly peerAnswer: FirstAnswer | null
  readonly checked: readonly CheckedClaim[] | null
  readonly crossChecks: readonly CrossCheckRecord[] | null
  readonly answers: readonly FirstAnswer[] | null
  readonly synthesis: DeepSynthesis | null
  readonly review: SynthesisReview | null
  readonly sources: readonly SeatSourceEntry[]
  /** The earlier reply shape, for a seat whose reply in the current one was unusable. */
  readonly replyShape?: 'legacy'
  readonly synthesisShape?: 'paragraphs' | 'structure'
  readonly sourceStatements?: readonly SourceStatement[]
  /** The question's fence nonce, 12 lower-case hexadecimal digits; closes the statement block. */
  readonly sourceFenceNonce?: string
  readonly ownAnswer?: FirstAnswer
  readonly analyses?: readonly SeatAnalysis[]
  /** What the host found unfit in the thesis under revision. */
  readonly hostItems?: readonly string[]
}
