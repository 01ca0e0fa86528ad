/**
 * Turns what happens to questions on this computer into stamped records: each goes into the sidecar's data, and
 * into the engine's queue or, while there is no engine, the list of offline changes. The host saves and sends.
 */
import { sha256Hex } from '../../../core/files/sha256'
import { runSteps, type Steps } from '../../../core/tasks/steps'
import type { QuestionView } from '../../../shared/question/view'
import { Stamp } from '../../../shared/stamps'
import type { SyncEngine } from '../../engine/sync-engine'
import type { SyncLog } from '../../log'
import { writtenAt } from '../../records/body-gates'
import {
  type Conversation,
  isQuestionId,
  type QuestionBody,
  tombstoneConversation,
} from '../../records/state'
import { conversationToWire } from '../../records/wire'
import { failureOf } from '../failure'
import { isMadeHere, type SyncLibrary } from '../joints/library'
import { conversationOf, isForeign, isOwn, markOffline } from '../sidecar/entries'
import { REMOTE_OWNER, type SyncMetaData, type SyncMetaEntry } from '../sidecar/meta-format'
import { outboundTexts, outgoingText } from './outgoing'
import { BLANK, type ConversationTexts, reprojectOwnTexts, sameTexts, withTexts } from './own-texts'

type LocalChangePorts = {
  readonly data: SyncMetaData
  readonly library: SyncLibrary
  readonly engine: () => SyncEngine | null
  readonly stamp: () => Stamp
  readonly deletionStamp: () => Stamp
  /** Whether the cloud may hold questions of which the sidecar knows nothing. */
  readonly lacksEntries: () => boolean
  readonly log: SyncLog
}

export class LocalChanges {
  /** Questions whose stored titles could not be checked against their file. */
  private readonly held = new Set<string>()
  /** Deleted before sync knew of them. The file outlasts that by a moment, and no tombstone would follow it. */
  private readonly deletedUnknown = new Set<string>()

  constructor(private readonly ports: LocalChangePorts) {}

  /** Nothing of a held question may be sent. */
  isHeld(questionId: string): boolean {
    return this.held.has(questionId)
  }

  /**
   * Records one of this computer's own questions as it is on disk; answers whether that was news. With `renew`,
   * also a body that is recorded already gets a new revision.
   */
  track(view: QuestionView, { renew = false } = {}): boolean {
    const { data, engine, stamp, log } = this.ports
    const { questionId } = view
    if (!isQuestionId(questionId) || isForeign(data, questionId)) return false
    if (this.deletedUnknown.has(questionId)) return false
    const entry = data.conversations[questionId]
    const stored = conversationOf(entry)
    // After a lost sidecar, the file alone tells that a question came from another device.
    if (entry === undefined ? !isMadeHere(view) : stored === null || stored.deleted) return false

    const viewJSON = outgoingText(view, log)
    const texts = viewJSON === null ? null : outboundTexts(view, stored, log)
    if (viewJSON === null || texts === null) return false
    const bodyHash = sha256Hex(viewJSON)
    const bodyChanged = renew || bodyHash !== entry?.bodyHash
    // The engine started without the body of a held question, which may not have been sent yet.
    const bodyDue = this.held.delete(questionId) || bodyChanged
    if (!bodyDue && stored !== null && sameTexts(texts, stored)) return false

    const now = stamp()
    const conversation = {
      ...(stored === null ? newConversation(view, texts, now) : withTexts(stored, texts, now)),
      ...(bodyChanged && { updatedAt: view.updatedAt, updatedAtStamp: now }),
    }
    // After a lost or restored sidecar the cloud's count is ahead of ours, and a lower one would be refused.
    const reached = Math.max(entry?.revision ?? 0, engine()?.revisionOf(questionId) ?? 0)
    // The cloud may name any revision, and the sidecar could not be read back with one beyond the safe integers.
    const revision = bodyChanged ? Math.min(reached + 1, Number.MAX_SAFE_INTEGER) : reached
    data.conversations[questionId] = {
      owner: data.deviceId,
      revision,
      bodyHash,
      wire: conversationToWire(conversation),
    }
    this.queue(conversation, bodyDue ? { conversationId: questionId, revision, viewJSON } : undefined)
    return true
  }

  /**
   * After a lost sidecar, the cloud's copy of an own question outranks the file by its revision alone. A file that
   * was written later is sent above it; an earlier one, as from a backup, is not.
   */
  outrank({ conversationId, viewJSON }: QuestionBody): void {
    const { data, library } = this.ports
    const view = isOwn(data, conversationId) ? library.read(conversationId) : null
    if (view === null) return
    if (view.updatedAt > writtenAt(viewJSON)) this.track(view, { renew: true })
  }

  /**
   * Records the deletion of a question of any owner, and has `save` make it last before it is queued. When that
   * throws nothing is recorded, since the question then stays. Answers whether there was anything to record.
   */
  bury(questionId: string, save: (tombstone: Conversation) => void): boolean {
    const { data, deletionStamp } = this.ports
    const before = data.conversations[questionId]
    const entry = before ?? this.entryOfFile(questionId)
    const stored = conversationOf(entry)
    if (entry === undefined) this.deletedUnknown.add(questionId)
    if (entry === undefined || stored === null || stored.deleted) return false

    const tombstone = tombstoneConversation(stored, deletionStamp())
    const offlineBefore = [...data.offlineDirty]
    data.conversations[questionId] = { ...entry, wire: conversationToWire(tombstone) }
    // Also with an engine: this is what brings the tombstone into the queue after a crash.
    markOffline(data, questionId)
    try {
      save(tombstone)
    } catch (error) {
      if (before === undefined) delete data.conversations[questionId]
      else data.conversations[questionId] = before
      data.offlineDirty = offlineBefore
      throw error
    }
    this.held.delete(questionId)
    this.queueOffline()
    return true
  }

  /** Takes up the questions that were made before sync was used. */
  *adopt(): Steps<void> {
    const { data, library } = this.ports
    for (const questionId of library.list()) {
      if (data.conversations[questionId] !== undefined) continue
      const view = library.read(questionId)
      if (view !== null) this.track(view)
      yield
    }
  }

  /** Moves the offline changes into the engine's queue, if there is an engine by now. */
  queueOffline(): void {
    const { data } = this.ports
    const engine = this.ports.engine()
    if (engine === null) return
    const conversations = data.offlineDirty.flatMap((id) => conversationOf(data.conversations[id]) ?? [])
    const bodies = conversations.flatMap(({ id, deleted }) => (deleted ? [] : (engine.bodyOf(id) ?? [])))
    engine.applyLocal({ conversations, bodies })
    data.offlineDirty = []
  }

  /** Checks the stored titles of these own questions, or of all; answers whether any changed. */
  reproject(questionIds?: readonly string[]): Steps<boolean> {
    const { data, library, stamp, log } = this.ports
    const hold = (questionId: string) => void this.held.add(questionId)
    return reprojectOwnTexts(data, { readState: library.readState, hold, stamp, log }, questionIds)
  }

  /** Answers whether anything was recorded. */
  *retryHeld(): Steps<boolean> {
    let changed = false
    for (const questionId of [...this.held]) {
      yield
      try {
        changed = this.retry(questionId) || changed
      } catch (error) {
        this.held.add(questionId)
        this.ports.log('held texts not retried', failureOf(error))
      }
    }
    return changed
  }

  /** A question can be seen here, and so deleted, before its conversation has arrived from the cloud. */
  private entryOfFile(questionId: string): SyncMetaEntry | undefined {
    const { data, library, lacksEntries } = this.ports
    const mayArrive = isQuestionId(questionId) && (isForeign(data, questionId) || lacksEntries())
    const view = mayArrive ? library.read(questionId) : null
    if (view === null) return undefined
    const wire = conversationToWire(newConversation(view, BLANK, Stamp.zero))
    return { owner: REMOTE_OWNER, revision: 0, bodyHash: '', wire }
  }

  /** In one go: a cycle under way must not find the question released and its titles unchecked. */
  private retry(questionId: string): boolean {
    const view = this.ports.library.read(questionId)
    if (view !== null && this.track(view)) return true
    this.held.delete(questionId)
    const changed = runSteps(this.reproject([questionId]))
    this.queueOffline()
    return changed
  }

  private queue(conversation: Conversation, body: QuestionBody | undefined): void {
    const engine = this.ports.engine()
    if (engine === null) markOffline(this.ports.data, conversation.id)
    else engine.applyLocal({ conversations: [conversation], bodies: body === undefined ? [] : [body] })
  }
}

function newConversation(view: QuestionView, texts: ConversationTexts, stamp: Stamp): Conversation {
  const titleStamp = stampOfCreation(view, stamp)
  return {
    id: view.questionId,
    createdAtMs: view.createdAt,
    ...texts,
    titleStamp,
    shortTitleStamp: titleStamp,
    shortTitleUserSet: false,
    shortTitleUserSetStamp: Stamp.zero,
    folderId: null,
    folderIdStamp: Stamp.zero,
    updatedAt: view.updatedAt,
    updatedAtStamp: stamp,
    deleted: false,
    deletedStamp: Stamp.zero,
  }
}

/**
 * A title is as old as its question, however late sync takes that up: after a lost sidecar, the name that the user
 * typed on the phone meanwhile is the later one.
 */
function stampOfCreation({ createdAt }: QuestionView, now: Stamp): Stamp {
  return createdAt >= 0 && createdAt < now.ms ? new Stamp(Math.trunc(createdAt), 0, now.device) : now
}
