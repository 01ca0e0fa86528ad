/** What a running question tells while it runs. Times are milliseconds since the epoch. */
import type { SeatFailureCause } from '../seats/seat-failure-detail'
import type { Summary } from './answer/first-answer'
import type { SourceFetchStatus } from './sources'
import type { AnswerPhase, InterjectionMode, OutcomeStatus, SeatPhase, SeatSlot } from './vocabulary'

export type EventBody =
  | { readonly type: 'version_opened' }
  | { readonly type: 'interjection_received'; readonly messageId: string; readonly mode: InterjectionMode }
  | { readonly type: 'interjection_escalated' }
  | { readonly type: 'seat_switched'; readonly slot: SeatSlot }
  | { readonly type: 'stop_requested' }
  | { readonly type: 'outcome'; readonly status: OutcomeStatus }
  | { readonly type: 'phase_started'; readonly slot: SeatSlot; readonly phase: SeatPhase }
  | {
      readonly type: 'phase_ended'
      readonly slot: SeatSlot
      readonly phase: SeatPhase
      readonly outcome: 'completed' | 'aborted' | 'failed'
      readonly cause?: SeatFailureCause
    }
  | { readonly type: 'summary_streamed'; readonly slot: SeatSlot; readonly summary: Summary }
  | { readonly type: 'boundary_reached'; readonly phase: SeatPhase; readonly cause?: 'spend' }
  | { readonly type: 'sources_settling'; readonly pending: number }
  | {
      readonly type: 'initial_landed'
      readonly slot: SeatSlot
      readonly phase: AnswerPhase
      /** No other seat's answer had landed. */
      readonly first: boolean
    }
  | { readonly type: 'source_registered'; readonly sourceId: string; readonly status: SourceFetchStatus }
  | {
      readonly type: 'cross_check_landed'
      readonly reviewer: SeatSlot
      readonly findings: number
      readonly substantive: number
    }
  | { readonly type: 'auto_waiting'; readonly kind: 'network' | 'auth' | 'quota' }
  | { readonly type: 'auto_continued'; readonly phase: SeatPhase; readonly n: number }

export type ChatEngineEvent = EventBody & { readonly questionVersion: number; readonly at: number }

export type ChatEventEnvelope = {
  readonly questionId: string
  /** Counts the question's events from 1. */
  readonly seq: number
  readonly epoch: string
  readonly event: ChatEngineEvent
}

/** A seat's summary as far as it is written. Never saved. */
export type DraftFrame = {
  readonly questionId: string
  readonly questionVersion: number
  readonly slot: SeatSlot
  readonly phase: AnswerPhase
  /** The number of the seat call that writes it, from 1. */
  readonly call: number
  /** Counts the frames sent for the question. */
  readonly seq: number
  readonly summary: Summary
  readonly at: number
}

/** A seat waits `ms` milliseconds for its vendor's rate limit. Told from a draft by having a `kind`. */
export type WaitingFrame = {
  readonly kind: 'waiting'
  readonly questionId: string
  readonly slot: SeatSlot
  readonly questionVersion: number
  readonly phase: SeatPhase
  readonly call: number
  readonly ms: number
  readonly at: number
}
