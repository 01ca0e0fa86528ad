/** Records the folder file's own changes in the sidecar and queues them for the cloud. */
import type { Stamp } from '../../../shared/stamps'
import type { SyncEngine } from '../../engine/sync-engine'
import type { SyncLog } from '../../log'
import { conversationToWire, folderToWire } from '../../records/wire'
import { attempt, failureOf } from '../failure'
import type { SyncFolders } from '../host-types'
import type { SyncMetaData } from '../sidecar/meta-format'
import { type HeldCounts, planFolderOutbound } from './outbound-plan'

type FolderOutboundPorts = {
  readonly source: Pick<SyncFolders, 'exportForSync'>
  readonly meta: SyncMetaData
  /** Null while nothing may be queued. */
  readonly engine: () => Pick<SyncEngine, 'state' | 'applyFolders'> | null
  readonly observe: (stamp: Stamp) => void
  readonly nowMs: () => number
  readonly persist: () => void
  readonly countWrite: () => void
  readonly log: SyncLog
}

export type FolderOutbound = {
  /** Answers how many records it queued. Never throws. */
  readonly reconcile: () => number
}

export function createFolderOutbound(ports: FolderOutboundPorts): FolderOutbound {
  const { meta, log } = ports
  // True while the sidecar in memory is ahead of its last successful write.
  let saveOwed = false
  let lastHeld = ''

  function save(): void {
    try {
      ports.persist()
      saveOwed = false
    } catch (error) {
      saveOwed = true
      log('folder outbound: sidecar not saved, will be tried again', failureOf(error))
    }
  }

  /** What is held back is found again at every cycle; only a change of it is news. */
  function tellHeld(held: HeldCounts): void {
    const counts = Object.values(held)
    if (counts.join() !== lastHeld && counts.some((count) => count > 0))
      log('folder outbound: held back', held)
    // The joined counts, such as "1,0,0,0,0", are kept even when all are zero. Zeros are not
    // logged, but remembering them lets the same hold be told again when it returns.
    lastHeld = counts.join()
  }

  function queueChanges(): number {
    const engine = ports.engine()
    if (engine === null) return 0
    // Made up for before planning, because a run that finds nothing new returns without reaching
    // the save at the end.
    if (saveOwed) save()
    const file = attempt(log, 'folder outbound: folders not read', () => ports.source.exportForSync())
    if (!file) return 0

    const { folders, stamps, held, ...plan } = planFolderOutbound(file, engine.state, ports.nowMs())
    // A filing needs its sidecar entry to carry the wire form, so one without an entry is dropped
    // here and counted as held: with 1 already held, 3 planned and 2 entries found, noConversation
    // becomes 1 + 3 - 2 = 2.
    const filings = plan.conversations.flatMap((conversation) => {
      const entry = meta.conversations[conversation.id]
      return entry === undefined ? [] : { conversation, entry }
    })
    tellHeld({ ...held, noConversation: held.noConversation + plan.conversations.length - filings.length })
    if (folders.length + filings.length === 0) return 0

    // Every record is converted before the first is stored, so one that throws leaves the sidecar
    // and the engine as they were.
    const rows = attempt(log, 'folder outbound: nothing queued, a record cannot be written', () => ({
      folders: folders.map((folder) => [folder.id, folderToWire(folder)] as const),
      entries: filings.map(
        ({ conversation, entry }) =>
          [conversation.id, { ...entry, wire: conversationToWire(conversation) }] as const,
      ),
    }))
    if (rows === undefined) return 0
    for (const [id, wire] of rows.folders) meta.folders[id] = wire
    for (const [id, entry] of rows.entries) meta.conversations[id] = entry
    for (const stamp of stamps) ports.observe(stamp)
    engine.applyFolders({ folders, conversations: filings.map(({ conversation }) => conversation) })
    ports.countWrite()
    // A failed write does not undo the queueing: the engine already has the records and they are
    // still counted in the answer, while the write itself is owed to a later run.
    save()
    log('folder outbound: queued', { folders: folders.length, conversations: filings.length })
    return folders.length + filings.length
  }

  // An error that gets this far is logged and answered with 0, the same as when there was nothing
  // to queue.
  return { reconcile: () => attempt(log, 'folder outbound: failed', queueChanges) ?? 0 }
}
