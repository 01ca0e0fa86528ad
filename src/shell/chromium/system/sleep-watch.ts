/**
 * Notices that the machine slept: a timer that should tick every few seconds finds that the wall clock has
 * moved on by much more. Costs one tick in ten seconds and does not keep the process alive.
 */
const TICK_MS = 10_000

/** A gap shorter than this may be a busy event loop; a sleep that short goes unnoticed. */
const SLEEP_GAP_MS = 30_000

export type SleepWatch = {
  /** Whether the machine slept, in part at least, after that time of the wall clock. */
  sleptSince(time: number): boolean
}

export function watchSleep(onWake: () => void = () => {}): SleepWatch {
  let lastTick = Date.now()
  let lastWake = Number.NEGATIVE_INFINITY

  const look = () => {
    const now = Date.now()
    const slept = now - lastTick > SLEEP_GAP_MS
    lastTick = now
    if (!slept) return
    lastWake = now
    onWake()
  }
  setInterval(look, TICK_MS).unref()

  return {
    sleptSince(time) {
      // A broken connection can be noticed before the first tick after waking.
      look()
      return lastWake > time
    },
  }
}
