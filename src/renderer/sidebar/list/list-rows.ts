/** The rows that the list draws: search hits, a flat list, or folders and days; and "Load more" after them. */
import { useMemo } from 'react'
import type { ChatListItem } from '../../../shared/library'
import type { ChatListState } from '../../state/chat-list-store'
import type { ChatFolders } from '../folders/use-chat-folders'
import { buildSidebarRows, type DateGroup, type SidebarRow, searchWithFolders } from './row-model'

type ChatListRow = {
  readonly kind: 'chat'
  readonly key: string
  readonly item: ChatListItem
  readonly indent: 0 | 1
  /** The folder's name, where the row does not stand under it. */
  readonly where: string | null
  readonly filed: boolean
}

export type FolderListRow = Extract<SidebarRow, { kind: 'folder' }> & { readonly key: string }

export type ListRow =
  | ChatListRow
  | FolderListRow
  | { readonly kind: 'section'; readonly key: string; readonly section: 'folders' | 'unfiled' }
  | { readonly kind: 'group'; readonly key: string; readonly group: DateGroup }
  | { readonly kind: 'more'; readonly key: string }

/** In pixels, until a row is drawn and measured. */
const HEIGHT = Object.freeze({ chat: 46, folder: 38, section: 30, group: 26, more: 34 })

export const estimatedHeight = (row: ListRow): number => HEIGHT[row.kind]

export const takesFocus = (row: ListRow): boolean => row.kind !== 'section' && row.kind !== 'group'

/** The question ids in the order shown. */
export function questionOrder(rows: readonly ListRow[]): string[] {
  return rows.filter((row) => row.kind === 'chat').map((row) => row.key)
}

/** `grouped` is whether the list stands under folders and days while nothing is searched. */
export function useListRows(
  { items, hasMore }: ChatListState,
  { folders, assignments, collapsed, counts }: ChatFolders,
  needle: string,
  grouped: boolean,
): readonly ListRow[] {
  const loaded = useMemo(() => new Map(items.map((item) => [item.questionId, item])), [items])

  // Kept through a search, so that emptying the search box builds nothing.
  const all = useMemo(() => {
    if (!grouped) return items.map((item) => chatRow(item, 0, null, false))
    const rows: ListRow[] = []
    for (const row of buildSidebarRows({
      questions: items,
      folders,
      assignments,
      collapsed,
      now: Date.now(),
    })) {
      if (row.kind !== 'question') {
        rows.push(...headingRows(row, counts))
        continue
      }
      const item = loaded.get(row.questionId)
      if (item !== undefined) rows.push(chatRow(item, row.indent, null, row.folderId !== null))
    }
    return rows
  }, [items, loaded, grouped, folders, assignments, collapsed, counts])

  const hits = useMemo(() => {
    const rows: ListRow[] = []
    for (const hit of searchWithFolders({ questions: items, folders, assignments }, needle)) {
      const item = loaded.get(hit.questionId)
      if (item !== undefined) rows.push(chatRow(item, 0, hit.folderName, hit.folderName !== null))
    }
    return rows
  }, [items, loaded, needle, folders, assignments])

  const rows = needle === '' ? all : hits
  return useMemo(() => (hasMore ? [...rows, { kind: 'more', key: 'more' }] : rows), [rows, hasMore])
}

function chatRow(item: ChatListItem, indent: 0 | 1, where: string | null, filed: boolean): ListRow {
  return { kind: 'chat', key: item.questionId, item, indent, where, filed }
}

function headingRows(
  row: Exclude<SidebarRow, { kind: 'question' }>,
  counts: ChatFolders['counts'],
): ListRow[] {
  switch (row.kind) {
    case 'folder':
      // The model has counted only the questions that are loaded.
      return [{ ...row, key: `folder:${row.folderId}`, count: counts.get(row.folderId) ?? 0 }]
    case 'group':
      return [{ ...row, key: `group:${row.group}` }]
    case 'section':
      if (row.section === 'starred') return []
      return [{ kind: 'section', key: `section:${row.section}`, section: row.section }]
  }
}
