/** The folders that are named after a question. A link that leads elsewhere is never taken for one of them. */
import { chmodSync, lstatSync, readdirSync, realpathSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { isChatQuestionId } from './question-id'

/** In the user-data folder; holds a folder for each question, and in that one for each seat. */
export const SEATS_DIRECTORY = 'chat-seats'

/**
 * An empty file in a new folder, until its question is written. Only a folder that holds it may be removed for want of
 * a question: in a profile that is still being copied, the question's file may yet arrive.
 */
export const UNSAVED_FILE = 'unsaved'

/**
 * The real path of `folder` when that is the question's own place in `parent`, else null. Throws when either
 * cannot be resolved.
 */
export function ownFolder(
  parent: string,
  questionId: string,
  folder = join(parent, questionId),
): string | null {
  const real = realpathSync(folder)
  return isChatQuestionId(questionId) && real === join(realpathSync(parent), questionId) ? real : null
}

export function removeSeatWorkspaces(userData: string, questionId: string): void {
  const folder = removableFolder(resolve(userData, SEATS_DIRECTORY), questionId)
  if (folder !== null) removeFolder(folder)
}

/** After a failed first write, which a read-only folder may have been the reason for. */
export function removeUnsavedQuestionDirectory(root: string, questionId: string, directory: string): void {
  const folder = removableFolder(root, questionId, directory)
  if (folder === null) return
  try {
    removeFolder(folder)
  } catch {
    chmodSync(folder, 0o700)
    removeFolder(folder)
  }
}

function removableFolder(parent: string, questionId: string, folder?: string): string | null {
  try {
    return ownFolder(parent, questionId, folder)
  } catch {
    // It is not there, so there is nothing to remove.
    return null
  }
}

/**
 * A link is removed, and not what it leads to. The folder's own files go last: a removal that was cut can be made again
 * for as long as they tell what the folder is.
 */
export function removeFolder(folder: string): void {
  const isFolder = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  for (const entry of isFolder ? readdirSync(folder, { withFileTypes: true }) : []) {
    if (entry.isDirectory()) rmSync(join(folder, entry.name), { recursive: true, force: true })
  }
  rmSync(folder, { recursive: true, force: true })
}
