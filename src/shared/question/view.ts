/** One question as it is saved, and as the window is shown it. */
import type { SeatModelFallback, SeatProvider } from '../seats/seat-providers'
import type { ChatBudget } from './budget'
import type { SeatIdentity } from './identity'
import type { MaterialView } from './materials'
import type { QuestionSnapshot } from './snapshot'
import type { SourceLayer, SourceRecord } from './sources'
import type { TimingReport } from './timing'
import type { VersionState } from './version-state'
import type { Language, QuestionTier, RunStatus, SeatPhase, SeatSlot, WebAccess } from './vocabulary'

export type QuestionSeat = {
  /** "A" for both seats of the single tier. */
  readonly slot: SeatSlot
  readonly provider: SeatProvider
  /** Null before the seat reported one. */
  readonly identity: SeatIdentity | null
  readonly modelFallback?: SeatModelFallback
}

/** What the user may do with a stopped version. */
export type RunOffer = 'view_current' | 'continue_check' | 'wrap_up'

/** Why a stored question cannot be taken up again. */
export const RESTORE_REFUSAL_REASONS = [
  'state_unreadable',
  'materials_missing',
  'format_newer',
  'seat_pair_invalid',
  'dependency_unfrozen',
] as const
export type RestoreRefusalReason = (typeof RESTORE_REFUSAL_REASONS)[number]

/** Times are milliseconds since the epoch. */
export type QuestionRun = {
  readonly status: RunStatus
  readonly questionVersion: number
  /** Null unless a seat call of this version is running. */
  readonly phase: SeatPhase | null
  readonly offers: readonly RunOffer[]
  /** Of the version's last time window. */
  readonly startedAt: number | null
  readonly endedAt: number | null
  readonly firstLanded: SeatSlot | null
  readonly landedAt: Readonly<Partial<Record<SeatSlot, number>>>
  readonly resumable: boolean
  /** Added when the question is read for the window; never stored. */
  readonly notResumableReason?: RestoreRefusalReason | 'storage_unavailable' | 'other_device'
}

export type SourceView = {
  readonly record: SourceRecord
  /** From the latest version that made anything of the page. */
  readonly layers: SourceLayer | null
}

export type QuestionFailure = {
  /** "disk_full" is never stored. */
  readonly reason: 'both_failed' | 'seat_failed' | 'internal' | 'app_restarted' | 'disk_full'
  /** The one that failed last comes first. */
  readonly slots: readonly SeatSlot[]
  readonly detail: string
  readonly resetsAt?: number
}

/** One replacement of a failed seat. */
export type SeatSwitchRecord = {
  readonly slot: SeatSlot
  readonly from: SeatProvider
  readonly to: SeatProvider
  /** The detail of the failure that allowed the switch. */
  readonly reason: string
  readonly questionVersion: number
  readonly at: number
}

export type DegradedBlock = {
  readonly heading: string | null
  readonly text: string
  readonly disputed?: true
}

/** The plain texts that can still be read of a question whose state cannot be trusted. */
export type DegradedView = {
  readonly question: string
  readonly additions: readonly string[]
  readonly answer: readonly DegradedBlock[]
  readonly answerVersion: number | null
}

/** What is captured of a question's engine. */
export type QuestionCapture = {
  readonly questionId: string
  readonly title: string
  readonly createdAt: number
  readonly updatedAt: number
  readonly language: Language
  readonly tier: QuestionTier
  readonly web: WebAccess
  readonly snapshot: QuestionSnapshot
  /** In the single tier both slots hold the one seat. */
  readonly seats: Readonly<Record<SeatSlot, QuestionSeat>>
  readonly organizer: SeatSlot
  readonly budget: ChatBudget
  readonly run: QuestionRun
  /** Oldest first. */
  readonly versions: readonly VersionState[]
  readonly timing: TimingReport
  readonly sources: readonly SourceView[]
  readonly failure: QuestionFailure | null
}

/** The content of "question.json" as this program writes it. */
export type SavedQuestion = QuestionCapture & {
  readonly persistFormat: number
  /** How many engine events the question has had; with the epoch it orders them across restarts. */
  readonly eventSeq: number
  readonly eventSeqEpoch: string
  readonly materials: readonly MaterialView[]
  readonly seatSwitches: readonly SeatSwitchRecord[]
}

/**
 * What the window receives: the saved question. A copy from another device lacks the keys that only this
 * program's own writes have. With `degraded`, nothing else of the view but its id, title and run can be trusted.
 */
export type QuestionView = QuestionCapture & Partial<SavedQuestion> & { readonly degraded?: DegradedView }
