/** The sidecar's records read back, and who owns a question. */
import type { Steps } from '../../../core/tasks/steps'
import type { Conversation, Folder } from '../../records/state'
import { conversationFromWire, folderFromWire } from '../../records/wire'
import type { SyncMetaData, SyncMetaEntry } from './meta-format'

/** Every page from the cloud goes through all conversations, and an entry is replaced but never changed. */
const readings = new WeakMap<SyncMetaEntry, Conversation | null>()

/** With well-formed texts, as a copy from the cloud has them. Null when the record does not read. */
export function conversationOf(entry: SyncMetaEntry | undefined): Conversation | null {
  if (entry === undefined) return null
  let reading = readings.get(entry)
  if (reading === undefined) {
    const read = conversationFromWire(entry.wire)
    reading = read && {
      ...read,
      title: read.title.toWellFormed(),
      shortTitle: read.shortTitle.toWellFormed(),
    }
    readings.set(entry, reading)
  }
  return reading
}

/** Tombstones included; what does not read is passed over. */
export function* storedConversations(data: SyncMetaData): Steps<Conversation[]> {
  const conversations: Conversation[] = []
  for (const entry of Object.values(data.conversations)) {
    yield
    const conversation = conversationOf(entry)
    if (conversation !== null) conversations.push(conversation)
  }
  return conversations
}

/** Tombstones included; what does not read is passed over. */
export function storedFolders(data: SyncMetaData): Folder[] {
  return Object.values(data.folders).flatMap((wire) => {
    const folder = folderFromWire(wire)
    return folder === null ? [] : { ...folder, name: folder.name.toWellFormed() }
  })
}

export function isOwn(data: SyncMetaData, questionId: string): boolean {
  return data.conversations[questionId]?.owner === data.deviceId
}

/** A question that sync knows nothing of is neither own nor foreign. */
export function isForeign(data: SyncMetaData, questionId: string): boolean {
  const entry = data.conversations[questionId]
  return entry === undefined ? (data.landing?.includes(questionId) ?? false) : entry.owner !== data.deviceId
}

export function markOffline(data: SyncMetaData, questionId: string): void {
  if (!data.offlineDirty.includes(questionId)) data.offlineDirty.push(questionId)
}
