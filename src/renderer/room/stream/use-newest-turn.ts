/** Brings what the user has sent to the top, where its answer will be written in sight. Nothing moves later. */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { scrollWithGround } from './ground'

/** Of a message that takes more of the view only the end is shown, so that its answer begins in sight too. */
const MESSAGE_SHARE = 0.4

/** With less of the view filled, what was being read there is gone. */
const FILLED_SHARE = 0.25

/**
 * The result belongs to the newest messages. `messageId` names the last of them, and is null while it is held back: it comes
 * to the top once the question goes on.
 */
export function useNewestTurn(messageId: string | undefined | null): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null)
  const seen = useRef<{ readonly messageId: string | undefined | null }>(null)

  // After every render: each view may have replaced a long draft by a short answer.
  useLayoutEffect(() => {
    const isSent = seen.current === null || (messageId !== null && seen.current.messageId !== messageId)
    seen.current = { messageId }
    const newest = element.current
    const stream = newest?.closest('.chat-stream')
    const end = newest?.parentElement?.lastElementChild
    if (newest && stream && end && (isSent || isOutOfSight(end, stream))) bringToTop(newest, stream)
  })

  return element
}

function isOutOfSight(end: Element, stream: Element): boolean {
  const { top, height } = stream.getBoundingClientRect()
  return end.getBoundingClientRect().bottom < top + height * FILLED_SHARE
}

function bringToTop(message: HTMLElement, stream: Element): void {
  const start = message.parentElement?.getBoundingClientRect().top ?? 0
  const hidden = Math.max(0, message.clientHeight - MESSAGE_SHARE * stream.clientHeight)
  scrollWithGround(stream, message.getBoundingClientRect().top - start + hidden)
}
