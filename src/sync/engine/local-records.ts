/** The records that this device holds, and the queue of those that the cloud does not have yet. */
import { diagnostic, type SyncDiagnostic } from '../records/diagnostics'
import { mergeConversation, mergeFolder } from '../records/merge-fields'
import {
  type Conversation,
  copyState,
  emptyState,
  type QuestionBody,
  type RecordBatch,
  type StateDraft,
  type SyncState,
} from '../records/state'
import type { LocalChange } from './options'
import { bodyKey, conversationKey, folderKey, PushQueue, parseKey } from './queue'
import type { UnreportedKeys } from './unreported'

/** A pulled page between the start of its merge and its adoption. */
type PageInFlight = { merged: SyncState | null; readonly changes: RecordBatch[] }

export class LocalRecords {
  readonly queue = new PushQueue()
  #state: SyncState
  /** The state itself while nobody else has seen it: a run of changes then copies the maps only once. */
  #draft: StateDraft | null = null
  #page: PageInFlight | null = null
  #notes: SyncDiagnostic[] = []

  constructor(initial: SyncState) {
    this.#state = initial
  }

  /** What is handed out never changes afterwards. */
  get state(): SyncState {
    this.#draft = null
    return this.#state
  }

  conversationOf(questionId: string): Conversation | undefined {
    return this.#state.conversations.get(questionId)
  }

  bodyOf(questionId: string): QuestionBody | undefined {
    return this.#state.bodies.get(questionId)
  }

  /** A page that is being handed over counts already: a change numbered below its body would lose to it. */
  revisionOf(questionId: string): number {
    const incoming = this.#page?.merged?.bodies.get(questionId)
    return Math.max(this.bodyOf(questionId)?.revision ?? 0, incoming?.revision ?? 0)
  }

  /** With `unreported`, a question among those that only loses its deleted folder is changed but not queued. */
  apply(
    { folders = [], conversations = [], bodies = [] }: LocalChange,
    unreported: UnreportedKeys = new Set(),
  ): void {
    const draft = this.#draft ?? copyState(this.#state)
    this.#state = this.#draft = draft
    for (const folder of folders) {
      draft.folders.set(folder.id, folder)
      this.queue.mark(folderKey(folder.id))
    }
    for (const conversation of conversations) {
      const key = conversationKey(conversation.id)
      const staysHere = unreported.has(key) && !this.queue.has(key) && losesFolder(draft, conversation)
      draft.conversations.set(conversation.id, conversation)
      if (!staysHere) this.queue.mark(key)
    }
    for (const body of bodies) {
      if (putBody(draft, body)) this.queue.mark(bodyKey(body.conversationId))
      else this.#noteRegression(body)
    }
    for (const { id } of conversations) this.#dropBodyIfDeleted(id)
    for (const { conversationId } of bodies) this.#dropBodyIfDeleted(conversationId)
    this.#page?.changes.push({ folders, conversations, bodies })
  }

  /** Gives the state to merge a page into; until `endPage`, local changes are also kept to be joined to it. */
  beginPage(): SyncState {
    this.#page = { merged: null, changes: [] }
    return this.state
  }

  /** The merged state with the local changes made since the page began, or since the last join. */
  join(merged: SyncState): SyncState {
    if (!this.#page) return merged
    this.#page.merged = joinChanges(merged, this.#page.changes.splice(0))
    return this.#page.merged
  }

  adopt(merged: SyncState): void {
    this.#state = this.join(merged)
    this.#draft = null
  }

  endPage(): void {
    this.#page = null
  }

  markAll(except: ReadonlySet<string>): void {
    const { folders, conversations, bodies } = this.#state
    const keys = [
      ...[...folders.keys()].map(folderKey),
      ...[...conversations.keys()].map(conversationKey),
      ...[...bodies.keys()].map(bodyKey),
    ]
    for (const key of keys) if (!except.has(key)) this.queue.mark(key)
  }

  dropQueuedBodiesOfTombstones(): void {
    for (const key of this.queue.keys()) {
      const { kind, id } = parseKey(key)
      if (kind === 'body') this.#dropBodyIfDeleted(id)
    }
  }

  /** Remarks on local events, which the next push reports. */
  takeNotes(): SyncDiagnostic[] {
    return this.#notes.splice(0)
  }

  clear(): void {
    this.#state = emptyState()
    this.#draft = null
    this.#notes = []
    this.queue.clear()
  }

  #noteRegression({ conversationId }: QuestionBody): void {
    const detail = 'revision is lower than the one already held'
    this.#notes.push(diagnostic('revisionRegressed', conversationId, detail))
  }

  #dropBodyIfDeleted(questionId: string): void {
    if (!this.conversationOf(questionId)?.deleted || !this.queue.remove(bodyKey(questionId))) return
    const detail = 'the conversation is deleted: its queued body is not sent'
    this.#notes.push(diagnostic('bodyDroppedForTombstone', questionId, detail))
  }
}

/** Whether the question is unfiled although the user did not take it out of a live folder. */
function losesFolder({ folders, conversations }: SyncState, { id, folderId }: Conversation): boolean {
  const before = conversations.get(id)?.folderId ?? ''
  return folderId === null && folders.get(before)?.deleted !== false
}

/** A local body is taken at an equal or higher revision. */
function putBody({ bodies }: StateDraft, body: QuestionBody): boolean {
  if ((bodies.get(body.conversationId)?.revision ?? 0) > body.revision) return false
  bodies.set(body.conversationId, body)
  return true
}

/** The merge's own rules, with the change as the local side: it stands wherever the page has nothing later. */
function joinChanges(merged: SyncState, changes: readonly RecordBatch[]): SyncState {
  if (changes.length === 0) return merged
  const joined = copyState(merged)
  for (const { folders, conversations, bodies } of changes) {
    for (const folder of folders) {
      joined.folders.set(folder.id, mergeFolder(folder, joined.folders.get(folder.id) ?? folder))
    }
    for (const changed of conversations) {
      const conversation = mergeConversation(changed, joined.conversations.get(changed.id) ?? changed)
      joined.conversations.set(changed.id, conversation)
      if (conversation.deleted) joined.bodies.delete(changed.id)
    }
    for (const body of bodies) {
      if (!joined.conversations.get(body.conversationId)?.deleted) putBody(joined, body)
    }
  }
  return joined
}
