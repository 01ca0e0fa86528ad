/** What the host lends to everything that brings the cloud's state onto this computer. */
import type { SyncLog } from '../../log'
import type { SyncChangeNotice, SyncFolders } from '../host-types'
import type { SyncLibrary } from '../joints/library'
import type { SyncMetaStore } from '../sidecar/meta-store'

export type InboundPorts = {
  readonly meta: SyncMetaStore
  readonly library: SyncLibrary
  readonly folders: SyncFolders
  readonly log: SyncLog
  /** Neither notice throws. */
  readonly notify: (notice: SyncChangeNotice) => void
  readonly notifyFolders: () => void
  readonly removeQuestion: (questionId: string) => Promise<unknown>
  /** Whether the host is pausing for a clear or shutting down. */
  readonly stopped: () => boolean
  readonly clockStamp: () => string
  /** The engine's queue as it is now. */
  readonly queuedKeys: () => readonly string[]
  /** Saves the landing marker, and with it the engine's queue. */
  readonly markLanding: (questionIds: readonly string[]) => void
  /** Deleted questions whose file or filing may still be here. */
  readonly pendingRemovals: Set<string>
  /** Being removed right now; such a removal is not the user's. */
  readonly remoteRemoving: Set<string>
}
