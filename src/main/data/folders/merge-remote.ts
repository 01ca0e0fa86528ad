/**
 * Merges the cloud's folders and filings into ours, field by field: the later stamp wins, an equal one keeps what
 * is here, and a deletion wins whatever the stamps. What is malformed or points nowhere is counted and left out.
 */
import { z } from 'zod'
import type {
  FolderMergeCounts,
  FolderRecord,
  FolderRemoteBatch,
  RemoteFiling,
  RemoteFolder,
} from '../../../shared/folder-sync'
import { FILED_QUESTION_ID } from '../../../shared/library'
import {
  bury,
  type FoldersState,
  folderFields,
  isFiling,
  LIVE_LIMIT,
  liveFolder,
  liveFolders,
} from './folders-state'

/** The oldest stamp that the file can hold. */
const NIL = '0000000000000-00000-00000000-0000-0000-0000-000000000000'

const { id, name, time, stamp } = folderFields
const storedStamp = stamp.nullable().transform((text) => text ?? NIL)

const remoteFolderSchema = z.discriminatedUnion('deleted', [
  z.object({ deleted: z.literal(true), id, deletedStamp: storedStamp }),
  z.object({
    deleted: z.literal(false),
    id,
    name,
    nameStamp: storedStamp,
    sortOrder: z.int(),
    sortOrderStamp: storedStamp,
    createdAtMs: time,
    deletedStamp: storedStamp,
  }),
])

type Tally = Record<Exclude<keyof FolderMergeCounts, 'changed'>, number>

/** Changes the state in place. Never throws for what the batch holds. */
export function mergeRemote(state: FoldersState, batch: FolderRemoteBatch): FolderMergeCounts {
  const tally: Tally = {
    inserted: 0,
    updated: 0,
    deleted: 0,
    filed: 0,
    released: 0,
    dangling: 0,
    invalid: 0,
    overLimit: 0,
  }
  // Folders first: a filing may name one that the same batch brings.
  mergeFolders(state, batch.folders, tally)
  for (const filing of batch.filings) {
    const outcome = mergeFiling(state, filing)
    if (outcome !== null) tally[outcome] += 1
  }

  const { maxStamp } = batch
  if (!stamp.nullable().safeParse(maxStamp).success) tally.invalid += 1
  else if (maxStamp !== null && maxStamp > (state.clockStamp ?? '')) state.clockStamp = maxStamp

  const { inserted, updated, deleted, filed, released } = tally
  return { changed: inserted + updated + deleted + filed + released > 0, ...tally }
}

/** A cloud folder as the file would hold it; null when it is malformed. */
export function fieldsOf(remote: RemoteFolder): FolderRecord | null {
  const fields = remoteFolderSchema.safeParse(remote).data
  if (fields === undefined) return null
  // In the key order of the file.
  const blank = {
    id: fields.id,
    name: '',
    nameStamp: NIL,
    sortOrder: 0,
    sortOrderStamp: NIL,
    summary: '',
    summaryStamp: NIL,
    createdAtMs: 0,
  }
  return { ...blank, ...fields }
}

function mergeFolders(state: FoldersState, remotes: readonly RemoteFolder[], tally: Tally): void {
  const placesBefore = LIVE_LIMIT - liveFolders(state).length
  for (const remote of remotes.map(fieldsOf)) {
    if (remote === null) {
      tally.invalid += 1
      continue
    }
    const local = state.folders.get(remote.id)
    if (local === undefined) {
      if (remote.deleted) continue
      const fits = tally.inserted < placesBefore + tally.deleted
      if (fits) state.folders.set(remote.id, remote)
      tally[fits ? 'inserted' : 'overLimit'] += 1
    } else if (!local.deleted) {
      mergeIntoLive(state, local, remote, tally)
    }
  }
}

function mergeIntoLive(state: FoldersState, local: FolderRecord, remote: FolderRecord, tally: Tally): void {
  if (remote.deleted) {
    tally.released += bury(state, local, remote.deletedStamp, (filing) => filing.folderIdStamp)
    tally.deleted += 1
    return
  }
  const { name, nameStamp, sortOrder, sortOrderStamp, createdAtMs } = remote
  const taken = {
    ...(nameStamp > local.nameStamp && { name, nameStamp }),
    ...(sortOrderStamp > local.sortOrderStamp && { sortOrder, sortOrderStamp }),
    ...(createdAtMs < local.createdAtMs && { createdAtMs }),
  }
  if (Object.keys(taken).length === 0) return
  state.folders.set(local.id, { ...local, ...taken })
  tally.updated += 1
}

/** Answers what the filing counts as, or null when it is no news. */
function mergeFiling(state: FoldersState, remote: RemoteFiling): keyof Tally | null {
  if (!isFiling(remote) || !FILED_QUESTION_ID.test(remote.questionId)) return 'invalid'
  const { folderId, folderIdStamp } = remote
  const local = state.assignments.get(remote.questionId)
  if (folderIdStamp <= (local?.folderIdStamp ?? NIL)) return null
  if (folderId === null && local === undefined) return null
  if (folderId !== null && liveFolder(state, folderId) === undefined) return 'dangling'
  state.assignments.set(remote.questionId, { folderId, folderIdStamp })
  return folderId === null ? 'released' : 'filed'
}
