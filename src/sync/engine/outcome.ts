/** How a sync cycle ends. */
import type { CloudErrorKind } from '../protocol/cloud-error'
import type { SyncDiagnostic } from '../records/diagnostics'
import type { RecordRefusal } from '../records/wire'

type HaltStatus = 'paused' | 'held' | 'zoneLost'

export type SyncCycleStatus =
  'ok' | 'disabled' | 'busy' | 'backoff' | 'noAccount' | 'accountChanged' | 'error' | HaltStatus

/** What a cycle found or did about the zone's generation. */
type PurgeReport = {
  readonly action: 'held' | 'sync' | 'joined' | 'paused' | 'purged' | 'remotePurged' | 'created'
  readonly epoch: number
  readonly why?: string
  readonly notice?: 'zoneLost' | 'purgeWhileAway' | 'remotePurged' | 'purgeVoided'
  readonly choices?: { readonly options: readonly string[]; readonly default: string }
}

/** The outcome while its cycle still fills it in. */
export type CycleDraft = {
  status: SyncCycleStatus
  pulled: number
  pushed: number
  /** A pull started over from no token. */
  zoneReset: boolean
  /** The pull reached its end. */
  pulledAll: boolean
  /** A quarantined record needs a newer build. */
  needsUpdate: boolean
  diagnostics: SyncDiagnostic[]
  /** Pulled records that could not be read. */
  skipped: { readonly recordName: string; readonly reason: RecordRefusal }[]
  errorKind?: CloudErrorKind | 'applyFailed'
  retryAfterMs?: number
  purge?: PurgeReport
}

export type SyncCycleOutcome = Readonly<CycleDraft>

export function outcome(status: SyncCycleStatus, extra: Partial<CycleDraft> = {}): CycleDraft {
  return {
    status,
    pulled: 0,
    pushed: 0,
    zoneReset: false,
    pulledAll: false,
    needsUpdate: false,
    diagnostics: [],
    skipped: [],
    ...extra,
  }
}

/** Ends a cycle without counting as a failure. */
export class ZoneHalt extends Error {
  override readonly name = 'ZoneHalt'

  constructor(
    readonly status: HaltStatus,
    readonly why: 'newerGeneration' | 'metaMissing' | 'zoneLost',
    readonly epoch: number,
  ) {
    super(why)
  }
}
