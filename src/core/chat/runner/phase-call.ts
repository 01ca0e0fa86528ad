/** What the steps hand the phase runner, what it gives back, and what it needs of the engine. */
import type { ChatBudget } from '../../../shared/question/budget'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { ChatEngineEvent, DraftFrame, WaitingFrame } from '../../../shared/question/events'
import type { SeatIdentity } from '../../../shared/question/identity'
import type { VersionState } from '../../../shared/question/version-state'
import type { SeatPhase, SeatSlot } from '../../../shared/question/vocabulary'
import type { SpendLimit } from '../../pricing/spend-limit'
import type { ChatSeat, SearchedAddresses } from '../../seats/chat-seat'
import type { SeatFailure } from '../../seats/seat-failure'
import type { SeatRequest } from '../../seats/seat-request'
import type { TimingRecorder } from './timing-recorder'
import type { Sleep } from './waiting'

/** How a step or an organiser ended. */
export type StepResult = 'done' | 'interrupted' | 'failed'

export type PhaseCall<Value> = {
  readonly slot: SeatSlot
  readonly phase: SeatPhase
  readonly request: SeatRequest
  /** Null for a reply that cannot be used; the reader notes why in the version's diagnostics. */
  readonly parse: (reply: unknown, producer: SeatIdentity, searched: SearchedAddresses) => Value | null
  /**
   * Whether it is made once more after a wait where it fails for a reason that may pass. It counts as running until then.
   */
  readonly repeatsLater?: (failure: SeatFailure) => boolean
  /** Gets, in the place of `parse`, a reply that arrives after its group was cut. */
  readonly onLate?: (reply: unknown, receivedAt: number, producer: SeatIdentity) => void
}

export type PhaseGroup<Value> = {
  /** Adds a call to the running group; false when nothing more may start. */
  spawn(call: PhaseCall<Value>): boolean
}

/** Takes what was read of a reply, the moment it arrives. The group waits for this to end, and notes what it throws. */
export type OnReply<Value> = (
  slot: SeatSlot,
  value: Value,
  group: PhaseGroup<Value>,
  producer: () => SeatIdentity,
) => void | Promise<void>

export type PhaseRunOptions<Value> = {
  readonly after?: OnReply<Value>
  /** Whether the group may be left to finish by itself while the next version opens. */
  readonly detach?: () => boolean
}

/** The terms on which a group runs. */
export type GroupTerms = {
  /**
   * Whether the version needs the group. If it does, the window's end and the spend limits stop the version with the group.
   * If not, they leave the version alone, and a message cuts the group unless it may finish by itself.
   */
  readonly isNeeded: boolean
  /** Of its own, in milliseconds since the epoch. */
  readonly deadline?: number
  /** Noted when the group's own deadline cuts it, and not the window's cap. */
  readonly softCut?: Diagnostic
}

export type PhaseRunResult<Value> = {
  /** The last value of each slot. */
  readonly results: Partial<Record<SeatSlot, Value>>
  /** False only when every call ran to its end inside the window. */
  readonly interrupted: boolean
}

/** A draft before the service has numbered it. */
export type SeatDraft = Omit<DraftFrame, 'questionId' | 'seq'>
export type WaitingNote = Omit<WaitingFrame, 'kind' | 'questionId'>

export type Seats = Partial<Record<SeatSlot, ChatSeat>>

export type PhaseRunnerDeps = {
  /** Read at every launch, so that a replaced seat is seen. */
  readonly seats: Seats
  readonly timing: TimingRecorder
  readonly budget: ChatBudget
  readonly now: () => number
  readonly sleep: Sleep
  /** Rewrites each request before it is sent. */
  readonly adapt?: (request: SeatRequest, version: VersionState) => SeatRequest
  /** A user message waits to open its version. */
  readonly interjected: () => boolean
  readonly stopped: () => boolean
  /** A reader of the seat's identity, with the access that the slot has now. */
  readonly captureIdentity: (slot: SeatSlot, seat: ChatSeat) => () => SeatIdentity
  readonly emit: (event: ChatEngineEvent) => void
  /** Resolves when the question is on disk as it is now. */
  readonly saved?: () => Promise<void>
  readonly limitHit?: (version: VersionState) => SpendLimit | null
  readonly draft?: (draft: SeatDraft) => void
  readonly waiting?: (note: WaitingNote) => void
}
