/**
 * What the user deletes while the sidecar cannot be saved: one tombstone a line, in a file beside it. The next run
 * that has a sidecar takes them up, or the cloud would bring those questions back.
 */
import { appendFileSync } from 'node:fs'
import { parseJson } from '../../../shared/basics/parse-json'
import { mergeConversation } from '../../records/merge-fields'
import { type Conversation, isQuestionId } from '../../records/state'
import { conversationFromWire, conversationToWire } from '../../records/wire'
import { conversationOf } from './entries'
import { REMOTE_OWNER, type SyncMetaData } from './meta-format'

export function appendDeletion(file: string, tombstone: Conversation): void {
  // The line break comes first, so that a line which a crash cut short spoils no other.
  const line = `\n${JSON.stringify(conversationToWire(tombstone))}`
  appendFileSync(file, line, { mode: 0o600, flush: true })
}

/** Taking the same ones up again changes nothing. */
export function takeUpDeletions(data: SyncMetaData, text: string): void {
  const taken = new Set(data.offlineDirty)
  for (const line of text.split('\n')) {
    const tombstone = conversationFromWire(parseJson(line))
    if (!tombstone?.deleted || !isQuestionId(tombstone.id)) continue
    const entry = data.conversations[tombstone.id] ?? { owner: REMOTE_OWNER, revision: 0, bodyHash: '' }
    const stored = conversationOf(data.conversations[tombstone.id]) ?? undefined
    const wire = conversationToWire(mergeConversation(stored, tombstone))
    data.conversations[tombstone.id] = { ...entry, wire }
    taken.add(tombstone.id)
  }
  data.offlineDirty = [...taken]
}
