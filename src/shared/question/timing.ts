/** The records of a question's time, usage and searches: a row per seat call, and the windows of a version. */
import type { SeatIdentity } from './identity'
import type { UsageRow } from './usage'
import type { SeatPhase, SeatSlot } from './vocabulary'

export type WebSearchRow = { readonly id: string; readonly query: string }

export type PhaseTurn = {
  readonly sessionId: string
  readonly turnId: string | null
  readonly startedAt: number
  readonly endedAt: number | null
  readonly outcome: string
  readonly reportedModels: readonly string[]
  readonly usage: readonly UsageRow[]
}

/** One seat call. Times are milliseconds since the epoch. */
export type PhaseRow = {
  readonly slot: SeatSlot
  readonly phase: SeatPhase
  readonly questionVersion: number
  readonly startedAt: number
  readonly firstTokenAt: number | null
  readonly firstUsefulAt: number | null
  readonly endedAt: number | null
  readonly outcome: 'running' | 'completed' | 'aborted' | 'failed'
  readonly abortRequestedAt: number | null
  readonly consumedAfterAbortMs: number | null
  /** The seat that ended the call; null while it runs. */
  readonly identity: SeatIdentity | null
  readonly usage: readonly UsageRow[]
  /** The most that the attempt under way can use. It counts only when the application ended before the attempt. */
  readonly openUsage?: UsageRow
  readonly turns: readonly PhaseTurn[]
  readonly windowStartedAt?: number
  readonly webSearches?: readonly WebSearchRow[]
  readonly endedBy?: 'app_restarted'
}

export type TimingWindow = {
  readonly questionVersion: number
  readonly startedAt: number
  readonly firstUsefulAt: number | null
  readonly finalStableAt: number | null
  readonly endedAt: number | null
  readonly resumedAfterRestart?: true
}

export type TimingReport = {
  readonly phases: readonly PhaseRow[]
  readonly windows: readonly TimingWindow[]
  readonly identities: readonly SeatIdentity[]
}
