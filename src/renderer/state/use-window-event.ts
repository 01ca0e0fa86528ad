import { useEffect, useEffectEvent } from 'react'

/** Calls the listener of the latest render with each such event on the window, while the component is shown. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  const latest = useEffectEvent(listener)
  useEffect(() => {
    const hear = (event: WindowEventMap[Name]) => latest(event)
    window.addEventListener(name, hear)
    return () => window.removeEventListener(name, hear)
  }, [name])
}
