/**
 * The records as they travel and as the sidecar keeps them. The phone reads the same forms, so the names of the
 * fields and their order are fixed. Reading never throws: what cannot be read gives null, or a reason.
 */
import { z } from 'zod'
import { Stamp } from '../../shared/stamps'
import type { CloudRecord, CloudRecordRef } from '../protocol/cloud-record'
import { type Conversation, type Folder, isRecordType, type QuestionBody, type RecordType } from './state'

/**
 * Written into each record and also the highest version that is read. Raising it lets higher
 * versions through to the same schemas below, so those must be able to read them.
 */
export const SCHEMA_VERSION = 1

type WireObject = Readonly<Record<string, unknown>>

export type ReadRecord =
  | { readonly ok: true; readonly kind: 'Folder'; readonly folder: Folder }
  | { readonly ok: true; readonly kind: 'Conversation'; readonly conversation: Conversation }
  | { readonly ok: true; readonly kind: 'QuestionBody'; readonly body: QuestionBody }

export type RecordRefusal = 'unknownRecordType' | 'malformedRecord' | 'unsupportedSchemaVersion'

type RecordReading = ReadRecord | { readonly ok: false; readonly reason: RecordRefusal }

/**
 * Throws on a fraction or an unsafe integer, because `folderWire` would refuse such a sort order
 * when the record is read back. The order of the keys here is the order on the wire.
 */
export function folderToWire(folder: Folder): WireObject {
  if (!Number.isSafeInteger(folder.sortOrder)) {
    throw new RangeError('folder sortOrder must be an integer on the wire')
  }
  return {
    id: folder.id,
    name: folder.name,
    nameStamp: folder.nameStamp.encode(),
    sortOrder: folder.sortOrder,
    sortOrderStamp: folder.sortOrderStamp.encode(),
    deleted: folder.deleted,
    deletedStamp: folder.deletedStamp.encode(),
    createdAtMs: folder.createdAtMs,
  }
}

/**
 * An undefined date and a null folder are left out, since spreading false adds no key; reading
 * turns a missing folder back into null. `updatedAt` is called `updatedAtMs` on the wire, and
 * `conversationFromWire` reverses that.
 */
export function conversationToWire(conversation: Conversation): WireObject {
  const { createdAtMs, folderId } = conversation
  return {
    id: conversation.id,
    ...(createdAtMs !== undefined && { createdAtMs }),
    title: conversation.title,
    titleStamp: conversation.titleStamp.encode(),
    shortTitle: conversation.shortTitle,
    shortTitleStamp: conversation.shortTitleStamp.encode(),
    shortTitleUserSet: conversation.shortTitleUserSet,
    shortTitleUserSetStamp: conversation.shortTitleUserSetStamp.encode(),
    ...(folderId !== null && { folderId }),
    folderIdStamp: conversation.folderIdStamp.encode(),
    updatedAtMs: conversation.updatedAt,
    updatedAtStamp: conversation.updatedAtStamp.encode(),
    deleted: conversation.deleted,
    deletedStamp: conversation.deletedStamp.encode(),
  }
}

/**
 * For the question q this gives "q#q". `readNamed` rebuilds the name to check a pulled body, so
 * writer and reader must share this form.
 */
export function bodyRecordName(questionId: string): string {
  return `${questionId}#${questionId}`
}

export function bodyRef(questionId: string): CloudRecordRef {
  return { recordType: 'QuestionBody', recordName: bodyRecordName(questionId) }
}

export function folderToRecord(folder: Folder): CloudRecord {
  return envelope('Folder', folder.id, folderToWire(folder))
}

export function conversationToRecord(conversation: Conversation): CloudRecord {
  return envelope('Conversation', conversation.id, conversationToWire(conversation))
}

/** The record of a body as it stands. What is uploaded comes from `bodyToRecord`, which projects it first. */
export function bodyEnvelope({ conversationId, revision, viewJSON }: QuestionBody): CloudRecord {
  const wire = { conversationId, questionId: conversationId, revision, viewJSON }
  return envelope('QuestionBody', bodyRecordName(conversationId), wire)
}

/**
 * The version comes first in the fields. The spread follows it, so a wire object with a
 * `schemaVersion` of its own would replace it.
 */
function envelope(recordType: RecordType, recordName: string, wire: WireObject): CloudRecord {
  return { recordType, recordName, fields: { schemaVersion: SCHEMA_VERSION, ...wire } }
}

const time = z.int().nonnegative()
/**
 * Missing and null both mean not deleted, but another type, such as the number 1, refuses the
 * whole record.
 */
const deleted = z.boolean().nullish().transform(Boolean)
/**
 * A missing or null stamp becomes the zero stamp. A text that does not decode gives null, which
 * the last step turns into a failure, so a damaged stamp is never taken for an absent one.
 */
const stamp = z
  .string()
  .nullish()
  .transform((text) => (typeof text === 'string' ? Stamp.decode(text) : Stamp.zero))
  .pipe(z.custom<Stamp>((decoded) => decoded !== null))

/**
 * The object schemas drop keys that they do not name, so `schemaVersion` and unknown fields never
 * reach the records in memory.
 */
const folderWire = z.object({
  id: z.string(),
  name: z.string(),
  nameStamp: stamp,
  sortOrder: z.int(),
  sortOrderStamp: stamp,
  deleted,
  deletedStamp: stamp,
  createdAtMs: time.nullish(),
})

const conversationWire = z.object({
  id: z.string(),
  createdAtMs: time.nullish(),
  title: z.string(),
  titleStamp: stamp,
  shortTitle: z.string(),
  shortTitleStamp: stamp,
  shortTitleUserSet: z.boolean(),
  shortTitleUserSetStamp: stamp,
  folderId: z.string().nullable().default(null),
  folderIdStamp: stamp,
  updatedAtMs: time,
  updatedAtStamp: stamp,
  deleted,
  deletedStamp: stamp,
})

/**
 * Without the catch, a body with no usable revision would be refused here as malformed. As NaN it
 * still reads, and the body gate can refuse it with a reason of its own.
 */
const bodyWire = z.object({
  conversationId: z.string(),
  questionId: z.string(),
  revision: z.number().catch(Number.NaN),
  viewJSON: z.string(),
})

/**
 * A folder without a date takes the later time of its name and sort order stamps: 0 and 10 give
 * 10. In memory the date is therefore always a number.
 */
export function folderFromWire(wire: unknown): Folder | null {
  const { data } = folderWire.safeParse(wire)
  if (!data) return null
  return { ...data, createdAtMs: data.createdAtMs ?? Math.max(data.nameStamp.ms, data.sortOrderStamp.ms) }
}

/**
 * Unlike a folder, a conversation without a date stays without one. The key is left out for null
 * as well, so the result never holds null or an explicit undefined.
 */
export function conversationFromWire(wire: unknown): Conversation | null {
  const { data } = conversationWire.safeParse(wire)
  if (!data) return null
  const { createdAtMs, updatedAtMs, ...fields } = data
  return { ...fields, ...(typeof createdAtMs === 'number' && { createdAtMs }), updatedAt: updatedAtMs }
}

/**
 * Both ids must be the same question. `questionId` is then dropped, because `bodyEnvelope` writes
 * it again from `conversationId`.
 */
export function bodyFromWire(wire: unknown): QuestionBody | null {
  const { data } = bodyWire.safeParse(wire)
  if (!data) return null
  const { questionId, ...body } = data
  return questionId === body.conversationId ? body : null
}

/** A whole number that is no version of this build. Anything but a whole number is malformed instead. */
export function isUnsupportedVersion(version: unknown): boolean {
  // With the version at 1, both 0 and 2 are unsupported. For 1.5, "1" or a missing version this is
  // false, and `recordFromCloud` calls the record malformed.
  return typeof version === 'number' && Number.isInteger(version) && (version < 1 || version > SCHEMA_VERSION)
}

/**
 * The version is judged before the fields, so a record of a later version is reported as
 * unsupported even if its fields would not read here.
 */
export function recordFromCloud({ recordType, recordName, fields }: CloudRecord): RecordReading {
  if (!isRecordType(recordType)) return { ok: false, reason: 'unknownRecordType' }
  if (isUnsupportedVersion(fields.schemaVersion)) return { ok: false, reason: 'unsupportedSchemaVersion' }
  const read = Number.isInteger(fields.schemaVersion) ? readNamed(recordType, recordName, fields) : null
  return read ?? { ok: false, reason: 'malformedRecord' }
}

/** Null when the fields do not read, or belong under another name. */
function readNamed(kind: RecordType, name: string, fields: WireObject): ReadRecord | null {
  // Only a missing or null id is filled in from the record name. An id that is present stays, and
  // must then match the name below.
  const withId = { ...fields, id: fields.id ?? name }
  switch (kind) {
    case 'Folder': {
      const folder = folderFromWire(withId)
      // If the folder did not read, the id is undefined and equals no name, so one comparison
      // covers both failures.
      return folder?.id === name ? { ok: true, kind, folder } : null
    }
    case 'Conversation': {
      const conversation = conversationFromWire(withId)
      return conversation?.id === name ? { ok: true, kind, conversation } : null
    }
    case 'QuestionBody': {
      // A body has no `id` field, so the fields go in as they are, and the name is checked against
      // the one built from `conversationId`.
      const body = bodyFromWire(fields)
      return body && bodyRecordName(body.conversationId) === name ? { ok: true, kind, body } : null
    }
  }
}
