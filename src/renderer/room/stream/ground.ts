/**
 * Nothing that goes from the end of the stream may pull the text that is being read down after it: not the progress of
 * an answer that is finished, nor a fold that closes. An empty layer, as high as the view and always where that stands,
 * keeps the stream scrollable up to there.
 */

/** The streams whose reader has scrolled since a message came into view below what was being written. */
export const scrolledSince = new WeakSet<Element>()

/** Answers false where the ground was there already, since the program itself has scrolled. */
export function moveGround(stream: Element, top: number): boolean {
  const ground = groundOf(stream)
  if (ground === null || standsAt(ground, top)) return false
  ground.style.top = `${top}px`
  return true
}

function groundOf(stream: Element): HTMLElement | null {
  return stream.querySelector(':scope > .chat-stream__ground')
}

function standsAt(ground: HTMLElement, top: number): boolean {
  return Math.abs(Number.parseFloat(ground.style.top) - top) < 1
}

/** Scrolls at once, also to where nothing stands yet. */
export function scrollWithGround(stream: Element, top: number): void {
  // On the way up the ground goes last. The browser would scroll after it by itself, and back as soon as text is added.
  if (top > stream.scrollTop) moveGround(stream, top)
  stream.scrollTop = top
  moveGround(stream, top)
}

/** How far the stream is scrolled where the message stands at the top. */
export function topOf(message: Element): number {
  const start = message.parentElement?.getBoundingClientRect().top ?? 0
  return message.getBoundingClientRect().top - start
}

/**
 * Keeps a text in place when the element above it has grown: what stands before it moves up. Only a short text moves down, if
 * its message would leave the view otherwise. Of what was out of view the browser takes care.
 */
export function growUpwards(element: Element, by: number): void {
  const stream = element.closest('.chat-stream')
  if (stream === null || by === 0) return
  const [place, view] = [element.getBoundingClientRect(), stream.getBoundingClientRect()]
  if (place.top > view.bottom || place.bottom - by <= view.top) return
  // The browser has held the view before this was measured, so what has shrunk above the view looks as if it stood in it.
  if (by < 0 && hasBrowserScrolled(stream)) return
  const message = element.closest('.said') ?? element.closest('.chat-answer')?.previousElementSibling
  const room =
    message && isSeenWithReply(message, stream) ? Math.max(0, topOf(message) - stream.scrollTop) : by
  scrollWithGround(stream, stream.scrollTop + Math.min(by, room))
}

/** Whether the browser has just made up for a change above the view. The ground follows only with the next scroll event. */
function hasBrowserScrolled(stream: Element): boolean {
  const ground = groundOf(stream)
  return ground !== null && !standsAt(ground, stream.scrollTop)
}

/** Whether the message is in view, and would be together with the whole reply. */
function isSeenWithReply(message: Element, stream: Element): boolean {
  const { top, bottom } = (message.firstElementChild ?? message).getBoundingClientRect()
  const reply = message.nextElementSibling?.querySelector('.reply')
  const end = reply?.getBoundingClientRect().bottom ?? bottom
  return bottom > stream.getBoundingClientRect().top && end - top <= stream.clientHeight
}
