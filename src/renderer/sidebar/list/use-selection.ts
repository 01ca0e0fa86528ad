/** Which questions are picked with Command, Control and Shift. The selection outlasts searches and folding. */
import { type MouseEvent, useRef, useState } from 'react'
import { type ListRow, questionOrder } from './list-rows'

const NONE: ReadonlySet<string> = new Set()

type Selection = {
  readonly ids: ReadonlySet<string>
  /** Answers whether the click selected; a plain one clears the selection and is the caller's to act on. */
  readonly click: (id: string, keys: Pick<MouseEvent, 'metaKey' | 'ctrlKey' | 'shiftKey'>) => boolean
  /** In the order shown, followed by those that are not shown. */
  readonly inOrder: () => string[]
  readonly drop: (id: string) => void
  readonly clear: () => void
}

export function useSelection(rows: readonly ListRow[]): Selection {
  const [ids, setIds] = useState(NONE)
  const anchor = useRef<string>(undefined)

  const drop = (id: string) => setIds((before) => new Set([...before].filter((each) => each !== id)))

  const click: Selection['click'] = (id, { metaKey, ctrlKey, shiftKey }) => {
    if (metaKey || ctrlKey) {
      anchor.current = id
      if (ids.has(id)) drop(id)
      else setIds(new Set(ids).add(id))
      return true
    }
    const range = shiftKey ? between(questionOrder(rows), anchor.current, id) : null
    if (range === null) anchor.current = id
    setIds(range ?? NONE)
    return range !== null
  }

  const inOrder = () => [...new Set([...questionOrder(rows).filter((id) => ids.has(id)), ...ids])]
  return { ids, click, inOrder, drop, clear: () => setIds(NONE) }
}

/** Both ends included; null when the anchor is not shown. */
function between(order: readonly string[], anchor: string | undefined, id: string): Set<string> | null {
  const from = anchor === undefined ? -1 : order.indexOf(anchor)
  if (from === -1) return null
  const to = order.indexOf(id)
  return new Set(order.slice(Math.min(from, to), Math.max(from, to) + 1))
}
