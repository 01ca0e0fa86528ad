/**
 * The answers of the sync and data channels. The main process checks its own answers against these schemas,
 * and the window checks what it receives.
 */
import { z } from 'zod'

export const SYNC_VIEW_STATES = [
  'off',
  'waiting',
  'ok',
  'noAccount',
  'accountChanged',
  'paused',
  'zoneLost',
  'busy',
  'backoff',
  'error',
] as const

export const SYNC_VIEW_ERROR_KINDS = [
  'network',
  'quota',
  'zoneNotFound',
  'tokenExpired',
  'serverError',
  'helperUnavailable',
  'applyFailed',
] as const

const count = z.int().min(0)

export const syncViewSchema = z.strictObject({
  enabled: z.boolean(),
  state: z.enum(SYNC_VIEW_STATES),
  errorKind: z.enum(SYNC_VIEW_ERROR_KINDS).nullable(),
  degraded: z.enum(['corrupt', 'newer']).nullable(),
  needsUpdate: z.boolean(),
  pending: count,
  lastOkAtMs: count.nullable(),
  /** How many questions are not synced because they are too large; never which ones. */
  tooLarge: count,
})
export type SyncView = z.output<typeof syncViewSchema>

const shortCode = z.string().regex(/^[a-z0-9_]{1,48}$/)

/** A question that an export left out, or could not read whole. */
const listedRecordSchema = z.strictObject({
  idHash: z.string().regex(/^[0-9a-f]{16}$/),
  reason: shortCode,
})

const leftOut = { skipped: z.array(listedRecordSchema), unreadable: z.array(listedRecordSchema) }

export const exportResultSchema = z.discriminatedUnion('status', [
  z.strictObject({ status: z.literal('done'), conversations: count }),
  z.strictObject({ status: z.literal('partial'), conversations: count, ...leftOut }),
  z.strictObject({ status: z.literal('canceled') }),
  z.strictObject({
    status: z.literal('failed'),
    phase: z.enum(['export', 'busy', 'cleared_state']),
    reason: shortCode,
    ...leftOut,
  }),
])
export type ExportResult = z.output<typeof exportResultSchema>

/** What became of one piece of local data. */
const itemResultSchema = z.strictObject({
  id: z.string().regex(/^[A-Za-z0-9_.-]{1,64}$/),
  outcome: z.enum(['removed', 'absent', 'failed', 'kept']),
  reason: shortCode.optional(),
})

const items = z.array(itemResultSchema)

export const clearResultSchema = z.discriminatedUnion('status', [
  z.strictObject({ status: z.literal('done'), keysDeleted: z.boolean(), items }),
  z.strictObject({ status: z.literal('partial'), keysDeleted: z.boolean(), items }),
  z.strictObject({ status: z.literal('canceled') }),
  z
    .strictObject({
      status: z.literal('failed'),
      phase: z.enum(['precondition', 'dialog', 'busy', 'resume']),
      items,
    })
    .refine(
      ({ phase, items }) => phase !== 'precondition' || items.every((item) => item.outcome !== 'removed'),
      {
        error: 'a precondition failure cannot report a removed item',
      },
    ),
])
export type ClearResult = z.output<typeof clearResultSchema>
