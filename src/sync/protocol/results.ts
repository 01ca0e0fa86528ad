/** What the result of each operation must look like. */
import { z } from 'zod'
import { isRecord } from '../../shared/basics/is-record'
import { CloudError } from './cloud-error'
import { ACCOUNT_STATES } from './cloud-port'
import type { CloudRecord } from './cloud-record'

/**
 * Parsing leaves the two names alone, so a removed or missing record is handed on as a bare
 * reference.
 */
const refSchema = z.object({ recordType: z.string(), recordName: z.string() })

/** Handed on as it came: what a record holds is judged by its reader. */
const recordSchema = z.custom<CloudRecord>(
  (value) => isRecord(value) && isRecord(value.fields) && refSchema.safeParse(value).success,
)

export const RESULTS = Object.freeze({
  accountStatus: z.object({ state: z.enum(ACCOUNT_STATES), accountId: z.string().nullable() }),
  listZones: z.object({ zones: z.array(z.string()) }),
  // A function, since the answer must name the very zone that was asked for; an answer about
  // another zone fails as "badResult".
  createZone: (zone: string) => z.object({ zone: z.literal(zone), created: z.boolean() }),
  deleteZone: (zone: string) => z.object({ zone: z.literal(zone), deleted: z.boolean() }),
  pull: z.object({
    records: z.array(recordSchema),
    token: z.string(),
    moreComing: z.boolean(),
    deletedNames: z.array(refSchema),
  }),
  fetchRecords: z.object({ records: z.array(recordSchema), missing: z.array(refSchema) }),
})

/**
 * Turns a mismatch into the `CloudError` that callers of the cloud expect, without the details
 * from zod. The value returned is the parsed one, so members of the result that its schema does
 * not list are gone.
 */
export function readResult<Result>(schema: z.ZodType<Result>, result: unknown): Result {
  const read = schema.safeParse(result)
  if (!read.success) throw new CloudError('serverError', 'badResult')
  return read.data
}
