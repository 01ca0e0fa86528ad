/** Waiting, with a clock that a test can drive by hand. */
import { abortError } from './abort'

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

/** Resolves after that time; rejects with the abort error as soon as the signal aborts. */
export function wait(ms: number, signal: AbortSignal, after: After = afterMs): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) {
      reject(abortError())
      return
    }
    const onAbort = () => {
      cancel()
      reject(abortError())
    }
    const cancel = after(ms, () => {
      signal.removeEventListener('abort', onAbort)
      resolve()
    })
    signal.addEventListener('abort', onAbort, { once: true })
  })
}
