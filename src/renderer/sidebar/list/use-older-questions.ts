/**
 * The list loads newest first, so an open folder may lack its older questions, and a search would miss them. This
 * loads pages until they are there.
 */
import { useEffect, useMemo, useRef } from 'react'
import { ownValue } from '../../../shared/basics/own-value'
import { PAGE_MAX_ITEMS } from '../../../shared/library'
import type { ChatListState } from '../../state/chat-list-store'
import { filingOf } from '../folders/folder-state'
import type { ChatFolders } from '../folders/use-chat-folders'

export function useOlderQuestions(
  { items, hasMore, loadingMore, loadMore }: ChatListState,
  { assignments, collapsed, counts }: ChatFolders,
  /** Whether a search, the folders or neither is shown. */
  shown: 'hits' | 'folders' | 'all',
): void {
  const anOpenFolderLacksSome = useMemo(() => {
    const loaded = new Map<string | null, number>()
    for (const { questionId } of items) {
      const folderId = filingOf(assignments, questionId)
      loaded.set(folderId, (loaded.get(folderId) ?? 0) + 1)
    }
    return [...counts].some(
      ([id, count]) => ownValue(collapsed, id) !== true && count > (loaded.get(id) ?? 0),
    )
  }, [items, assignments, collapsed, counts])
  const isSearching = shown === 'hits'
  const needsQuestions = isSearching || (shown === 'folders' && anOpenFolderLacksSome)

  // One try for each state of the items: a page that failed is not asked for without end, and one that a reload
  // overtook is asked for again, although the reload leaves the list as long as it was.
  const pagedFrom = useRef<typeof items>(undefined)
  useEffect(() => {
    if (!needsQuestions) {
      pagedFrom.current = undefined
    } else if (hasMore && !loadingMore && items !== pagedFrom.current) {
      pagedFrom.current = items
      loadMore(isSearching ? PAGE_MAX_ITEMS : undefined)
    }
  }, [needsQuestions, isSearching, hasMore, loadingMore, items, loadMore])
}
