/** Stand where the cloud copy will: sync is never enabled, and no question comes from another device. */
import type { SyncBridge, SyncHostLinks } from '../services-types'

export function noSyncBridge({ afterHostStopped }: { readonly afterHostStopped: () => void }): SyncBridge {
  // Kept so that a second `dispose` gets the same promise and `afterHostStopped` runs once.
  let disposed: Promise<void> | null = null
  return {
    attach: () => {},
    dispose: () => {
      // The callback runs before `dispose` returns, but the async wrapper turns a throw from it
      // into a rejection of the kept promise, which later callers get too.
      disposed ??= (async () => afterHostStopped())()
      return disposed
    },
  }
}

export function noSyncHost(): SyncHostLinks {
  return {
    status: () => ({
      enabled: false,
      degraded: null,
      pending: 0,
      last: null,
      needsUpdate: false,
      errorKind: null,
      lastOkAtMs: null,
    }),
    syncNow: async () => {},
    resolveAccountChange: async () => {},
    onLocalPersist: () => {},
    onLocalFolders: () => {},
    keptTitle: () => null,
    isForeign: () => false,
    pauseForClear: async () => {},
    onLocalDelete: () => {},
  }
}
