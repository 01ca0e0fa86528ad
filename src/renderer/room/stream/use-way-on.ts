/** After a stop, the way on lies below the reply. It comes into view, unless the user has scrolled up to read. */
import { type RefObject, type UIEvent, useLayoutEffect, useRef } from 'react'
import type { ChatQuestionState } from '../../state/question/chat-question'
import { moveGround } from './ground'

type StreamProps = {
  readonly ref: RefObject<HTMLDivElement | null>
  readonly onScroll: (event: UIEvent) => void
}

/** The result belongs to the element that scrolls. */
export function useWayOn({ view, stopCause }: ChatQuestionState): StreamProps {
  const ref = useRef<HTMLDivElement>(null)
  const last = useRef({ top: 0, isUp: false })

  const isStopped = stopCause === 'user' && view !== null && view.run.status !== 'running'
  useLayoutEffect(() => {
    if (!isStopped || last.current.isUp) return
    ref.current?.querySelector('.chat-stop__well')?.scrollIntoView({ block: 'nearest' })
  }, [isStopped])

  const onScroll = ({ currentTarget: stream }: UIEvent) => {
    const top = stream.scrollTop
    const isByUser = moveGround(stream, top)
    last.current = { top, isUp: isByUser && top < last.current.top }
  }
  return { ref, onScroll }
}
