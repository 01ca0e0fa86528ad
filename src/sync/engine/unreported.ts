/**
 * The keys of what this device holds from an earlier account. Until the new one reports such a record, its absence
 * there is no loss, and nothing but a change by the user may send it.
 */
import type { RecordBatch, SyncState } from '../records/state'
import { bodyKey, conversationKey, folderKey } from './queue'

export type UnreportedKeys = ReadonlySet<string>

/** The set itself when the account has reported none of them. */
export function withoutReported(unreported: UnreportedKeys, reported: RecordBatch): UnreportedKeys {
  const keys = [
    ...reported.folders.map(({ id }) => folderKey(id)),
    ...reported.conversations.map(({ id }) => conversationKey(id)),
    ...reported.bodies.map(({ conversationId }) => bodyKey(conversationId)),
  ].filter((key) => unreported.has(key))
  if (keys.length === 0) return unreported
  const gone = new Set(keys)
  return new Set([...unreported].filter((key) => !gone.has(key)))
}

/** What the account should hold. */
export function withoutUnreported(state: SyncState, unreported: UnreportedKeys): SyncState {
  if (unreported.size === 0) return state
  const kept = <Item>(items: ReadonlyMap<string, Item>, keyOf: (id: string) => string) =>
    new Map([...items].filter(([id]) => !unreported.has(keyOf(id))))
  return {
    folders: kept(state.folders, folderKey),
    conversations: kept(state.conversations, conversationKey),
    bodies: kept(state.bodies, bodyKey),
  }
}
