/** What the sync host hands to the engine. */
import type { HybridClock } from '../../shared/stamps'
import type { CloudPort } from '../protocol/cloud-port'
import type { GenerationOptions } from '../purge'
import type { MappingOptions } from '../records/body-size'
import type { MergeResult } from '../records/merge'
import type { RecordBatch, SyncState } from '../records/state'
import type { EngineSnapshot } from './snapshot'
import type { ZoneWatch } from './zone-watch'

/** A merged page, with the snapshot that the engine will hold once the page is taken. */
export type AppliedPage = MergeResult & { readonly snapshot: EngineSnapshot }

export type LocalChange = Partial<RecordBatch>

export type Backoff = { readonly baseMs: number; readonly capMs: number }

export type SyncEngineOptions = {
  readonly port: CloudPort
  readonly clock: HybridClock
  readonly nowMs: () => number
  /** Whether the question was made on this device. */
  readonly isOwnedLocally: (questionId: string) => boolean
  /** Writes a merged page. When it fails, the engine stays as it was and pulls the page again. */
  readonly onApply: (page: AppliedPage) => Promise<void>
  readonly onCheckpoint?: (snapshot: EngineSnapshot) => Promise<void>
  /** Ignored when `generations` makes a driver. */
  readonly watch?: ZoneWatch | null
  readonly initial?: SyncState
  readonly enabled?: boolean
  /** Whether a queued key must not be sent now. */
  readonly isHeld?: (key: string) => boolean
  /** A stored snapshot, which is checked here. */
  readonly restore?: unknown
  readonly mapping?: MappingOptions
  readonly generations?: GenerationOptions
  readonly quarantineLimit?: number
  readonly backoff?: Backoff
  /** Operations in one chunk of a push. */
  readonly pushBatchSize?: number
}
