/** Timers behind one small type, so that a test can drive the clock by hand. */

/** Runs the action once, that many milliseconds from now. The answer takes it back. */
export type After = (ms: number, action: () => void) => () => void

export const afterMs: After = (ms, action) => {
  const timer = setTimeout(action, ms)
  return () => clearTimeout(timer)
}

/** The same for work that must not keep the process alive. */
export const afterMsInBackground: After = (ms, action) => {
  const timer = setTimeout(action, ms).unref()
  return () => clearTimeout(timer)
}

/** The work's result, or null when it takes longer. Late work goes on by itself. */
export async function resultWithin<Result>(
  ms: number,
  work: Promise<Result>,
  after: After = afterMs,
): Promise<Result | null> {
  let cancel = () => {}
  const timeUp = new Promise<null>((resolve) => {
    cancel = after(Math.max(0, ms), () => resolve(null))
  })
  try {
    return await Promise.race([work, timeUp])
  } finally {
    cancel()
  }
}
