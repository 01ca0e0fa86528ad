/** What an engine is built with, and what it gives back. Every outside effect reaches it from here. */
import type { ChatBudget } from '../../../shared/question/budget'
import type { ChatEngineEvent } from '../../../shared/question/events'
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import type { SourceRecord } from '../../../shared/question/sources'
import type { TimingReport } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { RunOffer } from '../../../shared/question/view'
import type { OutcomeStatus, RunStatus, SeatSlot, WebAccess } from '../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import type { SourcePort } from '../../web/source-record'
import type { SourceFence } from '../answer/sources/source-registry'
import type { SeatDraft, Seats, WaitingNote } from '../runner/phase-call'
import type { Sleep } from '../runner/waiting'
import type { ChatWaitGate } from './auto/wait-gate'

/** A stored question that is to go on. */
export type RestoredQuestion = {
  /** Oldest first; the last one is the current. */
  readonly versions: readonly VersionState[]
  readonly timing: TimingReport
  /** When the question was last written. */
  readonly interruptedAt: number
  /** As the question's own source register holds them. */
  readonly records: readonly SourceRecord[]
  /** Whether pages may be fetched now. */
  readonly webNow: WebAccess
  /** The ids of the sources whose text is no longer on disk. */
  readonly missingSources: readonly string[]
  readonly runStatus: RunStatus
  readonly failureReason?: string | null
}

export type ChatEngineOptions = {
  /** The engine keeps this very record, and writes a replaced seat into it. No `B` in the single tier. */
  readonly seats: Seats
  readonly budget?: ChatBudget
  /** Absent where the engine chooses. */
  readonly organizer?: SeatSlot
  readonly sourcePort?: SourcePort | null
  readonly sourceQuestion?: { readonly questionId: string; readonly directory: string } | null
  readonly sourceTextForSeat?: SourceFence | null
  readonly fenceNonce?: string
  /** The texts of the attached files, in which quotes of them are looked for. */
  readonly materialText?: (id: string) => Promise<string | null>
  /** How many pictures each call of the seat carries. */
  readonly picturesSent?: (slot: SeatSlot) => number
  /** The user's dollar line; asked anew before calls start. */
  readonly spendCapUsdFor?: (vendor: SeatVendor) => number
  /** Whether a version that is cut or fails goes on by itself. */
  readonly autoResume?: boolean
  readonly gate?: ChatWaitGate
  readonly now?: () => number
  readonly sleep?: Sleep
  /** Called in the order of the changes, each time with the change already made. What listeners throw is ignored. */
  readonly onEvent?: (event: ChatEngineEvent) => void
  /** Resolves when the question is on disk as it is now; asked before a seat's request leaves. */
  readonly saved?: () => Promise<void>
  readonly onDraft?: (draft: SeatDraft) => void
  readonly onWaiting?: (note: WaitingNote) => void
  readonly restored?: RestoredQuestion
}

/** The records are the live ones: clone them to keep them. */
export type EngineState = {
  /** Ahead of `current` while a user message waits to open its version. */
  readonly snapshot: QuestionSnapshot
  readonly current: VersionState | null
  /** Oldest first, without the current version. */
  readonly history: readonly VersionState[]
}

export type EngineOutcome = {
  readonly status: OutcomeStatus
  readonly version: VersionState
  readonly history: readonly VersionState[]
  readonly timing: TimingReport
  readonly offers: readonly RunOffer[]
}
