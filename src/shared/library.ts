/** The list of questions and the folders that they are filed in, as the window is shown them. */
import type { QuestionTier, RunStatus, WebAccess } from './question/vocabulary'

/** A question's row in the list. */
export type ChatListItem = {
  readonly questionId: string
  readonly title: string
  readonly tier: QuestionTier
  readonly web: WebAccess
  readonly status: RunStatus
  readonly createdAt: number
  readonly updatedAt: number
  readonly versionCount: number
}

/** The largest page of the question list. */
export const PAGE_MAX_ITEMS = 500

export type ChatListCursor = { readonly updatedAt: number; readonly id: string }

export type ChatListPage = {
  /** Newest first. */
  readonly items: readonly ChatListItem[]
  /** Where the next page begins; absent on the last one. */
  readonly next?: ChatListCursor
  readonly total: number
  readonly indexing: boolean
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
