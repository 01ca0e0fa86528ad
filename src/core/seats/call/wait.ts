/** Waiting, with a clock that a test can drive by hand. */
import { type After, afterMs } from '../../tasks/after'
import { abortError } from './abort'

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
