/** The engine's waits. None of them rejects, and none leaves a timer or a listener behind. */
import { wait } from '../../seats/call/wait'
import { type After, afterMs } from '../../tasks/after'

/** Resolves after that many milliseconds, or as soon as the signal aborts. */
export type Sleep = (ms: number, signal: AbortSignal) => Promise<void>

export function sleepOn(after: After): Sleep {
  // The only rejection is the abort, which ends a sleep like any other.
  return (ms, signal) => wait(ms, signal, after).catch(() => {})
}

export const defaultSleep: Sleep = sleepOn(afterMs)

type WaitEnd = 'settled' | 'deadline' | 'aborted'

/** Waits until the work is fulfilled or rejected, the time is up or the signal aborts, and tells which it was. */
export async function settledWithin(
  work: Promise<unknown>,
  ms: number,
  signal: AbortSignal | null,
  sleep: Sleep = defaultSleep,
): Promise<WaitEnd> {
  const timer = new AbortController()
  const endTimer = () => timer.abort()
  if (signal?.aborted) endTimer()
  signal?.addEventListener('abort', endTimer)
  const settled = (): WaitEnd => 'settled'
  const end = await Promise.race([
    work.then(settled, settled),
    sleep(ms, timer.signal).then((): WaitEnd => 'deadline'),
  ])
  signal?.removeEventListener('abort', endTimer)
  endTimer()
  return signal?.aborted ? 'aborted' : end
}
