/** Makes the engine from the sidecar and the question files. */
import type { Steps } from '../../core/tasks/steps'
import { isRecord } from '../../shared/basics/is-record'
import type { SyncEngineOptions } from '../engine/options'
import { type EngineSnapshot, SnapshotRejectedError } from '../engine/snapshot'
import { SyncEngine } from '../engine/sync-engine'
import { ZoneWatch } from '../engine/zone-watch'
import { isZonedPort } from '../protocol/cloud-port'
import { isQuestionId, type StateDraft, type SyncState } from '../records/state'
import type { SyncHostDeps } from './host-types'
import { outgoingText } from './outbound/outgoing'
import { conversationOf, isOwn, storedFolders } from './sidecar/entries'
import type { SyncMetaEntry } from './sidecar/meta-format'

type HostOptions = Pick<SyncEngineOptions, 'clock' | 'isHeld' | 'onApply' | 'onCheckpoint'>

type StartState = {
  readonly state: SyncState
  /** Questions whose last write never reached the sidecar, as after a crash between the two. */
  readonly unrecorded: ReadonlySet<string>
}

/** Questions that are saved or deleted between the steps are read again: the answer fits the sidecar as it is then. */
export function* buildState({ meta: { data }, library, log }: SyncHostDeps): Steps<StartState> {
  const unrecorded = new Set<string>()
  const conversations: StateDraft['conversations'] = new Map()
  const bodies: StateDraft['bodies'] = new Map()
  const loaded = new Set<SyncMetaEntry>()
  const unloaded = () => Object.entries(data.conversations).filter(([, entry]) => !loaded.has(entry))

  for (let round = unloaded(); round.length > 0; round = unloaded()) {
    for (const [questionId, entry] of round) {
      yield
      loaded.add(entry)
      const conversation = isQuestionId(questionId) ? conversationOf(entry) : null
      if (conversation === null) continue
      conversations.set(questionId, conversation)
      const view = conversation.deleted || entry.revision === 0 ? null : library.read(questionId)
      if (view !== null && view.updatedAt > conversation.updatedAt) unrecorded.add(questionId)
      const viewJSON = view === null ? null : outgoingText(view, log)
      if (viewJSON === null) bodies.delete(questionId)
      else bodies.set(questionId, { conversationId: questionId, revision: entry.revision, viewJSON })
    }
  }
  const folders = new Map(storedFolders(data).map((folder) => [folder.id, folder]))
  return { state: { folders, conversations, bodies }, unrecorded }
}

/** A stored snapshot that the engine refuses costs a full pull, and a push of everything that its queue may have held. */
export function makeEngine(deps: SyncHostDeps, initial: SyncState, host: HostOptions): SyncEngine {
  const { meta, cloud, nowMs, mapping, zoneWatch, generations, log } = deps
  const { data } = meta
  const make = (): SyncEngine => {
    const engine: SyncEngine = new SyncEngine({
      ...host,
      port: cloud,
      nowMs,
      mapping,
      initial,
      enabled: data.enabled,
      restore: data.snapshot,
      isOwnedLocally: (questionId) => isOwn(data, questionId),
      watch: zoneWatch && !generations && isZonedPort(cloud) ? new ZoneWatch(cloud, zoneWatch) : undefined,
      generations: generations && {
        ...generations,
        writeMark: () => data.localWriteSeq ?? 0,
        boundAccount: () => engine.accountId,
      },
    })
    return engine
  }
  try {
    return make()
  } catch (error) {
    if (!(error instanceof SnapshotRejectedError)) throw error
    log('sync snapshot refused, pulling everything again', { reason: error.reason })
    data.snapshot = accountPartOf(data.snapshot)
    const engine = make()
    engine.markAll()
    return engine
  }
}

/**
 * Without its account, the engine would send everything to whichever one is signed in now, and without the list of
 * what stayed behind at a change of account, also that.
 */
function accountPartOf(refused: object | null): EngineSnapshot | null {
  if (!isRecord(refused)) return null
  const { boundAccountId, unreported } = refused
  if (typeof boundAccountId !== 'string' || boundAccountId === '') return null
  const keys: unknown[] = Array.isArray(unreported) ? unreported : []
  const stayed = keys.flatMap((key) => (typeof key === 'string' && key !== '' ? key : []))
  return { boundAccountId, changeToken: null, pendingKeys: [], unreported: stayed }
}
