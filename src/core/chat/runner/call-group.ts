/** Seat calls that run side by side and end together. An answer that arrives may add further calls to its group. */
import { messageOf } from '../../../shared/basics/message-of'
import type { VersionState } from '../../../shared/question/version-state'
import { PHASE_ORDER, type SeatPhase, type SeatSlot } from '../../../shared/question/vocabulary'
import { REPEATED_CALL_MIN_MS } from './budget'
import type { PhaseCall, PhaseGroup, PhaseRunnerDeps, PhaseRunOptions } from './phase-call'
import { SeatCall } from './seat-call'
import type { LiveRow } from './timing-recorder'

/** What a group needs of the runner that waits for it. */
export type GroupRunner = {
  readonly deps: PhaseRunnerDeps
  readonly halted: () => boolean
  /** Whether the window has the time, and the version the money, for another call. */
  readonly mayStart: () => boolean
  /** Whether the group's own deadline has passed. */
  readonly isOverdue: () => boolean
  /** In milliseconds, until the group's own deadline or the window's cap. */
  readonly timeLeft: () => number
  /** Waits so long, or until the user writes on or stops. */
  readonly pause: (ms: number) => Promise<void>
  /** Numbers a new call of the slot, and gives the test of whether it is still the slot's newest. */
  readonly enrol: (slot: SeatSlot) => { readonly number: number; readonly isNewest: () => boolean }
}

export class CallGroup<Value> implements PhaseGroup<Value> {
  readonly results: Partial<Record<SeatSlot, Value>> = {}
  readonly #controller = new AbortController()
  /** A call stays here until its value has landed. */
  readonly #running = new Set<SeatCall<Value>>()
  readonly #tasks: Promise<void>[] = []
  #cutIn: SeatPhase | null = null
  #detached = false
  #onDetach = () => {}

  readonly whenDetached = new Promise<void>((resolve) => {
    this.#onDetach = resolve
  })

  constructor(
    private readonly runner: GroupRunner,
    private readonly version: VersionState,
    private readonly options: PhaseRunOptions<Value>,
  ) {}

  get signal(): AbortSignal {
    return this.#controller.signal
  }

  get isDetached(): boolean {
    return this.#detached
  }

  /** The earliest phase among the calls that ran when the group was aborted. */
  get cutPhase(): SeatPhase | null {
    return this.#cutIn
  }

  get runningRows(): LiveRow[] {
    return [...this.#running].map((call) => call.row)
  }

  /** Resolves when the calls have ended, and those that were added meanwhile. Never rejects. */
  run(calls: readonly PhaseCall<Value>[]): Promise<void> {
    for (const call of calls) this.#launch(call)
    return this.#allEnded()
  }

  spawn(call: PhaseCall<Value>): boolean {
    if (!this.#mayStart()) return false
    this.#launch(call)
    return true
  }

  abort(): void {
    if (this.signal.aborted) return
    // Read now: aborted calls are gone before the runner comes to ask.
    const phases = this.runningRows.map((row) => row.phase)
    this.#cutIn = PHASE_ORDER.find((phase) => phases.includes(phase)) ?? null
    this.#controller.abort()
    for (const call of this.#running) call.abort()
  }

  detachWhenAllowed(): void {
    if (this.signal.aborted || this.options.detach?.() !== true) return
    this.#detached = true
    this.#onDetach()
  }

  async #allEnded(): Promise<void> {
    // The loop also meets the tasks that are added while it waits.
    for (const task of this.#tasks) await task
  }

  #isWatched(): boolean {
    return !this.signal.aborted && !this.#detached && !this.runner.halted()
  }

  #mayStart(): boolean {
    return this.#isWatched() && this.runner.mayStart()
  }

  #launch(call: PhaseCall<Value>, isRepeated = false): void {
    const { deps } = this.runner
    const { slot } = call
    const seat = deps.seats[slot]
    // A listener of the event that an earlier launch emitted may have stopped the run.
    if (this.signal.aborted) return
    if (seat === undefined) {
      this.version.diagnostics.push({ code: 'seat_call_failed', slot, detail: `chat_seat_missing: ${slot}` })
      return
    }
    const seatCall = new SeatCall(deps, this.version, call, seat, {
      ...this.runner.enrol(slot),
      isWatched: () => this.#isWatched(),
      isLate: () => this.signal.aborted || (!this.#detached && this.runner.isOverdue()),
      isRepeated,
      mayRepeat: (waitMs) => !isRepeated && this.#mayRepeat(call, waitMs),
    })
    this.#running.add(seatCall)
    this.#tasks.push(this.#follow(seatCall, call))
  }

  #mayRepeat({ repeatsLater }: PhaseCall<Value>, waitMs: number): boolean {
    return this.#mayStart() && (!repeatsLater || this.runner.timeLeft() - waitMs >= REPEATED_CALL_MIN_MS)
  }

  async #repeat(failed: SeatCall<Value>, call: PhaseCall<Value>, waitMs: number): Promise<void> {
    if (waitMs > 0) {
      // The file still holds the most that the failed call could have cost. It would count if the application ended now.
      void this.runner.deps.saved?.()
      await this.runner.pause(waitMs)
    }
    const isRepeated = this.#mayRepeat(call, 0)
    // Nothing may come between the two, or the window would show the call as given up.
    failed.endFailed(isRepeated)
    if (isRepeated) this.#launch(call, true)
  }

  async #follow(seatCall: SeatCall<Value>, call: PhaseCall<Value>): Promise<void> {
    const { slot } = call
    try {
      const value = await seatCall.run()
      const { repeatAfterMs } = seatCall
      if (repeatAfterMs !== null) await this.#repeat(seatCall, call, repeatAfterMs)
      if (value === null) return
      this.results[slot] = value
      await this.options.after?.(slot, value, this, seatCall.identity)
    } catch (error) {
      this.version.diagnostics.push({ code: 'source_ledger_failed', slot, detail: messageOf(error) })
    } finally {
      this.#running.delete(seatCall)
      this.detachWhenAllowed()
    }
  }
}
