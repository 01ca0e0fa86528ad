/** The requests about the cloud copy. Each answers how sync stands after it, whatever it did. */
import { SYNC_VIEW_ERROR_KINDS, type SyncView, syncViewSchema } from '../../shared/ipc/answers'
import type { IpcInputs } from '../../shared/ipc/inputs'
import { SYNC_ENABLED_SETTING_KEY } from '../../shared/settings'
import type { SyncCycleStatus } from '../../sync/engine/outcome'
import type { SyncHostStatus } from '../../sync/host/host-types'
import type { SyncHost } from '../../sync/host/sync-host'
import type { SettingsService } from '../stores/settings'
import type { HandleRequest } from './answer-channel'

type SyncChannel = 'sync.status' | 'sync.setEnabled' | 'sync.syncNow' | 'sync.acceptAccount'

export function registerSyncHandlers(
  handle: HandleRequest,
  host: SyncHost | undefined,
  settings: SettingsService,
): void {
  // Wraps an operation so that its own result is dropped and the window gets the host's status
  // instead. The type parameter ties each channel to its input, so an operation cannot read a
  // field that its channel does not carry.
  function register<Channel extends SyncChannel>(
    channel: Channel,
    operation: (sync: SyncHost, input: IpcInputs[Channel]) => unknown,
  ): void {
    handle(channel, async (input): Promise<SyncView> => {
      if (host === undefined) throw new Error('SyncUnavailable')
      // Awaited before status() is called; otherwise the answer would describe sync as it stood
      // before the operation. If the operation rejects, no view is sent.
      await operation(host, input)
      return syncViewSchema.parse(toSyncView(host.status()))
    })
  }

  register('sync.status', () => undefined)
  register('sync.setEnabled', (sync, { enabled }) => {
    // The host follows the setting. A damaged or newer store must not be switched at all.
    if (sync.status().degraded === null) settings.set(SYNC_ENABLED_SETTING_KEY, enabled)
  })
  register('sync.syncNow', async (sync) => {
    // With sync off this does nothing and still answers, with the state 'off'.
    if (sync.status().enabled) await sync.syncNow()
  })
  register('sync.acceptAccount', async (sync) => {
    const { enabled, last } = sync.status()
    // A late or repeated request finds another last result and changes nothing. The local data is
    // not uploaded to the new account.
    if (enabled && last === 'accountChanged') await sync.resolveAccountChange({ uploadLocal: false })
  })
}

/** What the window shows of a cycle that ended so. */
export const STATE: Readonly<Record<SyncCycleStatus, SyncView['state']>> = Object.freeze({
  ok: 'ok',
  disabled: 'off',
  busy: 'busy',
  backoff: 'backoff',
  noAccount: 'noAccount',
  accountChanged: 'accountChanged',
  error: 'error',
  paused: 'paused',
  held: 'paused',
  zoneLost: 'zoneLost',
})

export function toSyncView(status: SyncHostStatus): SyncView {
  const state = stateOf(status)
  // An error kind is shown for these two states alone. A kind missing from SYNC_VIEW_ERROR_KINDS
  // becomes null, as does a kind left over while the state is, say, 'paused'.
  const failing = state === 'error' || state === 'backoff'
  return {
    enabled: status.enabled,
    state,
    errorKind: (failing && SYNC_VIEW_ERROR_KINDS.find((kind) => kind === status.errorKind)) || null,
    degraded: status.degraded,
    needsUpdate: status.needsUpdate,
    pending: status.pending,
    lastOkAtMs: status.lastOkAtMs,
    tooLarge: status.tooLarge,
  }
}

function stateOf({ enabled, last }: SyncHostStatus): SyncView['state'] {
  // Checked first, so a host that is off shows 'off' even if its last cycle ended in 'error'.
  if (!enabled) return 'off'
  return last === null ? 'waiting' : STATE[last]
}
