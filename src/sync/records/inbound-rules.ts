/** The rules that a pulled record must pass before it may reach the merge. */
import { Stamp } from '../../shared/stamps'
import type { CloudRecord } from '../protocol/cloud-record'
import { nulField } from './nul'
import { isRecordType, type RecordType, STAMP_FIELDS } from './state'
import { bodyRecordName, isUnsupportedVersion } from './wire'

/**
 * The keys are the reason codes, and QuarantineReason is derived from them, so a new rule needs
 * only an entry here. The texts end up in a refusal's detail, after the field's name.
 */
export const QUARANTINE_RULES = Object.freeze({
  stampUnparseable: 'stamp text is not a valid stamp',
  stampMsDigits: 'stamp ms segment is not 13 digits',
  stampFuture: 'stamp ms is more than 2 days ahead of now',
  stampDevice: 'stamp device is empty or not a lower-case UUID',
  nulCharacter: 'contains a NUL character',
  recordNameMismatch: 'record name does not match the id',
  timeNegative: 'time value is negative',
  unsupportedSchemaVersion: 'schemaVersion is not supported by this build',
  malformedRecord: 'record does not have the shape of its type',
})

export type QuarantineReason = keyof typeof QUARANTINE_RULES

type Refusal = { readonly ok: false; readonly reason: QuarantineReason; readonly detail: string }

/** A stamp from the far future would win against every write until that day. */
const MAX_STAMP_FUTURE_MS = 2 * 24 * 60 * 60 * 1000

/**
 * Typed over RecordType, so that a new type does not compile until its time fields are listed,
 * even if there are none.
 */
const NEGATIVE_TIME_FIELDS: Readonly<Record<RecordType, readonly string[]>> = {
  Folder: ['createdAtMs'],
  Conversation: ['createdAtMs', 'updatedAtMs'],
  QuestionBody: [],
}

/**
 * Object.hasOwn keeps inherited names out: 'toString' in QUARANTINE_RULES would be true, yet it is
 * no reason.
 */
export function isQuarantineReason(value: unknown): value is QuarantineReason {
  return typeof value === 'string' && Object.hasOwn(QUARANTINE_RULES, value)
}

/** What is not even of the right kind passes here, an unknown type too: the mapping refuses it. */
export function validateInboundRecord(record: CloudRecord, nowMs: number): { readonly ok: true } | Refusal {
  const { recordType, fields } = record
  if (!isRecordType(recordType)) return { ok: true }
  // The version comes first, because the later rules assume field forms that another version need
  // not share. Only the first broken rule is reported.
  if (isUnsupportedVersion(fields.schemaVersion)) return refuse('unsupportedSchemaVersion', 'schemaVersion')

  for (const field of STAMP_FIELDS[recordType]) {
    const problem = stampProblem(fields[field], nowMs)
    if (problem !== null) return refuse(problem, field)
  }
  const nul = nulField(record)
  if (nul !== null) return refuse('nulCharacter', nul)
  const misnamed = misnamedBy(record)
  if (misnamed !== null) return refuse('recordNameMismatch', misnamed)

  for (const field of NEGATIVE_TIME_FIELDS[recordType]) {
    const time = fields[field]
    // Zero passes, and a value that is not a number is no matter for this rule.
    if (typeof time === 'number' && time < 0) return refuse('timeNegative', field)
  }
  return { ok: true }
}

/** Why the stamp decoder refused a value. */
export function decodeFailure(value: unknown): QuarantineReason {
  // Call it only for a value that Stamp.decode refused, since the device is blamed by elimination.
  // '1700000000000-00001-ABC' has 13 digits and a counter of five, so the answer is 'stampDevice';
  // '12-00001-ABC' gives 'stampMsDigits'. With fewer than three parts, or no text at all, device
  // is undefined. The limit of 3 drops the rest of a UUID, whose first part is enough to show that
  // a device was given.
  const [ms = '', counter = '', device] = typeof value === 'string' ? value.split('-', 3) : []
  if (device === undefined) return 'stampUnparseable'
  if (!/^\d{13}$/.test(ms)) return 'stampMsDigits'
  return /^\d{5}$/.test(counter) ? 'stampDevice' : 'stampUnparseable'
}

/**
 * A body's record name is derived from its conversation's id, so the id itself is quoted when it
 * is text; otherwise the record name has to do.
 */
export function diagnosticIdOf({ recordType, recordName, fields }: CloudRecord): string {
  return recordType === 'QuestionBody' && typeof fields.conversationId === 'string'
    ? fields.conversationId
    : recordName
}

function refuse(reason: QuarantineReason, field: string): Refusal {
  return { ok: false, reason, detail: `${field}: ${QUARANTINE_RULES[reason]}` }
}

function stampProblem(value: unknown, nowMs: number): QuarantineReason | null {
  if (value === undefined || value === null) return null
  const stamp = Stamp.decode(value)
  if (stamp === null) return decodeFailure(value)
  // The limit itself still passes: with nowMs 0, a stamp at 172800000 ms is accepted and one at
  // 172800001 is refused.
  return stamp.ms > nowMs + MAX_STAMP_FUTURE_MS ? 'stampFuture' : null
}

/** The field whose id asks for another record name. */
function misnamedBy({ recordType, recordName, fields }: CloudRecord): string | null {
  // Bodies are compared with the name built from their conversationId, other types with their
  // plain id. An id that is not text gives null here, as there is nothing to compare.
  const isBody = recordType === 'QuestionBody'
  const field = isBody ? 'conversationId' : 'id'
  const id = fields[field]
  return typeof id === 'string' && recordName !== (isBody ? bodyRecordName(id) : id) ? field : null
}
