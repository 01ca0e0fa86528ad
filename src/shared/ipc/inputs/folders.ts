/** What the window may send on the folder channels of the sidebar. */
import { z } from 'zod'
import { emptyInput } from './fields'

/** The longest folder name, in code points. */
export const FOLDER_NAME_MAX = 80
/** The most questions that one request can file. */
export const FOLDER_MOVE_MAX = 1_000

const folderId = z.string().regex(/^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/)

/** Stricter than the question id of the chat channels: a filing is stored under it. */
const filedQuestionId = z.string().regex(/^[0-9a-f-]{36}$/)

const folderName = z.string().trim().refine(isFolderName, `folder name: 1..${FOLDER_NAME_MAX} characters`)

export const chatFolderIpcSchemas = {
  'chat.folderList': emptyInput,
  'chat.folderCreate': z.strictObject({ name: folderName }),
  'chat.folderRename': z.strictObject({ folderId, name: folderName }),
  'chat.folderDelete': z.strictObject({ folderId }),
  'chat.folderMove': z.strictObject({
    questionIds: z.array(filedQuestionId).min(1).max(FOLDER_MOVE_MAX),
    folderId: folderId.nullable(),
  }),
  'chat.folderSetCollapsed': z.strictObject({ folderId, collapsed: z.boolean() }),
} as const

function isFolderName(name: string): boolean {
  // A code point is one or two code units, so a longer text need not be taken apart.
  if (name.length === 0 || name.length > 2 * FOLDER_NAME_MAX) return false
  return [...name].length <= FOLDER_NAME_MAX
}
