/** Brings the target of a jump to the top of the chat stream. */

const MARGIN = 12

/** Unlike `scrollIntoView`, this moves the stream alone and never the window's frame. False without a stream. */
export function scrollWithinStream(target: Element, smooth: boolean): boolean {
  const stream = target.closest('.chat-stream')
  if (stream === null) return false
  const offset = target.getBoundingClientRect().top - stream.getBoundingClientRect().top
  stream.scrollTo({
    top: Math.max(0, stream.scrollTop + offset - MARGIN),
    behavior: smooth ? 'smooth' : 'auto',
  })
  return true
}
