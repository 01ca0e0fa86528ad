/** Lays the basis panel over a narrow room. It takes the keyboard's focus, and gives it back when it closes. */
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { isImeKey } from '../controls/behaviour/ime'
import { useWindowEvent } from '../state/use-window-event'

export function Drawer({
  onClose,
  children,
}: {
  readonly onClose: () => void
  readonly children: ReactNode
}) {
  const layer = useRef<HTMLDivElement>(null)

  useWindowEvent('keydown', (event) => {
    if (event.key === 'Escape' && !isImeKey(event)) onClose()
  })
  useLayoutEffect(() => {
    const opener = document.activeElement
    layer.current?.focus({ preventScroll: true })
    return () => {
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [])

  return (
    <div className="chat-room__drawer" ref={layer} tabIndex={-1}>
      <div className="chat-room__scrim" aria-hidden onClick={onClose} />
      {children}
    </div>
  )
}
