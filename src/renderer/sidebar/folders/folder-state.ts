/** The window's copy of the folders, and the edits that are shown before the main process confirms them. */
import { isRecord } from '../../../shared/basics/is-record'
import { ownValue } from '../../../shared/basics/own-value'
import type { ChatFolder, FolderListView } from '../../../shared/library'

export type Folder = Omit<ChatFolder, 'collapsed'> & { readonly deleted?: boolean }

/** By question id. A question that was taken out of its folder keeps an entry with null. */
export type Assignments = Readonly<Record<string, { readonly folderId: string | null }>>

export type FolderState = {
  /** Unavailable when the first read failed and none has succeeded since. */
  readonly status: 'loading' | 'ready' | 'unavailable'
  readonly folders: readonly Folder[]
  readonly assignments: Assignments
  readonly collapsed: Readonly<Record<string, boolean>>
  readonly degraded: FolderListView['degraded']
  /** Whether an operation has succeeded, and so replaced a damaged file. */
  readonly wrote: boolean
}

export const INITIAL: FolderState = Object.freeze({
  status: 'loading',
  folders: [],
  assignments: {},
  collapsed: {},
  degraded: null,
  wrote: false,
})

/** Takes from an answer of "chat.folderList" what is sound, whatever it holds. */
export function adaptFolderList(answer: unknown): Omit<FolderState, 'status' | 'wrote'> {
  const view = isRecord(answer) ? answer : {}
  if (view.degraded === 'newer') return { folders: [], assignments: {}, collapsed: {}, degraded: 'newer' }

  const listed = Array.isArray(view.folders) ? view.folders.flatMap(listedFolder) : []
  const ids = new Set(listed.map(({ id }) => id))
  const filings = Object.entries(isRecord(view.assignments) ? view.assignments : {}).flatMap(
    ([questionId, folderId]) =>
      typeof folderId === 'string' && ids.has(folderId) ? [[questionId, { folderId }] as const] : [],
  )
  return {
    folders: listed.map(({ id, name, sortOrder }) => ({ id, name, sortOrder })),
    assignments: Object.fromEntries(filings),
    collapsed: Object.fromEntries(listed.map(({ id, collapsed }) => [id, collapsed])),
    degraded: view.degraded === 'corrupt' ? 'corrupt' : null,
  }
}

function listedFolder(entry: unknown): ChatFolder[] {
  if (!isRecord(entry)) return []
  const { id, name, sortOrder, collapsed } = entry
  if (typeof id !== 'string' || typeof name !== 'string') return []
  return [
    { id, name, sortOrder: typeof sortOrder === 'number' ? sortOrder : 0, collapsed: collapsed === true },
  ]
}

/** The id of the folder that the question's entry names, live or not. */
export function filingOf(assignments: Assignments, questionId: string): string | null {
  return ownValue(assignments, questionId)?.folderId ?? null
}

/** Answers the very same map when every question is in the target already. */
export function moveSelection(
  assignments: Assignments,
  questionIds: readonly string[],
  folderId: string | null,
): Assignments {
  const moving = questionIds.filter((id) => filingOf(assignments, id) !== folderId)
  if (moving.length === 0) return assignments
  return { ...assignments, ...Object.fromEntries(moving.map((id) => [id, { folderId }])) }
}

export function withName(state: FolderState, folderId: string, name: string): FolderState {
  return { ...state, folders: state.folders.map((each) => (each.id === folderId ? { ...each, name } : each)) }
}

export function withCollapsed(state: FolderState, folderId: string, collapsed: boolean): FolderState {
  return { ...state, collapsed: { ...state.collapsed, [folderId]: collapsed } }
}

export function withoutFolder(state: FolderState, folderId: string): FolderState {
  return {
    ...state,
    folders: state.folders.filter(({ id }) => id !== folderId),
    assignments: without(state.assignments, (_, filing) => filing.folderId === folderId),
    collapsed: without(state.collapsed, (id) => id === folderId),
  }
}

export function withoutQuestions(state: FolderState, questionIds: ReadonlySet<string>): FolderState {
  if (![...questionIds].some((id) => Object.hasOwn(state.assignments, id))) return state
  return { ...state, assignments: without(state.assignments, (id) => questionIds.has(id)) }
}

function without<Value>(
  record: Readonly<Record<string, Value>>,
  goes: (key: string, value: Value) => boolean,
): Record<string, Value> {
  return Object.fromEntries(Object.entries(record).filter(([key, value]) => !goes(key, value)))
}

/** How many questions each folder holds, loaded into the window or not. */
export function countByFolder(
  state: Pick<FolderState, 'folders' | 'assignments'>,
): ReadonlyMap<string, number> {
  const live = new Set(state.folders.map(({ id }) => id))
  const counts = new Map<string, number>()
  for (const { folderId } of Object.values(state.assignments)) {
    if (folderId !== null && live.has(folderId)) counts.set(folderId, (counts.get(folderId) ?? 0) + 1)
  }
  return counts
}
