/** The three kinds of record that sync keeps, as they are held in memory, and the tombstones of deleted ones. */
import { FILED_QUESTION_ID } from '../../shared/library'
import type { Stamp } from '../../shared/stamps'

export type Folder = {
  readonly id: string
  readonly name: string
  readonly nameStamp: Stamp
  readonly sortOrder: number
  readonly sortOrderStamp: Stamp
  readonly deleted: boolean
  /** In a live folder the stamp that it was created with, or the zero stamp. */
  readonly deletedStamp: Stamp
  readonly createdAtMs: number
}

/** A question's titles, filing and dates. */
export type Conversation = {
  readonly id: string
  readonly createdAtMs?: number
  readonly title: string
  readonly titleStamp: Stamp
  /** The title, unless a user typed one. */
  readonly shortTitle: string
  readonly shortTitleStamp: Stamp
  readonly shortTitleUserSet: boolean
  readonly shortTitleUserSetStamp: Stamp
  readonly folderId: string | null
  readonly folderIdStamp: Stamp
  readonly updatedAt: number
  readonly updatedAtStamp: Stamp
  readonly deleted: boolean
  readonly deletedStamp: Stamp
}

export type QuestionBody = {
  readonly conversationId: string
  /** Counts the owner's changes from 1. NaN when a pulled record had no number, which the body gate refuses. */
  readonly revision: number
  /** The canonical JSON of the projected question view. */
  readonly viewJSON: string
}

export type SyncState = {
  readonly folders: ReadonlyMap<string, Folder>
  readonly conversations: ReadonlyMap<string, Conversation>
  readonly bodies: ReadonlyMap<string, QuestionBody>
}

/** A state that its maker may still edit, because nobody else has seen it. */
export type StateDraft = {
  readonly folders: Map<string, Folder>
  readonly conversations: Map<string, Conversation>
  readonly bodies: Map<string, QuestionBody>
}

export type RecordBatch = {
  readonly folders: readonly Folder[]
  readonly conversations: readonly Conversation[]
  readonly bodies: readonly QuestionBody[]
}

/** The stamps of each kind, under the names that they have in memory and on the wire. */
export const STAMP_FIELDS = {
  Folder: ['nameStamp', 'sortOrderStamp', 'deletedStamp'],
  Conversation: [
    'titleStamp',
    'shortTitleStamp',
    'shortTitleUserSetStamp',
    'folderIdStamp',
    'updatedAtStamp',
    'deletedStamp',
  ],
  QuestionBody: [],
} as const

export type RecordType = keyof typeof STAMP_FIELDS

export function isRecordType(type: string): type is RecordType {
  return Object.hasOwn(STAMP_FIELDS, type)
}

export function isQuestionId(text: string): boolean {
  return FILED_QUESTION_ID.test(text)
}

const MAX_SORT_ORDER = 1_000_000_000

export function clampSortOrder(sortOrder: number): number {
  return Math.max(-MAX_SORT_ORDER, Math.min(MAX_SORT_ORDER, sortOrder))
}

export function emptyState(): SyncState {
  return { folders: new Map(), conversations: new Map(), bodies: new Map() }
}

export function copyState({ folders, conversations, bodies }: SyncState): StateDraft {
  return { folders: new Map(folders), conversations: new Map(conversations), bodies: new Map(bodies) }
}

export function tombstoneFolder(folder: Folder, stamp: Stamp): Folder {
  return {
    ...folder,
    name: '',
    nameStamp: stamp,
    sortOrder: 0,
    sortOrderStamp: stamp,
    deleted: true,
    deletedStamp: stamp,
  }
}

export function tombstoneConversation(conversation: Conversation, stamp: Stamp): Conversation {
  return {
    ...conversation,
    title: '',
    titleStamp: stamp,
    shortTitle: '',
    shortTitleStamp: stamp,
    shortTitleUserSet: false,
    shortTitleUserSetStamp: stamp,
    folderId: null,
    folderIdStamp: stamp,
    updatedAt: conversation.createdAtMs ?? conversation.updatedAt,
    updatedAtStamp: stamp,
    deleted: true,
    deletedStamp: stamp,
  }
}
