/** Brings what the user has sent into view, and once its turn begins, to the top: its answer is then written in sight. */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { scrollWithGround } from './ground'

/** Of a message that takes more of the view only the end is shown, so that its answer begins in sight too. */
const MESSAGE_SHARE = 0.4

/** With less of the view filled, what was being read there is gone. */
const FILLED_SHARE = 0.25

type Seen = { readonly turn: number; readonly messageId: string | undefined }

/** `turn` is the place of the newest turn, whose element gets the result; `messageId` names the last message in it. */
export function useNewestTurn(turn: number, messageId: string | undefined): RefObject<HTMLElement | null> {
  const element = useRef<HTMLElement>(null)
  const seen = useRef<Seen>(null)

  // After every render: each view may have replaced a long draft by a short answer.
  useLayoutEffect(() => {
    const before = seen.current
    seen.current = { turn, messageId }
    const newest = element.current
    const stream = newest?.closest('.chat-stream')
    if (!newest || !stream) return
    const isSent = before === null || before.messageId !== messageId
    if (before === null || turn > before.turn) {
      // A message that has waited is followed by whoever stayed with it. The others have scrolled up to read.
      if (isSent || isBeingRead(newest.previousElementSibling, stream)) bringToTop(newest, stream)
    } else if (isSent) {
      newest.lastElementChild?.scrollIntoView({ block: 'nearest' })
    } else if (isOutOfSight(newest.lastElementChild, stream)) {
      bringToTop(newest, stream)
    }
  })

  return element
}

/** Whether the view begins in this turn, or below it. */
function isBeingRead(turn: Element | null, stream: Element): boolean {
  const { top, height } = stream.getBoundingClientRect()
  return turn !== null && turn.getBoundingClientRect().top < top + height / 2
}

function isOutOfSight(end: Element | null, stream: Element): boolean {
  const { top, height } = stream.getBoundingClientRect()
  return end !== null && end.getBoundingClientRect().bottom < top + height * FILLED_SHARE
}

function bringToTop(turn: HTMLElement, stream: Element): void {
  const start = turn.parentElement?.getBoundingClientRect().top ?? 0
  const message = turn.firstElementChild?.clientHeight ?? 0
  const hidden = Math.max(0, message - MESSAGE_SHARE * stream.clientHeight)
  scrollWithGround(stream, turn.getBoundingClientRect().top - start + hidden)
}
