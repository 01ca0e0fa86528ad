/**
 * Runs the seat calls and the waits of a version inside its time window, and writes on the version what cut
 * them: the window's cap, the user's stop, or the dollar line.
 */
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { InterjectionMode, SeatPhase, SeatSlot } from '../../../shared/question/vocabulary'
import type { SpendLimit } from '../../pricing/spend-limit'
import { hardCapOf } from './budget'
import { CallGroup, type GroupRunner } from './call-group'
import type {
  GroupTerms,
  OnReply,
  PhaseCall,
  PhaseRunnerDeps,
  PhaseRunOptions,
  PhaseRunResult,
} from './phase-call'
import { settledWithin } from './waiting'

/** How long a cut group is given to end its rows. */
const ABORT_GRACE_MS = 200

/** A deadline that is noticed so late has passed while the machine slept. */
const SLEPT_MS = 5_000
/** How long the replies that came during such a sleep get to be read, before the calls are cut. */
const WAKING_MS = 1_000

const CONFIRMATION_CUT: Diagnostic = Object.freeze({
  code: 'source_confirm_soft_deadline',
  slot: null,
  detail: 'optional confirmation retained original answer',
})

type Terms = GroupTerms & { readonly firstPhase: SeatPhase }

type Controls = Pick<CallGroup<unknown>, 'abort' | 'detachWhenAllowed' | 'isDetached' | 'runningRows'>

export class PhaseRunner {
  readonly #deps: PhaseRunnerDeps
  #windowStartedAt = 0
  #window = new AbortController()
  /** The groups that a step waits for. */
  readonly #inflight = new Map<Controls, Terms>()
  /** The groups that finish by themselves: for a superseded version, or since no step needs them. */
  readonly #detached = new Map<Controls, { readonly isNeeded: boolean }>()
  /** By version, the end of all its groups so far. */
  readonly #ends = new WeakMap<VersionState, Promise<unknown>>()
  readonly #latestCalls = new Map<SeatSlot, number>()
  #calls = 0

  constructor(deps: PhaseRunnerDeps) {
    this.#deps = deps
  }

  openWindow(): void {
    this.#windowStartedAt = this.#deps.now()
    this.#window = new AbortController()
  }

  get windowStartedAt(): number {
    return this.#windowStartedAt
  }

  /** Aborts on any user message or stop. Each window has its own. */
  get windowSignal(): AbortSignal {
    return this.#window.signal
  }

  /** Negative once the window's cap has passed. */
  remainingMs(): number {
    return this.#windowStartedAt + hardCapOf(this.#deps.budget) - this.#deps.now()
  }

  /** Whether a seat that can search the web has answered. The pages that it opened there are reported as no search. */
  hasReadWeb(): boolean {
    const { phases } = this.#deps.timing.report()
    return phases.some(
      ({ outcome, identity }) => outcome === 'completed' && identity?.access?.web === 'read_only_search',
    )
  }

  /** The version's calls so far, those from before a restart included. */
  callsOf({ snapshot: { questionVersion } }: VersionState): readonly PhaseRow[] {
    return this.#deps.timing.report().phases.filter((row) => row.questionVersion === questionVersion)
  }

  deadlineAfter(ms: number): number {
    return this.#deps.now() + ms
  }

  inFlight(): boolean {
    return this.#inflight.size > 0
  }

  halted(): boolean {
    return this.#deps.interjected() || this.#deps.stopped()
  }

  /**
   * A user message ends every wait.
   * - A soft one lets calls finish that the version needs, or that may finish by themselves.
   * - A hard one leaves only the checks of a draft that was read: they delay nothing, and would have to be paid for once
   *   more.
   */
  interrupt(mode: InterjectionMode): void {
    const isHard = mode === 'hard'
    this.#window.abort()
    for (const [group, { isNeeded }] of this.#inflight) {
      group.detachWhenAllowed()
      if (!group.isDetached && (isHard || !isNeeded)) this.#cut(group)
    }
    for (const [group, { isNeeded }] of this.#detached) if (isHard && !isNeeded) this.#cut(group)
  }

  stop(): void {
    this.#window.abort()
    this.#deps.timing.abortRunning()
    for (const group of [...this.#inflight.keys(), ...this.#detached.keys()]) group.abort()
  }

  #cut(group: Controls): void {
    this.#deps.timing.abortRunning(group.runningRows)
    group.abort()
  }

  /** Runs the calls side by side. A seat's failure is noted on the version and never thrown. */
  async run<Value>(
    version: VersionState,
    calls: readonly PhaseCall<Value>[],
    options: PhaseRunOptions<Value> | OnReply<Value> = {},
    given: GroupTerms = { isNeeded: true },
  ): Promise<PhaseRunResult<Value>> {
    const [first] = calls
    if (first === undefined) return { results: {}, interrupted: false }
    const terms: Terms = { ...given, firstPhase: first.phase }
    if (!this.#admit(version, terms)) return { results: {}, interrupted: true }

    const runner = this.#runnerFor(version, given.deadline)
    const group = new CallGroup(runner, version, typeof options === 'function' ? { after: options } : options)
    this.#inflight.set(group, terms)
    try {
      const interrupted = await this.#watch(version, group, this.#endOf(version, group.run(calls)), terms)
      return { results: group.results, interrupted }
    } catch (fault) {
      // One call could not be launched; nobody would be left to stop those before it.
      group.abort()
      throw fault
    } finally {
      this.#inflight.delete(group)
    }
  }

  /**
   * Runs a call that no step waits for. Neither the end of its window nor a soft message cuts it or keeps it from starting.
   * Without `after`, the version can do without the call, and a hard message cuts it. Null when the call may not start or
   * gives nothing.
   */
  async runAside<Value>(
    version: VersionState,
    call: PhaseCall<Value>,
    after?: OnReply<Value>,
  ): Promise<Value | null> {
    const runner = { ...this.#runnerFor(version), halted: this.#deps.stopped }
    const group = new CallGroup<Value>(runner, version, { detach: () => true, ...(after && { after }) })
    this.#detached.set(group, { isNeeded: after !== undefined })
    group.spawn(call)
    group.detachWhenAllowed()
    await this.#endOf(version, group.run([]))
    this.#detached.delete(group)
    return group.results[call.slot] ?? null
  }

  /** Resolves when none of the version's calls is under way any more, and all that they brought has been entered. */
  async ended(version: VersionState): Promise<void> {
    for (let end: unknown = null; end !== this.#ends.get(version); ) {
      end = this.#ends.get(version)
      await end
    }
  }

  #endOf(version: VersionState, work: Promise<void>): Promise<void> {
    this.#ends.set(version, Promise.all([this.#ends.get(version), work]))
    return work
  }

  /** Waits for the version's pages. False when the window ended first, or the run was halted. */
  async settle(
    version: VersionState,
    pending: readonly Promise<unknown>[],
    phase: SeatPhase,
  ): Promise<boolean> {
    if (pending.length === 0) return !this.halted()
    if (!this.#mayWait()) return false
    if (this.remainingMs() <= 0) {
      this.boundary(version, phase)
      return false
    }
    this.#deps.emit({ type: 'sources_settling', pending: pending.length, ...this.#stamp(version) })
    const end = await this.#within(Promise.allSettled(pending), this.remainingMs())
    if (end === 'deadline') this.boundary(version, phase)
    if (end === 'aborted' && this.#deps.stopped()) this.userStop(version, phase)
    return end === 'settled' && !this.halted()
  }

  /** Waits a while for pages, or for other work, that the version can do without. False when the run was halted. */
  async settleOptional(pending: readonly Promise<unknown>[], longestMs: number): Promise<boolean> {
    if (!this.#mayWait()) return false
    const ms = Math.max(0, Math.min(longestMs, this.remainingMs() - 1))
    return (await this.#within(Promise.allSettled(pending), ms)) !== 'aborted' && !this.halted()
  }

  /** The work's value; null when it fails, is not done by the deadline, or the run is halted first. */
  async optionalWork<Value>(work: () => Promise<Value>, deadline: number): Promise<Value | null> {
    const ms = deadline - this.#deps.now()
    if (!this.#mayWait() || ms <= 0) return null
    const value = work().catch(() => null)
    return (await this.#within(value, ms)) === 'settled' ? value : null
  }

  boundary(version: VersionState, phase: SeatPhase): void {
    version.stoppedIn = phase
    version.stoppedBy = 'boundary'
    this.#deps.emit({ type: 'boundary_reached', phase, ...this.#stamp(version) })
  }

  userStop(version: VersionState, phase: SeatPhase): void {
    version.stoppedIn = phase
    version.stoppedBy = 'user'
  }

  spendStop(version: VersionState, phase: SeatPhase, limit: Extract<SpendLimit, { kind: 'usd' }>): void {
    const { slot, spent, cap, next, metering } = limit
    version.stoppedIn = phase
    version.stoppedBy = 'spend'
    version.spendHold = {
      slot,
      spentUsd: spent,
      capUsd: cap,
      nextUsd: next,
      ...(metering === undefined ? {} : { metering }),
    }
    this.#deps.emit({ type: 'boundary_reached', phase, cause: 'spend', ...this.#stamp(version) })
  }

  /** Holds the version where its dollar line is reached, until the user decides. Answers whether it is. */
  holdAtLine(version: VersionState, phase: SeatPhase): boolean {
    const limit = this.#deps.limitHit?.(version) ?? null
    if (limit?.kind !== 'usd') return false
    this.spendStop(version, phase, limit)
    return true
  }

  /** Whether a group may start. When it may not, the version is told why. */
  #admit(version: VersionState, terms: Terms): boolean {
    const { isNeeded, firstPhase } = terms
    if (this.#deps.interjected()) return false
    if (this.#deps.stopped()) {
      this.userStop(version, firstPhase)
      return false
    }
    if (this.#timeLeft(terms) <= 0) {
      if (isNeeded) this.#noteDeadline(version, terms, firstPhase)
      return false
    }
    const limit = this.#deps.limitHit?.(version) ?? null
    if (limit === null) return true
    if (isNeeded && limit.kind === 'usd') this.spendStop(version, firstPhase, limit)
    else if (isNeeded) this.boundary(version, firstPhase)
    return false
  }

  /** Waits for the group until it ends, detaches or is cut. Answers whether it was interrupted. */
  async #watch<Value>(
    version: VersionState,
    group: CallGroup<Value>,
    work: Promise<void>,
    terms: Terms,
  ): Promise<boolean> {
    const { sleep } = this.#deps
    const over = Promise.race([work, group.whenDetached])
    let end = await settledWithin(over, this.#timeLeft(terms), group.signal, sleep)
    if (end === 'deadline' && this.#timeLeft(terms) < -SLEPT_MS)
      end = await settledWithin(over, WAKING_MS, group.signal, sleep)

    if (!group.signal.aborted && group.isDetached) {
      this.#detached.set(group, { isNeeded: true })
      void work.then(() => this.#detached.delete(group))
      return true
    }
    if (!group.signal.aborted && end === 'settled') return false

    this.#cut(group)
    await settledWithin(work, ABORT_GRACE_MS, null, sleep)
    const phase = group.cutPhase ?? terms.firstPhase
    if (end === 'deadline') this.#noteDeadline(version, terms, phase)
    else if (this.#deps.stopped()) this.userStop(version, phase)
    return true
  }

  #noteDeadline(version: VersionState, terms: Terms, phase: SeatPhase): void {
    const { deadline = Number.POSITIVE_INFINITY, softCut = CONFIRMATION_CUT } = terms
    // A timer may fire a millisecond before the clock shows its time, so the two ends are compared as well.
    const windowEnd = this.#windowStartedAt + hardCapOf(this.#deps.budget)
    const isWindowOver = windowEnd <= Math.max(deadline, this.#deps.now())
    if (terms.isNeeded && isWindowOver) this.boundary(version, phase)
    else version.diagnostics.push({ ...softCut })
  }

  #timeLeft({ deadline = Number.POSITIVE_INFINITY }: Pick<Terms, 'deadline'>): number {
    return Math.min(this.remainingMs(), deadline - this.#deps.now())
  }

  #runnerFor(version: VersionState, deadline = Number.POSITIVE_INFINITY): GroupRunner {
    const deps = this.#deps
    const window = this.windowSignal
    return {
      deps,
      halted: () => this.halted(),
      mayStart: () => this.remainingMs() > 0 && (deps.limitHit?.(version) ?? null) === null,
      isOverdue: () => deps.now() > deadline,
      timeLeft: () => this.#timeLeft({ deadline }),
      pause: (ms) => deps.sleep(ms, window),
      enrol: (slot) => {
        this.#calls += 1
        const number = this.#calls
        this.#latestCalls.set(slot, number)
        const isOpen = () => window === this.windowSignal && !window.aborted
        return { number, isNewest: () => isOpen() && this.#latestCalls.get(slot) === number }
      },
    }
  }

  #mayWait(): boolean {
    return !this.halted() && !this.windowSignal.aborted
  }

  #within(work: Promise<unknown>, ms: number) {
    return settledWithin(work, ms, this.windowSignal, this.#deps.sleep)
  }

  #stamp(version: VersionState) {
    return { questionVersion: version.snapshot.questionVersion, at: this.#deps.now() }
  }
}
