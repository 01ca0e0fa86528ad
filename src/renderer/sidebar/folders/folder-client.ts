/**
 * Reads and changes the folders through the main process. Everything is a job in one queue, so no read lands
 * between an edit that is already shown and its reply. After a failure the truth is read, never sent again.
 */
import { TaskSlots } from '../../../shared/basics/task-slots'
import { ipcErrorCode } from '../../../shared/ipc/failure'
import { FOLDER_MOVE_MAX, FOLDERS_CHANGED_ID } from '../../../shared/library'
import { invoke, onPush } from '../../state/bridge'
import {
  adaptFolderList,
  type Folder,
  type FolderState,
  filingOf,
  INITIAL,
  moveSelection,
  withCollapsed,
  withName,
  withoutFolder,
  withoutQuestions,
} from './folder-state'

const FOLDERS_REREAD_MS = 250

export type FolderResult =
  { readonly ok: true; readonly folder?: Folder } | { readonly ok: false; readonly code?: string }

/** None of these rejects. */
export type FolderActions = {
  readonly create: (name: string) => Promise<FolderResult>
  readonly rename: (folderId: string, name: string) => Promise<FolderResult>
  readonly remove: (folderId: string) => Promise<FolderResult>
  readonly setCollapsed: (folderId: string, collapsed: boolean) => Promise<FolderResult>
  readonly move: (questionIds: readonly string[], folderId: string | null) => Promise<FolderResult>
  /** Drops a deleted question's filing at once and for good; whether it was in a folder. */
  readonly forget: (questionId: string) => boolean
}

/** A create, and what tells the folder it made from those that were there before. */
type CreateAttempt = { readonly name: string; readonly knownIds: ReadonlySet<string> }

export class FolderClient {
  #state = INITIAL
  #onChange: (() => void) | null = null
  readonly #queue = new TaskSlots(1)
  readonly #forgotten = new Set<string>()
  /** A create of which we could not find out whether it arrived. */
  #unresolved: CreateAttempt | null = null

  readonly actions: FolderActions = {
    create: (name) => this.#queue.run(() => this.#create(name.trim())),
    rename: (folderId, name) =>
      this.#showAndSend(
        (state) => withName(state, folderId, name.trim()),
        () => invoke('chat.folderRename', { folderId, name: name.trim() }),
      ),
    remove: (folderId) =>
      this.#showAndSend(
        (state) => withoutFolder(state, folderId),
        () => invoke('chat.folderDelete', { folderId }),
      ),
    setCollapsed: (folderId, collapsed) =>
      this.#showAndSend(
        (state) => withCollapsed(state, folderId, collapsed),
        () => invoke('chat.folderSetCollapsed', { folderId, collapsed }),
      ),
    move: (questionIds, folderId) => this.#queue.run(() => this.#move([...new Set(questionIds)], folderId)),
    forget: (questionId) => {
      const wasFiled = filingOf(this.#state.assignments, questionId) !== null
      this.#forgotten.add(questionId)
      this.#commit(this.#state)
      return wasFiled
    },
  }

  readonly current = (): FolderState => this.#state

  /** Reads now, whenever the window gets the focus, and after the cloud's changes, until the result is called. */
  readonly follow = (onChange: () => void): (() => void) => {
    const read = () => void this.#queue.run(() => this.#read())
    let timer: ReturnType<typeof setTimeout> | undefined
    const stopListening = onPush('chat.updated', ({ questionId, view }) => {
      if (questionId !== FOLDERS_CHANGED_ID || view !== null) return
      clearTimeout(timer)
      timer = setTimeout(read, FOLDERS_REREAD_MS)
    })
    window.addEventListener('focus', read)
    this.#onChange = onChange
    read()
    return () => {
      this.#onChange = null
      window.removeEventListener('focus', read)
      stopListening()
      clearTimeout(timer)
    }
  }

  #commit(state: FolderState): void {
    this.#state = withoutQuestions(state, this.#forgotten)
    this.#onChange?.()
  }

  /** Answers whether it succeeded; what is shown stays when it did not. */
  async #read(): Promise<boolean> {
    try {
      const listed = adaptFolderList(await invoke('chat.folderList', {}))
      this.#commit({ ...this.#state, ...listed, status: 'ready' })
      return true
    } catch {
      if (this.#state.status === 'loading') this.#commit({ ...this.#state, status: 'unavailable' })
      return false
    }
  }

  #showAndSend(
    edit: (state: FolderState) => FolderState,
    send: () => Promise<unknown>,
  ): Promise<FolderResult> {
    return this.#queue.run(async () => {
      const before = this.#state
      this.#commit(edit(before))
      try {
        await send()
        return this.#succeed()
      } catch (reason) {
        return await this.#fallBack(before, reason)
      }
    })
  }

  async #move(ids: readonly string[], folderId: string | null): Promise<FolderResult> {
    if (ids.length === 0) return { ok: true }
    const before = this.#state
    const withMoved = (count: number) => ({
      ...before,
      assignments: moveSelection(before.assignments, ids.slice(0, count), folderId),
    })
    this.#commit(withMoved(ids.length))
    for (let saved = 0; saved < ids.length; saved += FOLDER_MOVE_MAX) {
      try {
        await invoke('chat.folderMove', { questionIds: ids.slice(saved, saved + FOLDER_MOVE_MAX), folderId })
      } catch (reason) {
        return await this.#fallBack(withMoved(saved), reason)
      }
    }
    return this.#succeed()
  }

  /** A create whose reply was lost must not make a second folder when the user tries again. */
  async #create(name: string): Promise<FolderResult> {
    const earlier = this.#unresolved
    if (earlier !== null) {
      if (!(await this.#read())) return { ok: false }
      this.#unresolved = null
      const made = earlier.name === name ? this.#folderMadeBy(earlier) : undefined
      if (made !== undefined) return this.#succeed(made)
    }

    const attempt = { name, knownIds: new Set(this.#state.folders.map(({ id }) => id)) }
    try {
      const { collapsed, ...folder } = (await invoke('chat.folderCreate', { name })).folder
      const listed = { ...this.#state, folders: [...this.#state.folders, folder] }
      this.#commit(withCollapsed(listed, folder.id, collapsed))
      return this.#succeed(folder)
    } catch (reason) {
      if (!(await this.#read())) this.#unresolved = attempt
      const made = this.#folderMadeBy(attempt)
      return made === undefined ? failure(reason) : this.#succeed(made)
    }
  }

  #folderMadeBy({ name, knownIds }: CreateAttempt): Folder | undefined {
    return this.#state.folders.find((folder) => folder.name === name && !knownIds.has(folder.id))
  }

  #succeed(folder?: Folder): FolderResult {
    this.#commit({ ...this.#state, wrote: true })
    return folder === undefined ? { ok: true } : { ok: true, folder }
  }

  async #fallBack(confirmed: FolderState, reason: unknown): Promise<FolderResult> {
    this.#commit(confirmed)
    await this.#read()
    return failure(reason)
  }
}

function failure(reason: unknown): FolderResult {
  const code = ipcErrorCode(reason)
  return code === undefined ? { ok: false } : { ok: false, code }
}
