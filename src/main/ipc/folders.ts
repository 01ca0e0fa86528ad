/** The requests about the folders of the sidebar. */
import type { FolderService } from '../data/folders/folder-service'
import type { HandleRequest } from './answer-channel'

/**
 * Passes the fields on as they are. The rules about names, limits and unknown folders are not
 * checked here, and an error from the service goes on to the frame, which logs words such as
 * `folder_limit`.
 */
export function registerChatFolderLiveIpc(handle: HandleRequest, folders: FolderService): void {
  handle('chat.folderList', () => folders.list())
  handle('chat.folderCreate', ({ name }) => folders.create(name))
  handle('chat.folderRename', ({ folderId, name }) => folders.rename(folderId, name))
  handle('chat.folderDelete', ({ folderId }) => folders.remove(folderId))
  handle('chat.folderMove', ({ questionIds, folderId }) => folders.move(questionIds, folderId))
  handle('chat.folderSetCollapsed', ({ folderId, collapsed }) => folders.setCollapsed(folderId, collapsed))
}
