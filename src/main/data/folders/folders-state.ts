/** What "folders.json" holds, the rules of a valid one, and the steps that the store and the merge share. */
import { z } from 'zod'
import { isRecord } from '../../../shared/basics/is-record'
import type { FolderFiling, FolderRecord } from '../../../shared/folder-sync'
import { FILED_QUESTION_ID, isFolderName, LOWER_CASE_UUID } from '../../../shared/library'
import { MAX_MS } from '../../../shared/stamps'

/** The most folders that are not deleted. */
export const LIVE_LIMIT = 500

/** A change edits the maps of a copy in place; the records in them are replaced, never changed. */
export type FoldersState = {
  readonly deviceId: string
  clockStamp: string | undefined
  /** By id, tombstones included, in the order in which they were added. */
  readonly folders: Map<string, FolderRecord>
  /** By question id. */
  readonly assignments: Map<string, FolderFiling>
  /** By folder id. Belongs to this computer: neither stamped nor synced. */
  readonly collapsed: Map<string, boolean>
}

/** The file has no place for the stamp without a device. */
const STAMP = /^\d{13}-\d{5}-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

export const folderFields = Object.freeze({
  id: z.string().regex(LOWER_CASE_UUID),
  name: z.string().refine(isFolderName),
  time: z.int().min(0).max(MAX_MS),
  stamp: z.string().regex(STAMP),
})
const { id, name, time, stamp } = folderFields

// Unlike a record schema, this leaves the key "__proto__" to be judged like any other.
const anyRecord = z.custom<Readonly<Record<string, unknown>>>(isRecord)

const folderSchema = z.object({
  id,
  name,
  nameStamp: stamp,
  sortOrder: z.int(),
  sortOrderStamp: stamp,
  summary: z.string(),
  summaryStamp: stamp,
  createdAtMs: time,
  deleted: z.boolean(),
  deletedStamp: stamp,
})

const fileSchema = z.object({
  version: z.literal(1),
  deviceId: id,
  clockStamp: stamp.optional(),
  folders: z.array(folderSchema),
  assignments: anyRecord,
  ui: z.object({ collapsed: anyRecord.transform(Object.entries).pipe(z.array(z.tuple([id, z.boolean()]))) }),
})

/** Checked by hand: a library has tens of thousands of these, and a schema for each would hold up the start. */
export function isFiling(value: unknown): value is FolderFiling {
  if (!isRecord(value)) return false
  const { folderId, folderIdStamp } = value
  const inFolder = typeof folderId === 'string' && LOWER_CASE_UUID.test(folderId)
  return (inFolder || folderId === null) && typeof folderIdStamp === 'string' && STAMP.test(folderIdStamp)
}

function filingsIn(record: Readonly<Record<string, unknown>>): Map<string, FolderFiling> | null {
  const filings = new Map<string, FolderFiling>()
  for (const questionId of Object.keys(record)) {
    const filing = record[questionId]
    if (!FILED_QUESTION_ID.test(questionId) || !isFiling(filing)) return null
    filings.set(questionId, { folderId: filing.folderId, folderIdStamp: filing.folderIdStamp })
  }
  return filings
}

/** The state that a parsed file holds, without unknown keys; null when the file breaks a rule. */
export function validFile(parsed: unknown): FoldersState | null {
  const file = fileSchema.safeParse(parsed).data
  const assignments = file && filingsIn(file.assignments)
  if (!file || !assignments) return null
  const state: FoldersState = {
    deviceId: file.deviceId,
    clockStamp: file.clockStamp,
    folders: new Map(file.folders.map((folder) => [folder.id, folder])),
    assignments,
    collapsed: new Map(file.ui.collapsed),
  }
  const idsDiffer = state.folders.size === file.folders.length
  return idsDiffer && liveFolders(state).length <= LIVE_LIMIT ? state : null
}

/** The stored form. */
export function fileOf({ deviceId, clockStamp, folders, assignments, collapsed }: FoldersState) {
  return {
    version: 1,
    deviceId,
    clockStamp,
    folders: [...folders.values()],
    assignments: Object.fromEntries(assignments),
    ui: { collapsed: Object.fromEntries(collapsed) },
  }
}

export function emptyState(deviceId: string): FoldersState {
  return { deviceId, clockStamp: undefined, folders: new Map(), assignments: new Map(), collapsed: new Map() }
}

export function copyOf(state: FoldersState): FoldersState {
  return {
    ...state,
    folders: new Map(state.folders),
    assignments: new Map(state.assignments),
    collapsed: new Map(state.collapsed),
  }
}

export function liveFolders(state: FoldersState): FolderRecord[] {
  return [...state.folders.values()].filter((folder) => !folder.deleted)
}

export function liveFolder(state: FoldersState, folderId: string): FolderRecord | undefined {
  const folder = state.folders.get(folderId)
  return folder?.deleted === false ? folder : undefined
}

/** Makes a tombstone of the folder and unfiles its questions; answers how many those were. */
export function bury(
  state: FoldersState,
  folder: FolderRecord,
  deletedStamp: string,
  stampOfRelease: (filing: FolderFiling) => string,
): number {
  state.folders.set(folder.id, { ...folder, deleted: true, deletedStamp })
  state.collapsed.delete(folder.id)
  let released = 0
  for (const [question, filing] of state.assignments) {
    if (filing.folderId !== folder.id) continue
    state.assignments.set(question, { folderId: null, folderIdStamp: stampOfRelease(filing) })
    released += 1
  }
  return released
}
