/** A question in memory: the record that every flow of the service works on. */
import type { ChatBudget } from '../../../../shared/question/budget'
import type { ChatEventEnvelope } from '../../../../shared/question/events'
import type { MaterialView } from '../../../../shared/question/materials'
import type {
  QuestionFailure,
  QuestionView,
  RunOffer,
  SeatSwitchRecord,
} from '../../../../shared/question/view'
import type { QuestionTier, RunStatus, SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatModelFallback, SeatProvider } from '../../../../shared/seats/seat-providers'
import type { SeatSearchLimits } from '../../../../shared/seats/seat-search'
import type { SearchLedgers } from '../../../seats/call/search-ledger'
import type { ManagedSearchState, SearchMode } from '../../../seats/managed-search'
import type { ResolvedSeat } from '../../../seats/seat-choices'
import type { ChatEngine } from '../../engine/chat-engine'
import type { Seats } from '../../runner/phase-call'
import type { DraftStream } from './draft-stream'

/** Who sits where. In the single tier both slots name the one seat. */
export type Seating = {
  providers: Readonly<Record<SeatSlot, SeatProvider>>
  /** Not null where the chosen model was no longer in its vendor's list. */
  fallbacks: Readonly<Record<SeatSlot, SeatModelFallback | null>>
}

export type RunState = {
  status: RunStatus
  offers: readonly RunOffer[]
  /** A failure that the service found itself; with null the view derives one from the diagnostics. */
  failure: QuestionFailure | null
}

/** What a question brings along when it is asked, or from its file. */
export type QuestionFacts = Seating &
  RunState & {
    readonly questionId: string
    /** The real path of its folder. */
    readonly directory: string
    readonly createdAt: number
    readonly tier: QuestionTier
    readonly budget: ChatBudget
    readonly searchMode: SearchMode
    /** Of all versions, in the order added. */
    materials: readonly MaterialView[]
    /** The number of the last material id given. */
    materialCount: number
    seatSwitches: readonly SeatSwitchRecord[]
    /** How many engine events it has had; the epoch orders them across restarts. */
    seq: number
    readonly epoch: string
    /** As it was last written; null until it first is. */
    view: QuestionView | null
  }

/** All of a live question but its engine, which is built over the seats that are built over this. */
export type QuestionRecord = QuestionFacts & {
  /** Fences its pages and materials. */
  readonly nonce: string
  /** Shared with the engine, which puts a switched seat in. */
  readonly seats: Seats
  readonly search: SeatSearchLimits | null
  readonly searchLedgers: SearchLedgers | null
  readonly managedSearch: ManagedSearchState
  readonly drafts: DraftStream
  /** When the newest call of each seat, phase and version began, for the log. */
  readonly phaseStarts: Map<string, number>
  /** From the start of a run until after its last write; never rejects. */
  running: Promise<void> | null
  operation: AbortController | null
  writesWaiting: number
  /** The end of a seat call, while its write waits for the reply to be entered into the version. */
  heldEvent: ChatEventEnvelope | null
  /** The write for which seat calls wait that are about to leave, until it is captured. */
  callSave: Promise<void> | null
  /** Retired: deleted, or the service is closing. */
  disposed: boolean
  /** A write failed, and none is tried again. */
  persistenceError: boolean
  /** It failed for want of room, so the question can go on once there is some. */
  isDiskFull: boolean
}

export type LiveQuestion = QuestionRecord & { readonly engine: ChatEngine }

export function seatingOf(A: ResolvedSeat, B: ResolvedSeat = A): Seating {
  return { providers: { A: A.provider, B: B.provider }, fallbacks: { A: A.fallback, B: B.fallback } }
}

export function setRunState(
  live: RunState,
  { status, offers = [], failure = null }: Partial<RunState> & Pick<RunState, 'status'>,
): void {
  live.status = status
  live.offers = offers
  live.failure = failure
}
