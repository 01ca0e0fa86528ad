/** Stands where the folder service will: there are no folders, and none can be made. */
import type { FolderService } from '../services-types'

export function noFolderService(): FolderService {
  const refuse = (code: string) => (): never => {
    throw new Error(code)
  }
  return {
    list: () => ({ degraded: null, folders: [], assignments: {} }),
    create: refuse('folders_unavailable'),
    rename: refuse('folder_not_found'),
    remove: () => ({ deleted: true }),
    move: refuse('folders_unavailable'),
    setCollapsed: refuse('folder_not_found'),
    forget: () => false,
    onChanged: () => () => {},
  }
}
