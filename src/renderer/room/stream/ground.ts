/**
 * Nothing that goes from the end of the stream may pull the text that is being read down after it: not the progress of
 * an answer that is finished, nor a fold that closes. An empty layer, as high as the view and always where that stands,
 * keeps the stream scrollable up to there.
 */

/** Answers false where the ground was there already, since the program itself has scrolled. */
export function moveGround(stream: Element, top: number): boolean {
  const ground = stream.querySelector<HTMLElement>(':scope > .chat-stream__ground')
  if (ground === null || Math.abs(Number.parseFloat(ground.style.top) - top) < 1) return false
  ground.style.top = `${top}px`
  return true
}

/** Scrolls at once, also to where nothing stands yet. */
export function scrollWithGround(stream: Element, top: number): void {
  // On the way up the ground goes last. The browser would scroll after it by itself, and back as soon as text is added.
  if (top > stream.scrollTop) moveGround(stream, top)
  stream.scrollTop = top
  moveGround(stream, top)
}

/** Whether a message and the reply below it can be seen together. */
export function fitsIntoView(message: Element, reply: Element): boolean {
  const height = reply.getBoundingClientRect().bottom - message.getBoundingClientRect().top
  return height <= (reply.closest('.chat-stream')?.clientHeight ?? 0)
}

/**
 * What has grown above a text that somebody reads pushes up what stands before it, and not the text down. Of what was out of
 * view the browser takes care.
 */
export function growUpwards(element: Element, by: number): void {
  const stream = element.closest('.chat-stream')
  if (stream === null || by === 0) return
  const [place, view] = [element.getBoundingClientRect(), stream.getBoundingClientRect()]
  if (place.top > view.bottom || place.bottom - by <= view.top) return
  scrollWithGround(stream, stream.scrollTop + by)
}
