/** Keeps a text where it is read while the box above it comes, changes and goes. */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { growUpwards } from '../stream/ground'

/** How much room the box of each version took when it was last drawn: a finished answer is drawn anew. */
const rooms = new Map<string, number>()

/** `frame` holds the box, if there is one, and the text. */
export function useSteadyText(frame: RefObject<HTMLElement | null>, key: string, hasBox: boolean): void {
  const drawn = useRef<number>(null)
  useLayoutEffect(() => {
    const room = rooms.get(key) ?? 0
    if (!hasBox && room === 0) return
    const [card, text] = [frame.current?.closest('.chat-answer'), frame.current?.lastElementChild]
    if (!card || !text) return
    const box = frame.current?.querySelector(':scope > .draft-faults')
    const taken = box ? topOf(text) - topOf(box) : 0
    const [before, height] = [drawn.current, topOf(text) - topOf(card)]
    drawn.current = box ? height : null
    rooms.set(key, taken)
    // With the box the text is drawn anew, so that the browser cannot hold it in place, wherever the box is.
    if (box && before !== null) growUpwards(box, height - before)
    else growUpwards(card, taken - room)
  })
}

function topOf(element: Element): number {
  return element.getBoundingClientRect().top
}
