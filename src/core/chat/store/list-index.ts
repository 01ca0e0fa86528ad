import type { ChatListCursor, ChatListItem, ChatListPage } from '../../../shared/library'
import type { QuestionFileStat } from './question-file'

/** `limit` is rounded down and counts as at least 1. */
export type ListPageRequest = { readonly limit: number; readonly before?: ChatListCursor | undefined }

export type ItemPage = Pick<ChatListPage, 'items' | 'next'>

/**
 * One row for each stored question: its list item, and the stat of the file that it was made from. Every list
 * is newest first, and by id within one time. Each call is synchronous and throws when the database fails.
 */
export interface ChatListIndex {
  /** Whether a sweep of this run has brought every row into line. Kept here, since several stores share an index. */
  complete: boolean
  upsert(item: ChatListItem, stat: QuestionFileStat): void
  /** A missing row is no error. */
  remove(questionId: string): void
  page(request: ListPageRequest): ItemPage
  all(): ChatListItem[]
  running(): ChatListItem[]
  count(): number
  itemOf(questionId: string): ChatListItem | null
  /** The stats come back bit for bit as they were stored. */
  stats(): Map<string, QuestionFileStat>
  statOf(questionId: string): QuestionFileStat | null
  /** The changes of `body` are committed together; a throw rolls them back and is passed on. */
  transaction<Result>(body: () => Result): Result
}
