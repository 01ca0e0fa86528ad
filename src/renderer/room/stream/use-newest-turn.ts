/** Brings what the user has sent into view, and once its turn begins, to the top: its answer is then written in sight. */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { scrollWithGround } from './ground'

/** Of a message that takes more of the view only the end is shown, so that its answer begins in sight too. */
const MESSAGE_SHARE = 0.4

/** With less of the view filled, what was being read there is gone. */
const FILLED_SHARE = 0.25

/** What the newest message that opens a turn is given. */
export type NewestProps = { readonly newest?: RefObject<HTMLDivElement | null> }

type Seen = { readonly turn: number; readonly messageId: string | undefined }

/** `turn` is the place of the newest turn, whose message gets the result; `messageId` names the last message in it. */
export function useNewestTurn(turn: number, messageId: string | undefined): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null)
  const seen = useRef<Seen>(null)

  // After every render: each view may have replaced a long draft by a short answer.
  useLayoutEffect(() => {
    const before = seen.current
    seen.current = { turn, messageId }
    const newest = element.current
    const stream = newest?.closest('.chat-stream')
    const end = newest?.parentElement?.lastElementChild
    if (!newest || !stream || !end) return
    const isSent = before === null || before.messageId !== messageId
    if (before === null || turn > before.turn) {
      // A message that has waited is followed by whoever stayed with it. The others have scrolled up to read.
      if (isSent || isBeingRead(messageBefore(newest), stream)) bringToTop(newest, stream)
    } else if (isSent) {
      end.scrollIntoView({ block: 'nearest' })
    } else if (isOutOfSight(end, stream)) {
      bringToTop(newest, stream)
    }
  })

  return element
}

/** The one that opens the turn before. */
function messageBefore(message: Element): Element | null {
  let before = message.previousElementSibling
  while (before !== null && !before.matches('.said')) before = before.previousElementSibling
  return before
}

/** Whether the view begins in the turn of this message, or below it. */
function isBeingRead(message: Element | null, stream: Element): boolean {
  const { top, height } = stream.getBoundingClientRect()
  return message !== null && message.getBoundingClientRect().top < top + height / 2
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
