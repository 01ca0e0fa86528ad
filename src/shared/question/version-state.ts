/**
 * The working record of one question version. The engine makes it when the version opens, every step of the
 * version changes it in place, and it is saved whole with the question.
 */
import type { DeepAnswer, DeepSynthesis, SynthesisReview } from './answer/deep-synthesis'
import type { FirstAnswer, Summary } from './answer/first-answer'
import type { QuickAnswer } from './answer/quick-answer'
import type { SingleAnswer } from './answer/single-answer'
import type { CheckedClaim, CheckFinding, ClaimMark, CrossCheckRecord } from './checks'
import type { Diagnostic } from './diagnostic'
import type { QuestionSnapshot } from './snapshot'
import type { QuoteCheck, SourceLayer } from './sources'
import type { SourceStatement, StatementConfirmation, StatementDecision } from './statements'
import type { SeatPhase, SeatSlot } from './vocabulary'

export type NoticeCode =
  | 'offline_no_realtime_verification'
  | 'essential_claims_unjudged'
  | 'findings_capped'
  | 'interjection_response_incomplete'
  | 'organizer_not_in_time'
  | 'organizer_unfinished'
  | 'final_review_missing'
  | 'final_review_open_items'
  | 'revision_not_done'
  | 'cross_check_incomplete'
  | 'not_auto_upgraded'
  | 'source_text_trimmed'
  | 'web_off_on_resume'
  | 'restart_sources_missing'
  | 'app_restarted'

/** What became of a claim of the seat's previous answer. */
export type ClaimChange = {
  readonly claimId: string
  /** Null when the claim was dropped. */
  readonly newClaimId: string | null
  readonly reason: string
}

/** A seat's reply to the latest user message. */
export type ResponseRecord = {
  readonly slot: SeatSlot
  readonly questionVersion: number
  readonly respondedToUserMessageId: string
  readonly understanding: string
  readonly handling: string
  /** Claims of the seat's previous answer that the message touches. */
  readonly affectedClaimIds: readonly string[]
  readonly unresolved: string | null
  /** Absent in older files. */
  readonly changes?: readonly ClaimChange[]
}

/** A seat's conclusion as the other seat's check marks it. */
export type ConclusionCheck = {
  readonly slot: SeatSlot
  readonly text: string
  readonly mark: ClaimMark
  /** Null when the mark is "one_sided". */
  readonly finding: CheckFinding | null
  readonly findings: readonly CheckFinding[]
}

/** The pages that a seat proposes for claims that lack one. */
export type EvidenceProposal = {
  readonly candidateUrls: readonly string[]
  readonly notes: string | null
}

/** The hold at the user's dollar line. */
export type SpendHold = {
  readonly slot: SeatSlot
  readonly spentUsd: number
  readonly capUsd: number
  readonly nextUsd: number
  /**
   * "unavailable": the seat's spend could not be priced. "ceiling": it used a model without a known price, which is
   * counted as dearer than every listed one.
   */
  readonly metering?: 'unavailable' | 'ceiling'
}

/** What the automatic steps did for a version. Times are milliseconds since the epoch. */
export type AutoState = {
  /** Windows that were cut. */
  n: number
  /** How often a window was cut in each phase. */
  rung: Partial<Record<SeatPhase, number>>
  changed: string[]
  since: number
  /** Cut windows in a row in which no seat call completed. */
  idle: number
  /** How much the host had to lay an answer out from, the most first. */
  level?: 'L1' | 'L2' | 'L3'
  waiting?: {
    readonly kind: 'network' | 'auth' | 'quota'
    readonly since: number
    readonly slots: readonly SeatSlot[]
    readonly resetsAt?: number
  }
  userStopped?: boolean
  held?: 'restart_fuse'
  restarts?: number[]
}

/** `whole`: what is read of the reply was written to its end. Older files never say so. */
export type StreamedSummary = Summary & { readonly whole?: true }

/** A synthesis that was set aside because its inputs changed. */
type SupersededSynthesis = {
  readonly synthesis: DeepSynthesis | null
  readonly reviews: readonly SynthesisReview[]
  readonly inputKey?: string
}

export type VersionAnswer = QuickAnswer | DeepAnswer | SingleAnswer

export type VersionState = {
  readonly snapshot: QuestionSnapshot
  /** Each seat's first answer, or its answer to the latest user message. */
  initial: Partial<Record<SeatSlot, FirstAnswer>>
  responses: ResponseRecord[]
  /** By the slot of the reviewer. */
  crossChecks: Partial<Record<SeatSlot, CrossCheckRecord>>
  /** Null until both cross-checks landed. */
  checked: readonly CheckedClaim[] | null
  quoteChecks: readonly QuoteCheck[]
  sources: readonly SourceLayer[]
  synthesis: DeepSynthesis | null
  /** Every review made, each bound to its synthesis by a hash. */
  reviews: SynthesisReview[]
  revisions: number
  answer: VersionAnswer | null
  organizer: SeatSlot
  diagnostics: Diagnostic[]
  /** Each code once, in the order first noted. */
  notices: NoticeCode[]
  affectedClaimIds: readonly string[]
  /** The phase in which the last window was cut. */
  stoppedIn: SeatPhase | null
  committed: boolean
  closedAs: 'committed' | 'stopped_at_boundary' | 'failed' | 'superseded' | null

  stoppedBy?: 'boundary' | 'user' | 'spend'
  spendHold?: SpendHold
  /** How many raises of the dollar line the user granted. */
  spendRaises?: number
  /** What each seat has streamed of its first answer, in the order in which they began. */
  summaryStreams?: Partial<Record<SeatSlot, StreamedSummary>>
  /** The seat whose draft the user had read when they wrote on, before the answer was finished or right after that. */
  readFrom?: SeatSlot
  /** The seat whose draft is read because it alone was checked, and its reviewer prefers it to its own. */
  chosen?: SeatSlot
  auto?: AutoState
  /** A quick answer as the organiser laid it out, until the judges have spoken. */
  laidOut?: QuickAnswer
  /** SHA-256 of what the synthesis was written from. */
  synthesisInputKey?: string
  supersededSynthesis?: SupersededSynthesis[]
  sourceStatements?: readonly SourceStatement[]
  /** Late ones included. */
  sourceConfirmations?: readonly StatementConfirmation[]
  sourceDecisions?: readonly StatementDecision[]
  /** No statement waits for a confirmation any more. */
  sourceConfirmationDone?: boolean
  /** `checked` as it stood before any statement was applied. */
  sourceBaseChecked?: readonly CheckedClaim[]
  evidence?: Partial<Record<SeatSlot, EvidenceProposal>>
  changes?: readonly ClaimChange[]
  conclusionChecks?: Partial<Record<SeatSlot, ConclusionCheck>>
  /** For a seat switched in mid-version: the count of diagnostics at the switch. */
  seatDiagnosticStarts?: Partial<Record<SeatSlot, number>>
}
