/** The folders that are named after a question. A link that leads elsewhere is never taken for one of them. */
import { chmodSync, realpathSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { isChatQuestionId } from './question-id'

/** In the user-data folder; holds a folder for each question, and in that one for each seat. */
export const SEATS_DIRECTORY = 'chat-seats'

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

function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true })
}
