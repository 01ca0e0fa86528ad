/** When a helper may be started again: a growing back-off, and a breaker for one that never says hello. */
import type { Supervision } from './supervision'

export class RestartPolicy {
  private failures = 0
  private nextStartAt = 0
  private missingHellos = 0
  private breakerUntil = 0

  constructor(private readonly supervision: Supervision) {}

  /** Why no helper may be started now, or null. */
  refusal(): 'circuitOpen' | 'restartBackoff' | null {
    const now = this.supervision.now()
    if (now < this.breakerUntil) return 'circuitOpen'
    this.breakerUntil = 0
    return now < this.nextStartAt ? 'restartBackoff' : null
  }

  noteHello(): void {
    this.missingHellos = 0
  }

  /** `count` is the number of good replies of the present run. */
  noteOkReply(count: number): void {
    if (count >= this.supervision.timing.resetAfterOk) this.failures = 0
  }

  noteMissingHello(): void {
    const { timing, now, log } = this.supervision
    this.missingHellos += 1
    if (this.missingHellos < timing.missingHelloLimit) return
    this.missingHellos = 0
    this.breakerUntil = now() + timing.breakerOpenMs
    log('breakerOpen', { untilMs: this.breakerUntil })
  }

  noteFailure(startedAt: number): void {
    const { timing, now, log } = this.supervision
    if (now() - startedAt >= timing.resetAliveMs) this.failures = 0
    this.failures += 1
    const delayMs =
      this.failures === 1 ? 0 : Math.min(timing.backoffMaxMs, timing.backoffBaseMs * 2 ** (this.failures - 2))
    this.nextStartAt = now() + delayMs
    log('backoff', { failures: this.failures, delayMs })
  }
}
