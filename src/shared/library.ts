/** The list of questions and the folders that they are filed in, as the window is shown them. */
import type { QuestionTier, RunStatus, WebAccess } from './question/vocabulary'

/** A question's row in the list. */
export type ChatListItem = {
  readonly questionId: string
  readonly title: string
  /** The question's first 200 characters, on one line: the title is too short to search. */
  readonly excerpt: string
  readonly tier: QuestionTier
  readonly web: WebAccess
  readonly status: RunStatus
  readonly createdAt: number
  readonly updatedAt: number
  readonly versionCount: number
}

/** How many questions the window asks for at a time. */
export const CHAT_PAGE_SIZE = 100

/** The largest page of the question list. */
export const PAGE_MAX_ITEMS = 500

export type ChatListCursor = { readonly updatedAt: number; readonly id: string }

export type ChatListPage = {
  /** Newest first. */
  readonly items: readonly ChatListItem[]
  /** Where the next page begins; absent on the last one. */
  readonly next?: ChatListCursor
  readonly total: number
  /** The list is being checked against the questions' files. */
  readonly indexing: boolean
  /** Questions are still missing from the list, perhaps the newest. */
  readonly incomplete?: true
}

export type ChatFolder = {
  readonly id: string
  readonly name: string
  readonly sortOrder: number
  readonly collapsed: boolean
}

export type FolderListView = {
  readonly degraded: 'corrupt' | 'newer' | null
  /** In display order. */
  readonly folders: readonly ChatFolder[]
  /** Question id to folder id; a question that is not here is in no folder. */
  readonly assignments: Readonly<Record<string, string>>
}

/** The question id of the "chat.updated" push, without a view, which says that the cloud changed the folders. */
export const FOLDERS_CHANGED_ID = '00000000-0000-0000-0000-000000000000'

/** The longest folder name, in code points. */
export const FOLDER_NAME_MAX = 80
/** The most questions that one request can file. */
export const FOLDER_MOVE_MAX = 1_000

/** The id of a folder or of a device. */
export const LOWER_CASE_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/
/** Stricter than the question id of the chat channels: a filing is stored under it. */
export const FILED_QUESTION_ID = /^[0-9a-f-]{36}$/

/** Whether the text is trimmed and of a length that a folder's name may have. */
export function isFolderName(name: string): boolean {
  // A code point is one or two code units, so a longer text need not be taken apart.
  if (name.length === 0 || name.length > 2 * FOLDER_NAME_MAX) return false
  return name === name.trim() && [...name].length <= FOLDER_NAME_MAX
}
