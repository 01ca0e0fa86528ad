/** A clock that only the test moves on. It begins later than any window opens, so that nothing was written before that. */
import type { After } from '../../src/core/tasks/after'
import { Signal } from './gate'

type Timer = { readonly at: number; readonly ms: number; readonly action: () => void }

export class HandClock {
  private time: number
  private timers: readonly Timer[] = []
  private watched: { readonly ms: number; readonly armed: Signal }[] = []

  constructor(start = 4_000_000_000_000) {
    this.time = start
  }

  readonly now = (): number => this.time

  readonly after: After = (ms, action) => {
    const timer = { at: this.time + ms, ms, action }
    this.timers = [...this.timers, timer]
    for (const watch of this.watched) if (watch.ms === ms) watch.armed.give()
    return () => {
      this.timers = this.timers.filter((each) => each !== timer)
    }
  }

  /** Resolves once a timer of exactly that length is running. */
  armed(ms: number): Promise<void> {
    const armed = new Signal()
    if (this.timers.some((timer) => timer.ms === ms)) armed.give()
    this.watched.push({ ms, armed })
    return armed.given
  }

  /** The machine sleeps for that long: what becomes due meanwhile runs as it wakes. */
  sleep(ms: number): void {
    this.time += ms
    this.advance(0)
  }

  /** Moves on by that much, and runs on its way what has become due, in order. */
  advance(ms: number): void {
    const end = this.time + ms
    for (;;) {
      const due = this.timers.filter((timer) => timer.at <= end).sort((a, b) => a.at - b.at)[0]
      if (due === undefined) break
      this.timers = this.timers.filter((timer) => timer !== due)
      this.time = Math.max(this.time, due.at)
      due.action()
    }
    this.time = end
  }
}
