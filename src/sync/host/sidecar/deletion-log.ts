/**
 * What the user has deleted here, one tombstone a line, in a file beside the sidecar. When that is damaged, the cloud
 * may hold such a question still or again: the deletion waited to be sent, or another device has just overwritten it.
 */
import { appendFileSync } from 'node:fs'
import { isRecord } from '../../../shared/basics/is-record'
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

/** Those that the sidecar knows already are only passed over: every start goes through all of them. */
export function takeUpDeletions(data: SyncMetaData, text: string): void {
  const taken = new Set(data.offlineDirty)
  for (const line of text.split('\n')) {
    const wire = parseJson(line)
    if (isRecord(wire) && typeof wire.id === 'string' && isKnownDeleted(data, wire.id)) continue
    const tombstone = conversationFromWire(wire)
    if (!tombstone?.deleted || !isQuestionId(tombstone.id)) continue
    const entry = data.conversations[tombstone.id] ?? { owner: REMOTE_OWNER, revision: 0, bodyHash: '' }
    const stored = conversationOf(data.conversations[tombstone.id]) ?? undefined
    const merged = conversationToWire(mergeConversation(stored, tombstone))
    data.conversations[tombstone.id] = { ...entry, wire: merged }
    taken.add(tombstone.id)
  }
  data.offlineDirty = [...taken]
}

function isKnownDeleted({ conversations }: SyncMetaData, questionId: string): boolean {
  const wire: object | undefined = conversations[questionId]?.wire
  return wire !== undefined && 'deleted' in wire && wire.deleted === true
}
