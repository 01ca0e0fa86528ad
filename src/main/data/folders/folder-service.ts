/**
 * The one way to the sidebar's folders for the rest of the main process. It opens the store at the first use, and
 * tells its listeners of the changes that sync has to carry.
 */
import type { ChatFolder, FolderListView } from '../../../shared/library'
import type { SyncFolders } from '../../../sync/host/host-types'
import { attempt } from '../../observe/attempt'
import { FolderStore, type FolderStoreOptions } from './folder-store'

export interface FolderService extends SyncFolders {
  list(): FolderListView
  create(name: string): { readonly folder: ChatFolder }
  rename(folderId: string, name: string): { readonly saved: true }
  remove(folderId: string): { readonly deleted: true }
  /** Files questions in one folder, or with null in none. */
  move(questionIds: readonly string[], folderId: string | null): { readonly moved: number }
  setCollapsed(folderId: string, collapsed: boolean): { readonly saved: true }
  /** Tells the listener after every create, rename, remove and move, failed ones too; answers its own end. */
  onChanged(listener: () => void): () => void
}

export function createFolderService(root: string, options?: FolderStoreOptions): FolderService {
  const listeners = new Set<() => void>()
  let opened: FolderStore | undefined

  /** A store that cannot be built is tried again at the next call. */
  function open(): FolderStore {
    opened ??= new FolderStore(root, options)
    return opened
  }

  /** The listeners hear of a failed change too: it may have failed after the new file was in place. */
  function written<Result>(change: (store: FolderStore) => Result): Result {
    try {
      return change(open())
    } finally {
      for (const listener of [...listeners]) attempt(listener)
    }
  }

  return {
    list() {
      const store = open()
      const folders = store
        .listFolders()
        .map(({ id, name, sortOrder }) => ({ id, name, sortOrder, collapsed: store.isCollapsed(id) }))
      return { degraded: store.degraded, folders, assignments: store.assignmentsSnapshot() }
    },
    create(wantedName) {
      const { id, name, sortOrder } = written((store) => store.createFolder(wantedName))
      return { folder: { id, name, sortOrder, collapsed: false } }
    },
    rename(folderId, name) {
      written((store) => store.renameFolder(folderId, name))
      return { saved: true }
    },
    remove(folderId) {
      written((store) => store.deleteFolder(folderId))
      return { deleted: true }
    },
    move(questionIds, folderId) {
      written((store) => store.moveQuestions(questionIds, folderId))
      return { moved: new Set(questionIds).size }
    },
    setCollapsed(folderId, collapsed) {
      open().setCollapsed(folderId, collapsed)
      return { saved: true }
    },
    forget: (questionId) => open().dropAssignment(questionId),
    degraded: () => open().degraded,
    applyRemote: (batch) => open().applyRemote(batch),
    exportForSync: () => open().exportForSync(),
    onChanged(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
