/** What the window may send on the sync and data channels. */
import { z } from 'zod'
import { emptyInput } from './fields'

export const syncIpcSchemas = {
  'sync.status': emptyInput,
  'sync.setEnabled': z.strictObject({ enabled: z.boolean() }),
  'sync.syncNow': emptyInput,
  'sync.acceptAccount': emptyInput,
} as const

export const dataIpcSchemas = {
  'data.exportAll': emptyInput,
  'data.clearAll': emptyInput,
} as const
