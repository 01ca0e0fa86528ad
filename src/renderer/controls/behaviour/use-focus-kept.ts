/** A control that is disabled while its change is saved loses the keyboard's focus. This gives it back. */
import { useLayoutEffect, useRef } from 'react'

export function useFocusKept(busy: boolean): void {
  const focusedBefore = useRef<Element | null>(null)
  useLayoutEffect(() => {
    const before = focusedBefore.current
    focusedBefore.current = busy ? document.activeElement : null
    const userMovedOn = document.activeElement !== document.body
    if (!busy && !userMovedOn && before instanceof HTMLElement) before.focus({ preventScroll: true })
  }, [busy])
}
