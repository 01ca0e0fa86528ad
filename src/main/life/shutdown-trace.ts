/** Times the steps of the shutdown, so that the log tells which one held it up. */
import { setImmediate as laterTurn } from 'node:timers/promises'

type SettledStep = { readonly step: string; readonly ms: number; readonly failed?: true }

type ShutdownSummary = {
  readonly totalMs: number
  /** In the order in which they ended. */
  readonly steps: readonly SettledStep[]
  readonly unfinished: readonly { readonly step: string; readonly ms: number }[]
}

export class ShutdownTrace {
  private readonly startedAt: number
  private readonly settled: SettledStep[] = []
  private readonly open = new Map<string, number>()

  constructor(private readonly now: () => number = Date.now) {
    this.startedAt = now()
  }

  /** Runs the work on a later turn of the event loop, so that a synchronous throw fails this step too. */
  async run<Result>(step: string, work: () => Result | Promise<Result>): Promise<Result> {
    const startedAt = this.now()
    this.open.set(step, startedAt)
    const settle = (outcome: { failed?: true }) => {
      this.open.delete(step)
      this.settled.push({ step, ms: this.now() - startedAt, ...outcome })
    }
    try {
      await laterTurn()
      const result = await work()
      settle({})
      return result
    } catch (error) {
      settle({ failed: true })
      throw error
    }
  }

  /** Adds a step that the caller timed. */
  mark(step: string, ms: number): void {
    this.settled.push({ step, ms })
  }

  summary(): ShutdownSummary {
    const now = this.now()
    return {
      totalMs: now - this.startedAt,
      steps: [...this.settled],
      unfinished: [...this.open].map(([step, startedAt]) => ({ step, ms: now - startedAt })),
    }
  }
}
