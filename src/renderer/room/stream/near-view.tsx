/** Draws its content once it comes near the view, and keeps it from then on: a long conversation opens fast. */
import { type ReactNode, useEffect, useRef, useState } from 'react'

/** In heights of the stream. A user who scrolls on finds the content in place. */
const MARGIN = '150%'

type Props = {
  /** Draws at once. */
  readonly now: boolean
  readonly children: ReactNode
}

export function NearView({ now, children }: Props) {
  const [drawn, setDrawn] = useState(now)
  const place = useRef<HTMLDivElement>(null)
  if (now && !drawn) setDrawn(true)

  useEffect(() => {
    const element = place.current
    if (drawn || element === null) return
    const near = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setDrawn(true)
      },
      { root: element.closest('.chat-stream'), rootMargin: `${MARGIN} 0px` },
    )
    near.observe(element)
    return () => near.disconnect()
  }, [drawn])

  return drawn ? children : <div className="chat-undrawn" ref={place} />
}
