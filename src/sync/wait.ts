/** A wait by the wall clock. The clock may be set meanwhile, and still no wait lasts longer than it was set for. */
export class Wait {
  private ms = 0
  private since = 0

  begin(ms: number, nowMs: number): void {
    this.ms = ms
    this.since = nowMs
  }

  end(): void {
    this.ms = 0
  }

  /** Zero once it is over. */
  leftMs(nowMs: number): number {
    // The clock was set back: how long the wait has lasted is unknown, so it begins again.
    if (nowMs < this.since) this.since = nowMs
    return Math.max(0, this.since + this.ms - nowMs)
  }
}
