/** Small sync records for tests, and stamps of two devices. */
import { Stamp } from '../../../src/shared/stamps'
import { canonicalStringify } from '../../../src/sync/records/canonical-json'
import type {
  Conversation,
  Folder,
  QuestionBody,
  RecordBatch,
  SyncState,
} from '../../../src/sync/records/state'

/**
 * Builds folders, conversations and question bodies with every field filled in, so that a test
 * names only those that matter to it. Each maker lays the given fields over its defaults. The
 * records can then be used singly, gathered by kind in a batch, or turned into a state that is
 * looked up by id.
 */
export const MAC = 'aaaaaaaa-0000-4000-8000-000000000000'
export const PHONE = 'bbbbbbbb-0000-4000-8000-000000000000'

export const at = (ms: number, device = PHONE) => new Stamp(ms, 0, device)

/**
 * A field given here does not move its stamp: with only { name: 'Rent' } the nameStamp stays
 * at(10), so a later change must bring its own stamp.
 */
export function folder(id: string, fields: Partial<Folder> = {}): Folder {
  const stamps = { nameStamp: at(10), sortOrderStamp: at(10), deletedStamp: Stamp.zero }
  return { id, name: 'Taxes', sortOrder: 1, deleted: false, createdAtMs: 5, ...stamps, ...fields }
}

export function conversation(id: string, fields: Partial<Conversation> = {}): Conversation {
  return {
    id,
    createdAtMs: 5,
    title: 'Why?',
    titleStamp: at(10),
    shortTitle: 'Why?',
    shortTitleStamp: at(10),
    shortTitleUserSet: false,
    shortTitleUserSetStamp: at(10),
    folderId: null,
    folderIdStamp: Stamp.zero,
    updatedAt: 7,
    updatedAtStamp: at(10),
    deleted: false,
    deletedStamp: Stamp.zero,
    ...fields,
  }
}

export function body(id: string, revision = 1, view: Record<string, unknown> = {}): QuestionBody {
  const shape = { persistFormat: 1, eventSeq: 0, eventSeqEpoch: 'abcdef012345', run: { status: 'done' } }
  // The view is spread last, so it can replace even the questionId, and a given run replaces the
  // default one whole.
  return { conversationId: id, revision, viewJSON: canonicalStringify({ ...shape, questionId: id, ...view }) }
}

export function batch(records: Partial<RecordBatch> = {}): RecordBatch {
  return { folders: [], conversations: [], bodies: [], ...records }
}

export function stateOf(records: Partial<RecordBatch> = {}): SyncState {
  const { folders, conversations, bodies } = batch(records)
  // Of two records with the same id, the later one stays.
  return {
    folders: new Map(folders.map((record) => [record.id, record])),
    conversations: new Map(conversations.map((record) => [record.id, record])),
    bodies: new Map(bodies.map((record) => [record.conversationId, record])),
  }
}
