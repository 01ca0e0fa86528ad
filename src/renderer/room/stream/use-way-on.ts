/**
 * After a stop, the way on lies below the reply. It comes into view, unless the user has scrolled up to read, or has only
 * now all of a deep answer to read.
 */
import { type RefObject, type UIEvent, useLayoutEffect, useRef } from 'react'
import { breaksOff, currentVersion } from '../../selectors/version'
import type { ChatQuestionState } from '../../state/question/chat-question'
import { moveGround, scrolledSince } from './ground'

type StreamProps = {
  readonly ref: RefObject<HTMLDivElement | null>
  readonly onScroll: (event: UIEvent) => void
}

type Reading = {
  readonly newest: HTMLElement | null
  /** Where the newest message last stood in the view. */
  readonly place: number
  /** Whether the user has scrolled up since. */
  readonly isUp: boolean
}

const UNMOVED: Reading = { newest: null, place: Number.POSITIVE_INFINITY, isUp: false }

/** The result belongs to the element that scrolls. */
export function useWayOn({ view, stopCause }: ChatQuestionState): StreamProps {
  const ref = useRef<HTMLDivElement>(null)
  const last = useRef(UNMOVED)
  const questionId = view?.questionId
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question has a stream of its own.
  useLayoutEffect(() => {
    last.current = UNMOVED
  }, [questionId])

  const isStopped = stopCause === 'user' && view !== null && view.run.status !== 'running'
  // A damaged question is never stopped, and may lack anything.
  const version = isStopped ? currentVersion(view) : undefined
  const isNew = version?.snapshot.tier === 'deep' && view !== null && !breaksOff(view, version)
  useLayoutEffect(() => {
    if (!isStopped || isNew || last.current.isUp) return
    ref.current?.querySelector('.chat-stop__well')?.scrollIntoView({ block: 'nearest' })
  }, [isStopped, isNew])

  const onScroll = ({ currentTarget: stream }: UIEvent) => {
    // The browser scrolls by itself to make up for what changes above. Then the newest message stays in its place in the view.
    const newest = stream.querySelector<HTMLElement>('.is-newest')
    const place = (newest?.offsetTop ?? 0) - stream.scrollTop
    // Where another message stood before tells nothing of what the user has done.
    const moved = place - (newest === last.current.newest ? last.current : UNMOVED).place
    if (!moveGround(stream, stream.scrollTop)) last.current = { newest, place, isUp: false }
    else if (Math.abs(moved) > 1) {
      last.current = { newest, place, isUp: moved > 0 }
      // A user who has scrolled to the waiting message itself wants to see its answer.
      const end = newest?.parentElement?.lastElementChild?.getBoundingClientRect()
      const isAtEnd = end !== undefined && end.top < stream.getBoundingClientRect().bottom
      if (isAtEnd) scrolledSince.delete(stream)
      else scrolledSince.add(stream)
    }
  }
  return { ref, onScroll }
}
