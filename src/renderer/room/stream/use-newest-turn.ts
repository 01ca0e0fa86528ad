/**
 * Brings what the user has sent to the top, where its answer will be written in sight. Nothing moves later. A message that has to
 * wait below what is still being written comes there once its turn begins.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { scrolledSince, scrollWithGround, topOf } from './ground'

/** Of a message that takes more of the view only the end is shown, so that its answer begins in sight too. */
const MESSAGE_SHARE = 0.4

/** With less of the view filled, what was being read there is gone. */
const FILLED_SHARE = 0.25

type Sent = {
  /** Names the last of the newest messages. Null while it is held back: it comes to the top once its turn begins. */
  readonly messageId: string | undefined | null
  /** Names the message that waits below what is being written. A user who has scrolled since it came is left in peace. */
  readonly waitingId: string | undefined
}

/** The result belongs to the newest messages that are not held back. */
export function useNewestTurn({ messageId, waitingId }: Sent): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null)
  const seen = useRef<Sent>(null)

  // After every render: each view may have replaced a long draft by a short answer.
  useLayoutEffect(() => {
    const before = seen.current
    seen.current = { messageId, waitingId }
    const newest = element.current
    const stream = newest?.closest('.chat-stream')
    const end = newest?.parentElement?.lastElementChild
    if (!newest || !stream || !end) return
    if (before && waitingId !== undefined && waitingId !== before.waitingId) bringIntoView(end, stream)
    const isSent = before === null || (messageId !== null && before.messageId !== messageId)
    const isLeftAlone = before?.waitingId !== undefined && scrolledSince.has(stream)
    if ((isSent && !isLeftAlone) || isOutOfSight(end, stream)) bringToTop(newest, stream)
  })

  return element
}

function isOutOfSight(end: Element, stream: Element): boolean {
  const { top, height } = stream.getBoundingClientRect()
  return end.getBoundingClientRect().bottom < top + height * FILLED_SHARE
}

function bringToTop(message: HTMLElement, stream: Element): void {
  const hidden = Math.max(0, message.clientHeight - MESSAGE_SHARE * stream.clientHeight)
  scrollWithGround(stream, topOf(message) + hidden)
}

/** Of a long message only the beginning, so that what is being written above it stays in view. */
function bringIntoView(message: Element, stream: Element): void {
  scrolledSince.delete(stream)
  const shown = Math.min(message.clientHeight, MESSAGE_SHARE * stream.clientHeight)
  const edge =
    stream.getBoundingClientRect().bottom - Number.parseFloat(getComputedStyle(stream).paddingBottom)
  const below = message.getBoundingClientRect().top + shown - edge
  scrollWithGround(stream, stream.scrollTop + Math.max(0, below))
}
