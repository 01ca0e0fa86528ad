/** The question list as a component sees it. Every component that asks holds and pages a copy of its own. */
import { useCallback, useState, useSyncExternalStore } from 'react'
import { type ChatListState, ChatListStore } from './chat-list-store'

const shownLists = new Set<ChatListStore>()

export function useChatList(): ChatListState {
  const [list] = useState(() => new ChatListStore())
  const follow = useCallback(
    (onChange: () => void) => {
      shownLists.add(list)
      const stop = list.follow(onChange)
      return () => {
        shownLists.delete(list)
        stop()
      }
    },
    [list],
  )
  return useSyncExternalStore(follow, () => list.state)
}

/** Makes every shown list load again at once. */
export function chatListChanged(): void {
  for (const list of shownLists) void list.load()
}
