/** When a helper may be started again: a growing back-off, and a breaker for one that never says hello. */
import { Wait } from '../wait'
import type { Supervision } from './supervision'

export class RestartPolicy {
  private failures = 0
  private readonly restart = new Wait()
  private missingHellos = 0
  private readonly breaker = new Wait()

  constructor(private readonly supervision: Supervision) {}

  /** Why no helper may be started now, or null. */
  refusal(): 'circuitOpen' | 'restartBackoff' | null {
    const now = this.supervision.now()
    if (this.breaker.leftMs(now) > 0) return 'circuitOpen'
    return this.restart.leftMs(now) > 0 ? 'restartBackoff' : null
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
    this.breaker.begin(timing.breakerOpenMs, now())
    log('breakerOpen', { untilMs: now() + timing.breakerOpenMs })
  }

  noteFailure(startedAt: number): void {
    const { timing, now, log } = this.supervision
    if (now() - startedAt >= timing.resetAliveMs) this.failures = 0
    this.failures += 1
    const delayMs =
      this.failures === 1 ? 0 : Math.min(timing.backoffMaxMs, timing.backoffBaseMs * 2 ** (this.failures - 2))
    this.restart.begin(delayMs, now())
    log('backoff', { failures: this.failures, delayMs })
  }
}
