/** The cloud's folders and filings in the form that the folder file merges. */
import { compareTexts } from '../../../shared/basics/compare-texts'
import type { FolderRemoteBatch, RemoteFolder } from '../../../shared/folder-sync'
import { LOWER_CASE_UUID } from '../../../shared/library'
import { MAX_MS, Stamp } from '../../../shared/stamps'
import { type Conversation, clampSortOrder, type Folder, isQuestionId } from '../../records/state'
import { isUnwritten, normalizeFolderName } from './folder-fields'

/** `isStored` tells whether a question is here; the filing of one that is not would be counted by the sidebar. */
export function planFolders(
  folders: readonly Folder[],
  conversations: readonly Conversation[],
  isStored: (questionId: string) => boolean,
): FolderRemoteBatch {
  const rows = folders.flatMap((folder) => remoteFolder(folder) ?? []).sort(inBatchOrder)
  const filings = conversations
    .filter(({ id, deleted, folderIdStamp }) => !deleted && !isUnwritten(folderIdStamp) && isQuestionId(id))
    .filter(({ id }) => isStored(id))
    .map(({ id, folderId, folderIdStamp }) => ({
      questionId: id,
      folderId,
      folderIdStamp: folderIdStamp.encode(),
    }))
  // Also of what is left out: the folder file's next stamp must be later than all that sync has seen.
  const latest = [
    ...folders.flatMap((folder) => [folder.nameStamp, folder.sortOrderStamp, folder.deletedStamp]),
    ...conversations.map((conversation) => conversation.folderIdStamp),
  ].reduce((later, stamp) => (stamp.isAfter(later) ? stamp : later), Stamp.zero)
  return { folders: rows, filings, maxStamp: textOf(latest) }
}

function remoteFolder(folder: Folder): RemoteFolder | null {
  const name = folder.deleted ? '' : normalizeFolderName(folder.name)
  if (name === null || !LOWER_CASE_UUID.test(folder.id)) return null
  return {
    id: folder.id,
    name,
    nameStamp: textOf(folder.nameStamp),
    sortOrder: clampSortOrder(folder.sortOrder),
    sortOrderStamp: textOf(folder.sortOrderStamp),
    createdAtMs: Math.min(folder.createdAtMs, MAX_MS),
    deleted: folder.deleted,
    deletedStamp: textOf(folder.deletedStamp),
  }
}

function inBatchOrder(a: RemoteFolder, b: RemoteFolder): number {
  if (a.deleted !== b.deleted) return a.deleted ? -1 : 1
  const byPlace = a.deleted ? 0 : a.sortOrder - b.sortOrder || compareTexts(a.name, b.name)
  return byPlace || compareTexts(a.id, b.id)
}

function textOf(stamp: Stamp): string | null {
  return isUnwritten(stamp) ? null : stamp.encode()
}
