/** What the sync host is built with, and what it tells of itself. */
import type { After } from '../../core/tasks/after'
import type { FolderMergeCounts, FolderRemoteBatch, FolderSyncSnapshot } from '../../shared/folder-sync'
import type { FolderListView } from '../../shared/library'
import type { SyncCycleStatus } from '../engine/outcome'
import type { ZoneWatchOptions } from '../engine/zone-watch'
import type { SyncLog } from '../log'
import type { CloudPort } from '../protocol/cloud-port'
import type { GenerationOptions } from '../purge'
import type { MappingOptions } from '../records/body-size'
import type { SyncLibrary } from './joints/library'
import type { SyncMetaDamage, SyncMetaStore } from './sidecar/meta-store'

/** A question that the cloud wrote or removed. */
export type SyncChangeNotice = { readonly questionId: string; readonly removed: boolean }

/** The folder service as sync sees it. */
export interface SyncFolders {
  /** Drops a question's filing; whether it had one. */
  forget(questionId: string): boolean
  degraded(): FolderListView['degraded']
  /** Merges what the cloud holds, in one write; refused while the file is degraded. */
  applyRemote(batch: FolderRemoteBatch): FolderMergeCounts
  /** A copy of everything that sync carries; null while the file is degraded. */
  exportForSync(): FolderSyncSnapshot | null
}

export type SyncHostDeps = {
  readonly meta: SyncMetaStore
  readonly library: SyncLibrary
  readonly folders: SyncFolders
  readonly cloud: CloudPort
  readonly nowMs: () => number
  readonly log: SyncLog
  /** Removes a question that was deleted on another device, whoever owns it. */
  readonly removeQuestion: (questionId: string) => Promise<unknown>
  readonly notify?: (notice: SyncChangeNotice) => void
  /** The cloud changed the folders. */
  readonly notifyFolders?: () => void
  readonly zoneWatch?: ZoneWatchOptions
  readonly generations?: GenerationOptions
  readonly mapping?: MappingOptions
  readonly after?: After
  /** From a local change to the cycle that sends it. */
  readonly debounceMs?: number
  readonly intervalMs?: number
}

export type SyncHostStatus = {
  readonly enabled: boolean
  readonly degraded: SyncMetaDamage | null
  /** How many records wait to be sent. */
  readonly pending: number
  /** How the last cycle of this run ended; null before the first. */
  readonly last: SyncCycleStatus | null
  readonly needsUpdate: boolean
  readonly accountId: string | null
  /** Of the last failed cycle, until one succeeds. */
  readonly errorKind: string | null
  readonly lastOkAtMs: number | null
  /** How many of this computer's questions are too large to be sent. */
  readonly tooLarge: number
}
