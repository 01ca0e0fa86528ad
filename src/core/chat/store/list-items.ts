/** The rows of the question list, their order and their pages. */
import type { ChatListCursor, ChatListItem } from '../../../shared/library'
import type { QuestionView } from '../../../shared/question/view'
import type { ItemPage, ListPageRequest } from './list-index'
import { oneLine } from './view/titles'

const EXCERPT_MAX_CHARS = 200

export function listItem(view: QuestionView): ChatListItem {
  return {
    questionId: view.questionId,
    title: view.title,
    excerpt: excerptOf(view.snapshot.question),
    tier: view.tier,
    web: view.web,
    status: view.run.status,
    createdAt: view.createdAt,
    updatedAt: view.updatedAt,
    versionCount: view.versions.length,
  }
}

/** A file counts as a question without the text of one. */
function excerptOf(question: unknown): string {
  return typeof question === 'string' ? oneLine(question, EXCERPT_MAX_CHARS) : ''
}

/** A file counts as a question with less than a row needs. Such a one can be neither sorted nor indexed. */
export function isComplete(item: ChatListItem): boolean {
  return (
    [item.title, item.tier, item.web, item.status].every((field) => typeof field === 'string') &&
    [item.createdAt, item.updatedAt].every(Number.isFinite)
  )
}

export function newestFirst(one: ChatListItem, other: ChatListItem): number {
  return other.updatedAt - one.updatedAt || (one.questionId < other.questionId ? -1 : 1)
}

/** `rowsAfter` gives the first `count` rows behind a cursor; it is asked for one more than a page holds. */
export function pageOf(
  { limit, before }: ListPageRequest,
  rowsAfter: (cursor: ChatListCursor | undefined, count: number) => readonly ChatListItem[],
): ItemPage {
  const size = Math.max(1, Math.floor(limit))
  const rows = rowsAfter(before, size + 1)
  const items = rows.slice(0, size)
  const last = items.at(-1)
  if (rows.length <= size || last === undefined) return { items }
  return { items, next: { updatedAt: last.updatedAt, id: last.questionId } }
}

export function pageOfList(sorted: readonly ChatListItem[], request: ListPageRequest): ItemPage {
  return pageOf(request, (cursor, count) =>
    sorted.filter((item) => cursor === undefined || comesAfter(cursor, item)).slice(0, count),
  )
}

function comesAfter(cursor: ChatListCursor, item: ChatListItem): boolean {
  return (
    item.updatedAt < cursor.updatedAt || (item.updatedAt === cursor.updatedAt && item.questionId > cursor.id)
  )
}
