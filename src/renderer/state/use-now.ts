/** The clock of the running timers. Call it in the smallest element that shows a time: each tick renders it. */
import { useEffect, useState } from 'react'

/** Milliseconds since the epoch; stands still while not `active`. */
export function useNow(active: boolean, tickMs = 100): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!active) return
    const tick = () => setNow(Date.now())
    tick()
    const timer = setInterval(tick, tickMs)
    return () => clearInterval(timer)
  }, [active, tickMs])
  return now
}
