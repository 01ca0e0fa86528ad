/**
 * Brings a merged page onto the disk, in an order that a crash may cut anywhere: the landing marker, the question
 * files, and then the sidecar with the page's token. Until that last save, the page is simply pulled again.
 *
 * The files are written in slices, so the user can save and delete questions meanwhile. The page is therefore
 * joined to the sidecar as it is at the end, in one step, and never takes its place.
 */
import { isView } from '../../../core/chat/store/question-file'
import { sha256Hex } from '../../../core/files/sha256'
import { runInSlices, type Steps } from '../../../core/tasks/steps'
import type { QuestionView } from '../../../shared/question/view'
import type { AppliedPage } from '../../engine/options'
import { errorKindOf } from '../../error-kind'
import type { SyncLog } from '../../log'
import { keepLocalMaterialTitles } from '../../projection/local-titles'
import { projectForSync } from '../../projection/project'
import { mergeConversation } from '../../records/merge-fields'
import { type Conversation, isQuestionId, type QuestionBody } from '../../records/state'
import { conversationToWire, folderToWire } from '../../records/wire'
import { isMadeHere } from '../joints/library'
import { conversationOf } from '../sidecar/entries'
import { REMOTE_OWNER, type SyncMetaData, type SyncMetaEntry } from '../sidecar/meta-format'
import type { InboundPorts } from './ports'
import { healInbound } from './projection'
import { remoteTitleOf, retitled } from './typed-names'

/** A question that the page changes. */
type Arrival = {
  readonly questionId: string
  readonly owner: string
  /** Of the merged body; null for an own question, whose hash is always that of its file. */
  readonly bodyHash: string | null
  /** What is to be written. */
  readonly view: QuestionView | null
}

/** Answers whether folders and typed names followed too. Fails when a question or the sidecar cannot be written. */
export async function applyCloudChange(ports: InboundPorts, page: AppliedPage): Promise<boolean> {
  await runInSlices(land(ports, page))
  return await healInbound(ports)
}

function* land(ports: InboundPorts, page: AppliedPage): Steps<void> {
  const { conversations } = ports.meta.data
  const arrivals = yield* arrivalsOf(ports, page)
  const views = arrivals.flatMap(({ view }) => view ?? [])
  ports.markLanding(views.map(({ questionId }) => questionId).filter((id) => !(id in conversations)))

  const written: string[] = []
  for (const view of views) {
    yield
    if (writeQuestion(ports, view, page.state.conversations.get(view.questionId)))
      written.push(view.questionId)
  }
  yield
  settle(ports, page, arrivals)
  for (const questionId of written) {
    yield
    ports.notify({ questionId, removed: false })
  }
  yield
}

function* arrivalsOf(ports: InboundPorts, { state, report }: AppliedPage): Steps<Arrival[]> {
  const { log } = ports
  const pulledBodies = report.accepted.filter(({ kind, action }) => kind === 'body' && action !== 'raised')
  const newBodies = new Set(pulledBodies.map(({ id }) => id))
  const changed = new Set(report.accepted.filter(({ kind }) => kind !== 'folder').map(({ id }) => id))
  const arrivals: Arrival[] = []
  for (const questionId of changed) {
    yield
    const owner = isQuestionId(questionId) ? ownerOf(ports, questionId) : null
    const foreign = owner !== null && owner !== ports.meta.data.deviceId
    const body = state.bodies.get(questionId)
    const newBody = newBodies.has(questionId) ? body : undefined
    if (newBody !== undefined && !foreign) log('remote body not written', { questionId })
    if (owner !== null) {
      const bodyHash = foreign && body !== undefined ? sha256Hex(body.viewJSON) : null
      const view = foreign && newBody !== undefined ? incomingView(newBody, log) : null
      arrivals.push({ questionId, owner, bodyHash, view })
    } else if (state.conversations.has(questionId)) {
      log('remote conversation under an id that is not a question id, not kept', { questionId })
    }
  }
  return arrivals
}

/** An own question can lack its entry: after a lost sidecar, one that is running has not been adopted yet. */
function ownerOf({ meta: { data }, library }: InboundPorts, questionId: string): string {
  const entry = data.conversations[questionId]
  if (entry !== undefined) return entry.owner
  const local = library.read(questionId)
  return local !== null && isMadeHere(local) ? data.deviceId : REMOTE_OWNER
}

/** Projected once more: what the sender should have kept back is not stored here either. */
function incomingView(
  { conversationId: questionId, viewJSON }: QuestionBody,
  log: SyncLog,
): QuestionView | null {
  const refuse = (errorKind: string) => {
    log('remote body refused, projection failed: not written', { questionId, errorKind })
    return null
  }
  try {
    const view: unknown = projectForSync(JSON.parse(viewJSON))
    // The store could not read such a file back, and it would take the place of a good copy.
    if (!isView(view)) return refuse('badShape')
    if (view.questionId === questionId) return view
    log('remote body names another question, not written', { questionId })
    return null
  } catch (error) {
    return refuse(errorKindOf(error))
  }
}

/** False for a question that the user has deleted since the page was merged. */
function writeQuestion({ meta, library }: InboundPorts, view: QuestionView, merged?: Conversation): boolean {
  if (conversationOf(meta.data.conversations[view.questionId])?.deleted) return false
  library.write(retitled(keepLocalMaterialTitles(view, library.read(view.questionId)), remoteTitleOf(merged)))
  return true
}

function settle(ports: InboundPorts, { state, snapshot }: AppliedPage, arrivals: readonly Arrival[]): void {
  const { data } = ports.meta
  for (const arrival of arrivals) {
    const { questionId } = arrival
    const merged = state.conversations.get(questionId)
    if (merged === undefined) continue
    data.conversations[questionId] = joinedEntry(data, arrival, merged, state.bodies.get(questionId))
    if (merged.deleted) ports.pendingRemovals.add(questionId)
  }
  for (const folder of state.folders.values()) data.folders[folder.id] = folderToWire(folder)
  data.snapshot = {
    ...snapshot,
    pendingKeys: [...new Set([...snapshot.pendingKeys, ...ports.queuedKeys()])].sort(),
  }
  data.clock = ports.clockStamp()
  ports.meta.saveSettled()
}

function joinedEntry(
  data: SyncMetaData,
  { questionId, owner, bodyHash }: Arrival,
  merged: Conversation,
  body: QuestionBody | undefined,
): SyncMetaEntry {
  const entry = data.conversations[questionId]
  const stored = conversationOf(entry)
  return {
    owner,
    // Also for an own question: its next change must count on from the cloud's revision to be accepted.
    revision: Math.max(entry?.revision ?? 0, body?.revision ?? 0),
    bodyHash: bodyHash ?? entry?.bodyHash ?? '',
    wire: conversationToWire(stored === null ? merged : mergeConversation(merged, stored)),
  }
}
