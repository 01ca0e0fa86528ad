/** When the host works: the one timer of its cycles, and the work that its stop has to wait for. */
import { type After, afterMsInBackground } from '../../core/tasks/after'
import type { Steps } from '../../core/tasks/steps'

/** A timer that is set for longer fires at once, and the cloud may ask for any wait. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

const afterAtMostLongest: After = (ms, action) => afterMsInBackground(Math.min(ms, LONGEST_TIMER_MS), action)

export class CycleTimer {
  private armed: { readonly dueAt: number; readonly cancel: () => void } | null = null

  constructor(
    private readonly run: () => void,
    private readonly nowMs: () => number,
    private readonly after: After = afterAtMostLongest,
  ) {}

  /** Never delays a run that is due earlier. */
  within(ms: number): void {
    const dueAt = this.nowMs() + ms
    if (this.armed !== null && this.armed.dueAt <= dueAt) return
    this.cancel()
    const cancel = this.after(ms, () => {
      this.armed = null
      this.run()
    })
    this.armed = { dueAt, cancel }
  }

  cancel(): void {
    this.armed?.cancel()
    this.armed = null
  }
}

export class WorkSet {
  private readonly running = new Set<Promise<unknown>>()

  /** The caller still gets the job's own result or error. */
  begin<Result>(job: Promise<Result>): Promise<Result> {
    const end = () => this.running.delete(job)
    this.running.add(job)
    job.then(end, end)
    return job
  }

  /** Waits for work that is begun meanwhile too. */
  async drained(): Promise<void> {
    while (this.running.size > 0) await Promise.allSettled(this.running)
  }
}

/** Gives the steps up as soon as `stopped` says so, and then answers null. */
export function* until<Result>(stopped: () => boolean, steps: Steps<Result>): Steps<Result | null> {
  while (!stopped()) {
    const step = steps.next()
    if (step.done) return step.value
    yield
  }
  return null
}
