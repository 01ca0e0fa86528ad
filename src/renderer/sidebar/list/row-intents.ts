/** Rows change nothing themselves: they tell the list what the user wants. */
import { type DragEvent, type MouseEvent, useCallback, useLayoutEffect, useRef } from 'react'
import type { ChatListItem } from '../../../shared/library'

type RowIntent =
  /** Opens the menu of the row with that key; without one, closes the open menu. */
  | { readonly t: 'menu'; readonly id?: string }
  | { readonly t: 'click'; readonly event: MouseEvent; readonly id: string }
  | { readonly t: 'dragStart'; readonly event: DragEvent; readonly id: string }
  | { readonly t: 'dragEnd' }
  | { readonly t: 'over'; readonly event: DragEvent; readonly key: string }
  | { readonly t: 'drop'; readonly event: DragEvent; readonly target: string | null }
  | { readonly t: 'move' | 'unfile'; readonly id: string }
  /** Asks whether the question is to be deleted. */
  | { readonly t: 'ask'; readonly item: ChatListItem }
  | { readonly t: 'toggle'; readonly folderId: string; readonly collapsed: boolean }
  | { readonly t: 'rename' | 'removeFolder'; readonly folderId: string; readonly name: string }

export type Dispatch = (intent: RowIntent) => void

/** Runs the handler of the latest render under one identity, so that rows need not be drawn again for it. */
export function useDispatch(handle: Dispatch): Dispatch {
  const latest = useRef(handle)
  useLayoutEffect(() => {
    latest.current = handle
  })
  return useCallback((intent) => latest.current(intent), [])
}
