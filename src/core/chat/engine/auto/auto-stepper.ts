/** With automatic resume, a version that its window's cap cut goes on in a new window, and asks for less each time. */
import type { TimingReport } from '../../../../shared/question/timing'
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatPhase } from '../../../../shared/question/vocabulary'
import { assembleFallback } from '../../organise/fallback'
import { changedTokens } from '../../organise/time-rungs'
import { autoOf, FALLBACK_RUNG, rungOf } from '../../version/auto-state'
import type { RunningQuestion } from '../running-question'
import { refreshLayers } from '../steps/layout'

/** The pauses after the first, second and later windows in a row in which no call completed. */
const BACKOFF_MS: readonly number[] = Object.freeze([5_000, 15_000, 45_000, 120_000, 300_000])

export class AutoStepper {
  constructor(private readonly question: RunningQuestion) {}

  /** "again": the next window is open. "done": the host laid out the best that the version has. */
  async autoStep(state: VersionState): Promise<'again' | 'done' | 'stop'> {
    const { question } = this
    const { runner, registry } = question
    const phase = state.stoppedIn
    if (phase === null) return 'stop'
    const landed = landedSince(
      question.timing.report(),
      state.snapshot.questionVersion,
      runner.windowStartedAt,
    )
    const rung = recordCut(state, phase, landed, question.now())
    const auto = autoOf(state, question.now())

    const citable = registry.citable(state.snapshot.materials)
    const level = rung >= FALLBACK_RUNG ? assembleFallback(state, citable, question.voicesOf(state)) : null
    if (level !== null) {
      auto.level = level
      refreshLayers(question, state)
      return 'done'
    }

    question.tell(state, { type: 'auto_continued', phase, n: auto.n })
    const pause = backoffMs(auto.idle)
    if (pause > 0) await question.sleep(pause, runner.windowSignal)
    if (question.stopRequested) runner.userStop(state, phase)
    if (runner.halted()) return 'stop'
    this.openNextWindow(state)
    return 'again'
  }

  openNextWindow(state: VersionState): void {
    const { question } = this
    const { questionVersion } = state.snapshot
    question.timing.closeWindow(questionVersion)
    if (!question.seating.isPair) question.singleRestartVersion = questionVersion
    question.openWindow(state)
  }
}

/** Counts a cut of the window in that phase, and gives the phase's new rung. */
export function recordCut(state: VersionState, phase: SeatPhase, landed: boolean, now: number): number {
  const rung = rungOf(state, phase) + 1
  const auto = autoOf(state, now)
  auto.rung[phase] = rung
  auto.n += 1
  auto.idle = landed ? 0 : auto.idle + 1
  auto.changed = changedTokens(rung)
  return rung
}

/** Whether a call of the version completed that began at that time or later. */
export function landedSince(report: TimingReport, questionVersion: number, since: number): boolean {
  return report.phases.some(
    (row) => row.questionVersion === questionVersion && row.outcome === 'completed' && row.startedAt >= since,
  )
}

export function backoffMs(idle: number): number {
  return BACKOFF_MS[Math.min(idle, BACKOFF_MS.length) - 1] ?? 0
}
