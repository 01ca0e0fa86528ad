/** The window's way to read and steer sync. Whatever goes wrong leaves as a `SyncClientError`. */
import { type SyncView, syncViewSchema } from '../../../shared/ipc/answers'
import type { IpcInputs } from '../../../shared/ipc/inputs'
import { invoke } from '../../state/bridge'

/** Each answers with the status after its effect. */
export type SyncClient = {
  status(): Promise<SyncView>
  setEnabled(enabled: boolean): Promise<SyncView>
  syncNow(): Promise<SyncView>
  acceptAccount(): Promise<SyncView>
}

export class SyncClientError extends Error {
  override readonly name = 'SyncClientError'
  /**
   * `failed` means that the request was rejected, `bad_reply` that an answer came but did not fit
   * the schema. The cause itself is not kept.
   */
  readonly kind: 'failed' | 'bad_reply'

  constructor(kind: SyncClientError['kind']) {
    super(kind)
    this.kind = kind
  }
}

type SyncChannel = 'sync.status' | 'sync.setEnabled' | 'sync.syncNow' | 'sync.acceptAccount'
/**
 * The reply is `unknown`, so it has to pass the schema before it can be used as a `SyncView`.
 */
type Send = (channel: SyncChannel, input: IpcInputs[SyncChannel]) => Promise<unknown>

export function createSyncClient(send: Send): SyncClient {
  // Channels without input send `{}`. The `catch` sits on the request alone, so a reply of the
  // wrong shape is not reported as `failed`.
  async function ask(channel: SyncChannel, input: IpcInputs[SyncChannel] = {}): Promise<SyncView> {
    const reply = syncViewSchema.safeParse(
      await send(channel, input).catch(() => Promise.reject(new SyncClientError('failed'))),
    )
    if (!reply.success) throw new SyncClientError('bad_reply')
    return reply.data
  }
  return {
    status: () => ask('sync.status'),
    setEnabled: (enabled) => ask('sync.setEnabled', { enabled }),
    syncNow: () => ask('sync.syncNow'),
    acceptAccount: () => ask('sync.acceptAccount'),
  }
}

/**
 * One client for the whole window, so an accept held in one opening of the settings is still held
 * in the next.
 */
export const windowSyncClient = createSyncClient(invoke)
