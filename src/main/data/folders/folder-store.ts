/**
 * The owner of "folders.json": it reads the file once and answers from memory. A change is made on a copy, which
 * becomes the state only when it stands on disk. Refusals are thrown as a code word.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { type FileOperations, fileOperations, replaceFileSync } from '../../../core/files/atomic-write'
import { compareTexts } from '../../../shared/basics/compare-texts'
import type {
  FolderMergeCounts,
  FolderRecord,
  FolderRemoteBatch,
  FolderSyncSnapshot,
} from '../../../shared/folder-sync'
import {
  FILED_QUESTION_ID,
  FOLDER_MOVE_MAX,
  type FolderListView,
  isFolderName,
  LOWER_CASE_UUID,
} from '../../../shared/library'
import { FolderClock } from './folder-clock'
import { FOLDERS_FILE_NAME, loadFolders, MAX_FILE_BYTES } from './folders-file'
import {
  bury,
  copyOf,
  emptyState,
  type FoldersState,
  fileOf,
  LIVE_LIMIT,
  liveFolder,
  liveFolders,
  validFile,
} from './folders-state'
import { mergeRemote } from './merge-remote'

/**
 * Leave a key out to get its default: the constructor spreads these over the defaults, so a key
 * passed as undefined would replace one.
 */
export type FolderStoreOptions = {
  readonly now?: () => number
  readonly newId?: () => string
  readonly files?: FileOperations
}

export class FolderStore {
  /** What the load found; it stays so for the run, also after a damaged file was replaced. */
  readonly degraded: FolderListView['degraded']
  readonly #path: string
  readonly #edge: Required<FolderStoreOptions>
  #state: FoldersState

  constructor(root: string, options: FolderStoreOptions = {}) {
    this.#path = join(root, FOLDERS_FILE_NAME)
    this.#edge = { now: Date.now, newId: randomUUID, files: fileOperations, ...options }
    const loaded = loadFolders(this.#path, this.#edge.now)
    // A missing file is no damage, so it gives null here. In all three string cases the state
    // starts empty with a new device id, which reaches the disk only with the first write.
    this.degraded = loaded === 'corrupt' || loaded === 'newer' ? loaded : null
    this.#state = typeof loaded === 'string' ? emptyState(this.#newId()) : loaded
  }

  /** The live folders in display order. */
  listFolders(): FolderRecord[] {
    // The clone keeps callers from altering records that the state still holds. Name and then id
    // break ties, so equal sort orders still give a fixed order.
    return structuredClone(liveFolders(this.#state)).sort(
      (a, b) => a.sortOrder - b.sortOrder || compareTexts(a.name, b.name) || compareTexts(a.id, b.id),
    )
  }

  isCollapsed(folderId: string): boolean {
    return this.#state.collapsed.get(folderId) === true
  }

  /** Question id to folder id, for the questions that are in a folder. */
  assignmentsSnapshot(): Record<string, string> {
    const snapshot: Record<string, string> = {}
    for (const [questionId, { folderId }] of this.#state.assignments) {
      // A filing with a null folder stays in the map for its stamp, which the merge compares, but
      // it is no assignment to show.
      if (folderId !== null) snapshot[questionId] = folderId
    }
    return snapshot
  }

  folderOf(questionId: string): string | null {
    assertQuestionId(questionId)
    return this.#state.assignments.get(questionId)?.folderId ?? null
  }

  exportForSync(): FolderSyncSnapshot | null {
    // After damage this answers null for the whole run, even once a new file has been written,
    // because degraded does not change.
    if (this.degraded !== null) return null
    const { deviceId, folders, assignments } = fileOf(this.#state)
    return structuredClone({ deviceId, folders, assignments })
  }

  createFolder(wantedName: string): FolderRecord {
    return this.#update((state, clock) => {
      const name = folderName(wantedName)
      if (liveFolders(state).length >= LIVE_LIMIT) throw new Error('folder_limit')
      const id = this.#newId()
      // Setting an id that is already there, tombstone or not, would replace that record.
      if (state.folders.has(id)) throw new Error('folder_id_collision')
      const folder: FolderRecord = {
        id,
        name,
        nameStamp: clock.stamp(),
        sortOrder: nextSortOrder(state),
        sortOrderStamp: clock.stamp(),
        summary: '',
        summaryStamp: clock.stamp(),
        createdAtMs: clock.time(),
        deleted: false,
        deletedStamp: clock.stamp(),
      }
      state.folders.set(id, folder)
      return { ...folder }
    })
  }

  renameFolder(id: string, wantedName: string): void {
    this.#update((state, clock) => {
      const folder = requireLive(state, id)
      const name = folderName(wantedName)
      // The same name keeps its old stamp; a new one could beat a rename from another device in
      // the merge though nothing changed here.
      if (name !== folder.name) state.folders.set(id, { ...folder, name, nameStamp: clock.stamp() })
    })
  }

  reorderFolder(id: string, sortOrder: number): void {
    this.#update((state, clock) => {
      assertSortOrder(sortOrder)
      const folder = requireLive(state, id)
      if (sortOrder === folder.sortOrder) return
      state.folders.set(id, { ...folder, sortOrder, sortOrderStamp: clock.stamp() })
    })
  }

  /** Its questions stay, unfiled. A folder that is not there is no error. */
  deleteFolder(id: string): void {
    // Checked before the early return, or a missing folder would report success on a file that
    // must not be written.
    this.#assertWritable()
    const folder = liveFolder(this.#state, id)
    if (folder === undefined) return
    // Each released question gets a stamp of its own here, whereas a deletion taken from the cloud
    // leaves the filings their old stamps.
    this.#update((state, clock) => bury(state, folder, clock.stamp(), () => clock.stamp()))
  }

  moveQuestions(questionIds: readonly string[], folderId: string | null): void {
    this.#assertWritable()
    if (questionIds.length > FOLDER_MOVE_MAX) throw new Error('question_batch_limit')
    // All ids and the target are checked before the copy is made, so one bad id refuses the whole
    // batch. The limit above counts duplicates too.
    for (const questionId of questionIds) assertQuestionId(questionId)
    if (folderId !== null) requireLive(this.#state, folderId)
    if (questionIds.length === 0) return
    this.#update(({ assignments }, clock) => {
      for (const questionId of questionIds) {
        // A duplicate finds its question already moved and takes no second stamp. A question
        // without a filing gives undefined, which is not null, so moving it to null still stores a
        // stamped, unfiled entry.
        if (assignments.get(questionId)?.folderId === folderId) continue
        assignments.set(questionId, { folderId, folderIdStamp: clock.stamp() })
      }
    })
  }

  setCollapsed(folderId: string, collapsed: boolean): void {
    this.#update((state) => {
      requireLive(state, folderId)
      // Anything else would make the whole file invalid at the next start.
      if (typeof collapsed !== 'boolean') throw new Error('folder_collapsed_invalid')
      state.collapsed.set(folderId, collapsed)
    })
  }

  /** Removes a filing without leaving a tombstone; whether there was one. */
  dropAssignment(questionId: string): boolean {
    this.#assertWritable()
    assertQuestionId(questionId)
    if (!this.#state.assignments.has(questionId)) return false
    return this.#update(({ assignments }) => assignments.delete(questionId))
  }

  /** Removes the filings of all other questions; answers how many. */
  pruneAssignments(existing: ReadonlySet<string>): number {
    this.#assertWritable()
    // Unfiled entries count as well, so the answer can be higher than the number of questions that
    // were in a folder.
    const lost = [...this.#state.assignments.keys()].filter((questionId) => !existing.has(questionId))
    if (lost.length === 0) return 0
    this.#update(({ assignments }) => {
      for (const questionId of lost) assignments.delete(questionId)
    })
    return lost.length
  }

  applyRemote(batch: FolderRemoteBatch): FolderMergeCounts {
    this.#assertWritable()
    if (this.degraded !== null) throw new Error('folders_degraded')
    const merged = copyOf(this.#state)
    const counts = mergeRemote(merged, batch)
    if (!counts.changed) {
      // Only the clock has moved; the next write stores it.
      this.#state = merged
      return counts
    }
    // The merge checks single records; this checks the whole as the next start will, where an
    // invalid file would be set aside as corrupt.
    if (validFile(fileOf(merged)) === null) throw new Error('folders_file_invalid')
    // The clock is built after the merge, which may have raised clockStamp, because the write
    // stores the clock's position over that field.
    this.#write(merged, new FolderClock(merged, this.#edge.now))
    return counts
  }

  /** Writes the file even when the edit changes nothing. */
  #update<Result>(edit: (state: FoldersState, clock: FolderClock) => Result): Result {
    this.#assertWritable()
    // If the edit or the write throws before the file is replaced, the copy is dropped and the
    // state in memory stays as it was.
    const state = copyOf(this.#state)
    const clock = new FolderClock(state, this.#edge.now)
    const result = edit(state, clock)
    this.#write(state, clock)
    return result
  }

  #write(edited: FoldersState, clock: FolderClock): void {
    const state = { ...edited, clockStamp: clock.position }
    const text = JSON.stringify(fileOf(state))
    // Measured in bytes, not characters: "é" counts as two. Exactly 8388608 bytes still pass here
    // and at loading, while one more would be read as damage at the next start.
    if (Buffer.byteLength(text) > MAX_FILE_BYTES) throw new Error('folders_file_limit')

    const { files } = this.#edge
    const root = dirname(this.#path)
    mkdirSync(root, { recursive: true, mode: 0o700 })
    replaceFileSync(this.#path, text, 0o600, files)
    // The new file stands, so memory follows it even when a flush below fails.
    this.#state = state
    files.flushFolder(root)
    // The parent is flushed too, since mkdirSync may just have made the root in it. A failure here
    // reaches the caller although the change stands.
    files.flushFolder(dirname(root))
  }

  #assertWritable(): void {
    // A corrupt file does not block writing, because loading has already renamed it out of the
    // way.
    if (this.degraded === 'newer') throw new Error('folders_format_newer')
  }

  #newId(): string {
    const id = this.#edge.newId().toLowerCase()
    // Device and folder ids both come from here, and the file's schema tests them with this same
    // pattern.
    if (!LOWER_CASE_UUID.test(id)) throw new Error('folder_id_invalid')
    return id
  }
}

function folderName(text: string): string {
  // Trimmed before the check and the comparison, so renaming "Work" to " Work " changes nothing.
  const name = text.trim()
  if (!isFolderName(name)) throw new Error('folder_name_invalid')
  return name
}

function requireLive(state: FoldersState, id: string): FolderRecord {
  const folder = liveFolder(state, id)
  // A tombstone counts as not found, so a deleted folder cannot be renamed, reordered, collapsed
  // or filed into.
  if (folder === undefined) throw new Error('folder_not_found')
  return folder
}

/** After every folder there ever was, tombstones included. */
function nextSortOrder({ folders }: FoldersState): number {
  // Without this, an empty map would give -Infinity, which the check below refuses.
  if (folders.size === 0) return 0
  const highest = [...folders.values()].reduce((most, { sortOrder }) => Math.max(most, sortOrder), -Infinity)
  // Orders 0 and 4 give 5, even if the folder at 4 is deleted. After the highest safe integer
  // there is no next place, and creating fails.
  assertSortOrder(highest + 1)
  return highest + 1
}

function assertSortOrder(sortOrder: number): void {
  if (!Number.isSafeInteger(sortOrder)) throw new Error('folder_sort_invalid')
}

function assertQuestionId(questionId: string): void {
  // One malformed key makes filingsIn reject all the filings, and with them the whole file.
  if (!FILED_QUESTION_ID.test(questionId)) throw new Error('question_id_invalid')
}
