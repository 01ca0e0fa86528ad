/**
 * Projects the sidecar onto the folder file and the questions' titles. It needs nothing from the cloud and can be
 * repeated at will, so whatever a failure or a stop leaves undone is done by the next run of it.
 */
import { runInSlices, type Steps } from '../../../core/tasks/steps'
import type { Conversation, Folder } from '../../records/state'
import { attempt, attemptSteps } from '../failure'
import { planFolders } from '../folders/inbound-batch'
import { conversationOf, storedConversations, storedFolders } from '../sidecar/entries'
import type { SyncMetaDamage, SyncMetaStore } from '../sidecar/meta-store'
import type { InboundPorts } from './ports'
import { remoteTitleOf, retitled } from './typed-names'

/** The state of the folder file that was last logged, so that not every cycle logs it again. */
const toldDamage = new WeakMap<SyncMetaStore, SyncMetaDamage | null>()

/** Answers whether everything was done. Never fails. */
export function healInbound(ports: InboundPorts): Promise<boolean> {
  return runInSlices(projectInbound(ports))
}

function* projectInbound(ports: InboundPorts): Steps<boolean> {
  const { meta, log } = ports
  const conversations = yield* attemptSteps(
    log,
    'inbound projection not started',
    storedConversations(meta.data),
  )
  if (conversations === undefined) return false
  const foldersDone = attempt(log, 'folders not projected', () =>
    projectFolders(ports, storedFolders(meta.data), conversations),
  )
  const titlesDone = yield* attemptSteps(
    log,
    'remote names not projected',
    projectTitles(ports, conversations),
  )
  return foldersDone === true && titlesDone === true
}

function projectFolders(
  ports: InboundPorts,
  folders: readonly Folder[],
  conversations: readonly Conversation[],
): boolean {
  const { meta, library, log } = ports
  let listed: ReadonlySet<string> | undefined
  const batch = planFolders(folders, conversations, (questionId) => {
    listed ??= new Set(library.list())
    return listed.has(questionId)
  })
  if (batch.folders.length === 0 && batch.filings.length === 0 && batch.maxStamp === null) return true

  const kind = ports.folders.degraded()
  if (kind !== null && kind !== toldDamage.get(meta)) {
    log('folders not projected, the folder file is unusable', { kind })
  }
  toldDamage.set(meta, kind)
  if (kind !== null) return false

  const { changed, invalid, overLimit } = ports.folders.applyRemote(batch)
  if (invalid > 0 || overLimit > 0) log('cloud folders left out', { invalid, overLimit })
  if (changed) ports.notifyFolders()
  return true
}

function* projectTitles(ports: InboundPorts, conversations: readonly Conversation[]): Steps<boolean> {
  const { meta, library } = ports
  if (conversations.every((conversation) => remoteTitleOf(conversation) === null)) return true

  const titles = library.listTitles()
  if (titles === null) return false

  let done = true
  for (const { id: questionId, title } of titles) {
    yield
    const name = remoteTitleOf(conversationOf(meta.data.conversations[questionId]))
    if (name === null || name === title) continue
    if (ports.stopped()) return false
    const view = library.read(questionId)
    // The file of a running question is the chat service's to write.
    if (view === null || view.run.status === 'running') {
      done = false
      continue
    }
    const named = retitled(view, name)
    if (named === view) continue
    library.write(named)
    ports.notify({ questionId, removed: false })
  }
  return done
}
