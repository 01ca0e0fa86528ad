/** Dragging questions onto a folder. Only a drag that began in the list is taken, and its ids never leave memory. */
import { type DragEvent, useRef, useState } from 'react'

const DRAG_TYPE = 'application/x-chat-questions'

export function useQuestionDrag() {
  const dragged = useRef<readonly string[]>([])
  const [targetKey, setTargetKey] = useState<string>()

  // A drag whose row was removed under it never tells of its end, so the ids alone do not prove that this one is ours.
  const isOurs = ({ dataTransfer }: DragEvent) =>
    dragged.current.length > 0 && dataTransfer.types.includes(DRAG_TYPE)

  function end(): void {
    dragged.current = []
    setTargetKey(undefined)
  }

  return {
    targetKey,
    end,
    start({ dataTransfer }: DragEvent, ids: readonly string[]): void {
      dragged.current = ids
      dataTransfer.effectAllowed = 'move'
      dataTransfer.setData(DRAG_TYPE, ids.join(','))
    },
    over(event: DragEvent, key: string): void {
      if (!isOurs(event)) return
      event.preventDefault()
      setTargetKey(key)
    },
    /** Answers the ids that were dropped. */
    drop(event: DragEvent): readonly string[] {
      event.preventDefault()
      const ids = isOurs(event) ? dragged.current : []
      end()
      return ids
    },
  }
}
