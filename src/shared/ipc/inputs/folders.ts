/** What the window may send on the folder channels of the sidebar. */
import { z } from 'zod'
import {
  FILED_QUESTION_ID,
  FOLDER_MOVE_MAX,
  FOLDER_NAME_MAX,
  isFolderName,
  LOWER_CASE_UUID,
} from '../../library'
import { emptyInput } from './fields'

const folderId = z.string().regex(LOWER_CASE_UUID)
/**
 * Looser than `folderId`: 36 lower-case hex digits or hyphens, wherever the hyphens stand.
 */
const filedQuestionId = z.string().regex(FILED_QUESTION_ID)
/**
 * Trimming must come first, since `isFolderName` refuses outer blanks: " Work " passes as "Work",
 * while blanks alone become empty and fail.
 */
const folderName = z.string().trim().refine(isFolderName, `folder name: 1..${FOLDER_NAME_MAX} characters`)

/**
 * In `chat.folderMove`, a `folderId` of null means no folder; it must be sent, as leaving it out
 * is refused.
 */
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
