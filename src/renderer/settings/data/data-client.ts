/** The window's way to ask for an export or a clear. Whatever goes wrong leaves as a `DataClientError`. */
import type { z } from 'zod'
import {
  type ClearResult,
  clearResultSchema,
  type ExportResult,
  exportResultSchema,
} from '../../../shared/ipc/answers'
import { invoke } from '../../state/bridge'

export type DataClient = {
  exportAll(): Promise<ExportResult>
  clearAll(): Promise<ClearResult>
}

export class DataClientError extends Error {
  override readonly name = 'DataClientError'
  /**
   * 'failed' means that the request itself was rejected, 'bad_reply' that an answer came but did
   * not fit its schema.
   */
  readonly kind: 'failed' | 'bad_reply'

  constructor(kind: DataClientError['kind']) {
    super(kind)
    this.kind = kind
  }
}

type DataChannel = 'data.exportAll' | 'data.clearAll'

/**
 * The sender is a parameter, so a client can be built over any function of this shape; the
 * window's own uses `invoke`.
 */
export function createDataClient(
  send: (channel: DataChannel, input: Record<string, never>) => Promise<unknown>,
): DataClient {
  async function ask<Reply>(channel: DataChannel, schema: z.ZodType<Reply>): Promise<Reply> {
    // The original reason of a rejected request is dropped here. `safeParse` reports a misfit in
    // its result and does not throw, so that case is handled on its own below.
    const reply = schema.safeParse(
      await send(channel, {}).catch(() => Promise.reject(new DataClientError('failed'))),
    )
    if (!reply.success) throw new DataClientError('bad_reply')
    return reply.data
  }
  return {
    exportAll: () => ask('data.exportAll', exportResultSchema),
    clearAll: () => ask('data.clearAll', clearResultSchema),
  }
}

export const windowDataClient = createDataClient(invoke)
