/** The deadlines of one attempt, and the one signal that ends its request. */
import type { After } from '../../tasks/after'

type DeadlineName = 'first_byte' | 'idle' | 'total'

/** The last part of a deadline, with a timer of its own. */
const LAST_PART_MS = 1_000

export class AttemptWatch {
  /** The deadline that ended the attempt, if one did. */
  expired: DeadlineName | null = null

  private readonly controller = new AbortController()
  private readonly cancelTotal: () => void
  private cancelSilence = () => {}

  /** Follows the call's signal, which has not aborted yet, until `end`. */
  constructor(
    private readonly callSignal: AbortSignal,
    private readonly after: After,
    totalMs: number,
  ) {
    callSignal.addEventListener('abort', this.abort, { once: true })
    this.cancelTotal = this.arm('total', totalMs)
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Allows that much silence from now on, in place of what was allowed before. */
  allowSilence(name: DeadlineName, ms: number): void {
    this.cancelSilence()
    this.cancelSilence = this.arm(name, ms)
  }

  /** The reply is over. Its connection gets that long to end too, and no deadline counts any more. */
  endWithin(ms: number): void {
    this.cancelSilence()
    this.cancelTotal()
    this.cancelSilence = this.after(ms, this.abort)
  }

  readonly abort = (): void => {
    this.controller.abort()
  }

  end(): void {
    this.cancelSilence()
    this.cancelTotal()
    this.callSignal.removeEventListener('abort', this.abort)
  }

  /** When the machine has slept, the last part begins as it wakes, and what has arrived meanwhile is read in it. */
  private arm(name: DeadlineName, ms: number): () => void {
    const expire = () => {
      this.expired ??= name
      this.abort()
    }
    if (ms <= LAST_PART_MS) return this.after(ms, expire)
    let cancel = this.after(ms - LAST_PART_MS, () => {
      cancel = this.after(LAST_PART_MS, expire)
    })
    return () => cancel()
  }
}
