/** The record in each zone that says which generation the zone is and why it was made. The helper writes it. */
import type { CloudPort } from '../protocol/cloud-port'
import type { CloudRecord, CloudRecordRef } from '../protocol/cloud-record'
import { EPOCH_REASONS, type EpochReason, isGeneration } from '../protocol/zones'

export const EPOCH_META_TYPE = 'EpochMeta'
const EPOCH_META_NAME = 'epoch-meta'
const EPOCH_META_SCHEMA_VERSION = 1

export type EpochMetaVerdict =
  | { readonly status: 'valid'; readonly epoch: number; readonly reason: EpochReason }
  | { readonly status: 'quarantined'; readonly problem: 'identity' | 'schemaVersion' | 'epoch' | 'reason' }
  | { readonly status: 'missing' }

/**
 * The checks run in a fixed order and the first failure names the problem. A record read for
 * generation 3 whose epoch field says 4 is quarantined as 'epoch', even when its reason is unknown
 * as well.
 */
export function validateEpochMeta(generation: number, record: CloudRecord): EpochMetaVerdict {
  if (!isEpochMeta(record)) return { status: 'quarantined', problem: 'identity' }
  const { schemaVersion, epoch, reason: given } = record.fields
  if (schemaVersion !== EPOCH_META_SCHEMA_VERSION) return { status: 'quarantined', problem: 'schemaVersion' }
  if (!isGeneration(epoch) || epoch !== generation) return { status: 'quarantined', problem: 'epoch' }
  // Looking the text up in the list yields a value already typed as EpochReason, with no cast; a
  // reason that the list does not hold becomes undefined and is quarantined.
  const reason = EPOCH_REASONS.find((known) => known === given)
  return reason ? { status: 'valid', epoch, reason } : { status: 'quarantined', problem: 'reason' }
}

/** The port must be bound to the zone of that generation. */
export async function readEpochMeta(port: CloudPort, generation: number): Promise<EpochMetaVerdict> {
  const { records } = await port.fetchRecords([{ recordType: EPOCH_META_TYPE, recordName: EPOCH_META_NAME }])
  // Other records in the reply are passed over, so the 'identity' problem cannot arise on this
  // path, only for direct callers of validateEpochMeta. A failed fetch rejects and is not reported
  // as 'missing'.
  const meta = records.find(isEpochMeta)
  return meta ? validateEpochMeta(generation, meta) : { status: 'missing' }
}

function isEpochMeta({ recordType, recordName }: CloudRecordRef): boolean {
  return recordType === EPOCH_META_TYPE && recordName === EPOCH_META_NAME
}
