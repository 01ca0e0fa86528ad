/** The deadlines of one attempt, and the one signal that ends its request. */
import type { After } from '../../tasks/after'

type DeadlineName = 'first_byte' | 'idle' | 'total'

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

  readonly abort = (): void => {
    this.controller.abort()
  }

  end(): void {
    this.cancelSilence()
    this.cancelTotal()
    this.callSignal.removeEventListener('abort', this.abort)
  }

  private arm(name: DeadlineName, ms: number): () => void {
    return this.after(ms, () => {
      this.expired ??= name
      this.abort()
    })
  }
}
