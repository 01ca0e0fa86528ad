/** Brings the target of a jump to the top of the chat stream. */
import { reducedMotion } from '../../controls/behaviour/reduced-motion'

const MARGIN = 12

/** What the user does takes the stream out of a jump's hands. */
const USER_INPUT = ['wheel', 'pointerdown', 'keydown'] as const

let underWay = new AbortController()

/** Unlike `scrollIntoView`, this moves the stream alone and never the window's frame. False without a stream. */
export function scrollWithinStream(target: Element, smooth: boolean): boolean {
  const stream = target.closest('.chat-stream')
  if (stream === null) return false
  underWay.abort()
  stream.scrollTo({
    top: Math.max(0, stream.scrollTop + distanceTo(target, stream)),
    behavior: smooth ? 'smooth' : 'auto',
  })
  if (smooth) followTo(target, stream)
  return true
}

/** Moves the element up if what has just opened below it would be out of sight. */
export function showBelow(element: Element): void {
  const stream = element.closest('.chat-stream')
  if (stream === null || distanceTo(element, stream) < stream.clientHeight / 2) return
  requestAnimationFrame(() => scrollWithinStream(element, !reducedMotion()))
}

function distanceTo(target: Element, stream: Element): number {
  return target.getBoundingClientRect().top - stream.getBoundingClientRect().top - MARGIN
}

/** A card that is drawn on the way moves the target, but a smooth scroll ends where the target was. */
function followTo(target: Element, stream: Element): void {
  underWay = new AbortController()
  const { signal } = underWay
  const letGo = () => underWay.abort()
  for (const input of USER_INPUT) window.addEventListener(input, letGo, { signal })
  const goOn = () => {
    letGo()
    if (Math.abs(distanceTo(target, stream)) > 1) scrollWithinStream(target, true)
  }
  stream.addEventListener('scrollend', goOn, { signal })
}
