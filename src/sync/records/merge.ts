/** The merge of a pulled page into a copy of the sync state. It is pure, apart from advancing the clock. */
import { runSteps, type Steps } from '../../core/tasks/steps'
import type { HybridClock } from '../../shared/stamps'
import { writtenAt } from './body-gates'
import { diagnostic, type SyncDiagnostic } from './diagnostics'
import { decideBody, distinctBodies } from './merge-body'
import { mergeConversation, mergeFolder, sameRecord } from './merge-fields'
import {
  type Conversation,
  copyState,
  type Folder,
  type QuestionBody,
  type RecordBatch,
  STAMP_FIELDS,
  type StateDraft,
  type SyncState,
} from './state'

type MergeContext = {
  readonly isOwnedLocally: (questionId: string) => boolean
  readonly clock: HybridClock
  readonly nowMs: number
}

type MergeAction = {
  readonly kind: 'folder' | 'conversation' | 'body'
  readonly id: string
  /** "raised": this device's own body got a higher revision. */
  readonly action: 'inserted' | 'updated' | 'tombstoned' | 'released' | 'raised'
}

export type MergeReport = {
  /** In the order of the changes. */
  readonly accepted: readonly MergeAction[]
  readonly diagnostics: readonly SyncDiagnostic[]
  /** Questions whose refused body was written after the one held here, as on a restored phone. It stays in the cloud. */
  readonly laterInCloud: ReadonlySet<string>
}

export type MergeResult = { readonly state: SyncState; readonly report: MergeReport }

type Merging = {
  readonly state: StateDraft
  readonly accepted: MergeAction[]
  readonly diagnostics: SyncDiagnostic[]
  readonly laterInCloud: Set<string>
  readonly context: MergeContext
}

export function merge(local: SyncState, page: RecordBatch, context: MergeContext): MergeResult {
  return runSteps(mergeSteps(local, page, context))
}

/** The merge with a pause after each record: a page can hold megabytes of bodies to parse. */
export function* mergeSteps(local: SyncState, page: RecordBatch, context: MergeContext): Steps<MergeResult> {
  const merging: Merging = {
    state: copyState(local),
    accepted: [],
    diagnostics: [],
    laterInCloud: new Set(),
    context,
  }
  observeStamps(page, context.clock)
  for (const folder of page.folders) yield takeFolder(merging, folder)
  for (const conversation of page.conversations) yield takeConversation(merging, conversation)
  yield* takeBodies(merging, page.bodies)
  releaseFromDeletedFolders(merging)
  const { state, accepted, diagnostics, laterInCloud } = merging
  return { state, report: { accepted, diagnostics, laterInCloud } }
}

/** Also the stamps that will lose: whatever this device writes next must come after all that it has seen. */
function observeStamps({ folders, conversations }: RecordBatch, clock: HybridClock): void {
  for (const folder of folders) {
    for (const field of STAMP_FIELDS.Folder) clock.observe(folder[field])
  }
  for (const conversation of conversations) {
    for (const field of STAMP_FIELDS.Conversation) clock.observe(conversation[field])
  }
}

function takeFolder({ state, accepted }: Merging, remote: Folder): void {
  const local = state.folders.get(remote.id)
  const merged = mergeFolder(local, remote)
  if (local && sameRecord(local, merged)) return
  state.folders.set(merged.id, merged)
  accepted.push({ kind: 'folder', id: merged.id, action: actionOf(local, merged) })
}

function takeConversation({ state, accepted }: Merging, remote: Conversation): void {
  const local = state.conversations.get(remote.id)
  const merged = mergeConversation(local, remote)
  if (local && sameRecord(local, merged)) return
  state.conversations.set(merged.id, merged)
  if (merged.deleted) state.bodies.delete(merged.id)
  accepted.push({ kind: 'conversation', id: merged.id, action: actionOf(local, merged) })
}

function actionOf(local: Folder | Conversation | undefined, merged: Folder | Conversation) {
  if (!local) return 'inserted'
  return merged.deleted && !local.deleted ? 'tombstoned' : 'updated'
}

function* takeBodies(merging: Merging, pulled: readonly QuestionBody[]): Steps<void> {
  const { state, accepted, diagnostics, laterInCloud, context } = merging
  const bodies = yield* distinctBodies(pulled)
  const rows = new Map<string, number>()
  for (const { conversationId: id } of bodies) rows.set(id, (rows.get(id) ?? 0) + 1)

  for (const body of bodies) {
    const id = body.conversationId
    const { take, remark } = decideBody(body, rows.get(id) ?? 1, state, context.isOwnedLocally(id))
    if (remark) diagnostics.push(diagnostic(remark.code, id, remark.detail))
    const held = take || !remark ? undefined : state.bodies.get(id)
    if (held && writtenAt(body.viewJSON) > writtenAt(held.viewJSON)) laterInCloud.add(id)
    if (take) {
      accepted.push({ kind: 'body', id, action: state.bodies.has(id) ? 'updated' : 'inserted' })
      state.bodies.set(id, body)
    }
    yield
  }
}

/** A folder that the state does not hold may still be on its way, so a filing into it is left alone. */
function releaseFromDeletedFolders({ state, accepted, context }: Merging): void {
  const orphans = [...state.conversations.values()].filter(
    ({ deleted, folderId }) => !deleted && folderId !== null && state.folders.get(folderId)?.deleted,
  )
  if (orphans.length === 0) return
  for (const { folderIdStamp } of orphans) context.clock.observe(folderIdStamp)
  const folderIdStamp = context.clock.tick(context.nowMs)
  for (const orphan of orphans) {
    state.conversations.set(orphan.id, { ...orphan, folderId: null, folderIdStamp })
    accepted.push({ kind: 'conversation', id: orphan.id, action: 'released' })
  }
}
