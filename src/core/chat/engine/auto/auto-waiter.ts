/** With automatic resume, a version whose seats failed for a reason that time can heal waits, and then goes on. */
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatPhase, SeatSlot } from '../../../../shared/question/vocabulary'
import { chatSeatFailureCause, type SeatFailureCause } from '../../../../shared/seats/seat-failure-detail'
import { failureCauseOf } from '../../runner/seat-call'
import { autoOf } from '../../version/auto-state'
import type { RunningQuestion } from '../running-question'
import { type AutoStepper, landedSince } from './auto-stepper'
import type { ChatWaitGate, WaitKind, WaitRequest } from './wait-gate'

/** A reset that is said to lie further ahead is not believed. */
const RESET_HORIZON_MS = 40 * 86_400_000

const KIND_OF: Readonly<Partial<Record<SeatFailureCause, WaitKind>>> = Object.freeze({
  unreachable: 'network',
  signed_out: 'auth',
  cli_too_old: 'auth',
  quota: 'quota',
})
/** When the seats failed in different ways, the first of these is waited for. */
const KIND_ORDER: readonly WaitKind[] = Object.freeze(['network', 'auth', 'quota'])

type Wait = Pick<WaitRequest, 'kind' | 'slots' | 'resetsAt'>
/** "again": the next window is open. "none": there is nothing to wait for. */
type WaitResult = 'again' | 'stop' | 'none'

export class AutoWaiter {
  #tries = 0

  constructor(
    private readonly question: RunningQuestion,
    private readonly stepper: AutoStepper,
    private readonly gate: ChatWaitGate,
  ) {}

  /** `before` are the diagnostics that the version had when the failed run began. */
  async afterFailure(version: VersionState, before: ReadonlySet<Diagnostic>): Promise<WaitResult> {
    const { timing, runner, now } = this.question
    const added = version.diagnostics.filter((diagnostic) => !before.has(diagnostic))
    const wait = waitFor(added, now())
    if (wait === null) return 'none'
    if (landedSince(timing.report(), version.snapshot.questionVersion, runner.windowStartedAt))
      this.#tries = 0
    return this.#hold(version, wait, this.#tries++)
  }

  /** A version that was saved while it waited waits again before it runs. */
  async afterRestart(version: VersionState): Promise<WaitResult> {
    const saved = version.auto?.waiting
    const slots = saved?.slots.filter((slot) => this.question.seating.slots.includes(slot)) ?? []
    if (saved === undefined || slots.length === 0) return 'none'
    this.#tries = Math.max(this.#tries, 1)
    const { kind, resetsAt } = saved
    return this.#hold(version, { kind, slots, ...(resetsAt === undefined ? {} : { resetsAt }) }, 0)
  }

  async #hold(version: VersionState, wait: Wait, tries: number): Promise<WaitResult> {
    const { question } = this
    const end = await this.#waitAtGate(version, wait, tries)
    if (end === 'clear' && !question.runner.halted()) {
      delete version.auto?.waiting
      this.stepper.openNextWindow(version)
      return 'again'
    }
    if (question.stopRequested) question.runner.userStop(version, this.#failedPhase(version))
    // A wait that the user did not end stays on the version, so that the next start waits again.
    if (version.auto?.userStopped === true || question.waitingMessage !== null) delete version.auto?.waiting
    return 'stop'
  }

  async #waitAtGate(version: VersionState, wait: Wait, tries: number): Promise<'clear' | 'aborted'> {
    const { question } = this
    const { seating, runner } = question
    if (runner.windowSignal.aborted) return 'aborted'

    const auto = autoOf(version, question.now())
    let recorded = { ...wait, since: auto.waiting?.since ?? question.now() }
    const announce = (kind: WaitKind) => {
      recorded = { ...recorded, kind }
      auto.waiting = recorded
      question.tell(version, { type: 'auto_waiting', kind })
    }
    announce(wait.kind)

    const vendorsOf = (slots: readonly SeatSlot[]) => [
      ...new Set(slots.map((slot) => seating.vendorOf(slot))),
    ]
    const others = vendorsOf(seating.slots.filter((slot) => !wait.slots.includes(slot)))
    const request = { ...wait, vendors: vendorsOf(wait.slots), others, tries }
    return this.gate.wait(request, runner.windowSignal, (kind) => {
      if (auto.waiting === recorded && kind !== recorded.kind) announce(kind)
    })
  }

  #failedPhase({ snapshot }: VersionState): SeatPhase {
    const rows = this.question.timing
      .report()
      .phases.filter((row) => row.questionVersion === snapshot.questionVersion)
    return (rows.findLast((row) => row.outcome === 'failed') ?? rows.at(-1))?.phase ?? 'initial'
  }
}

/** What the newest failure of each seat waits for; null when there is one that time cannot heal. */
function waitFor(diagnostics: readonly Diagnostic[], now: number): Wait | null {
  const newest = new Map<SeatSlot, string>()
  for (const { code, slot, detail } of diagnostics) {
    if (code === 'seat_call_failed' && slot !== null) newest.set(slot, detail)
  }
  const failures = [...newest].map(([slot, detail]) => ({
    slot,
    detail,
    kind: KIND_OF[failureCauseOf(detail)],
  }))
  const kind = KIND_ORDER.find((each) => failures.some((failure) => failure.kind === each))
  if (kind === undefined || failures.some((failure) => failure.kind === undefined)) return null

  const waiting = failures.filter((failure) => failure.kind === kind)
  const resets = waiting.flatMap(({ detail }) => resetsOf(detail, now) ?? [])
  const hasEnd = kind === 'quota' && resets.length === waiting.length
  return {
    kind,
    slots: waiting.map(({ slot }) => slot),
    ...(hasEnd ? { resetsAt: Math.min(...resets) } : {}),
  }
}

/** When the quota that a failure tells of allows calls again. */
export function resetsOf(detail: string, now: number): number | null {
  const resetsAt = chatSeatFailureCause(detail)?.resetsAt
  return resetsAt !== undefined && resetsAt <= now + RESET_HORIZON_MS ? resetsAt : null
}
