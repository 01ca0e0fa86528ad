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
  async autoStep(version: VersionState): Promise<'again' | 'done' | 'stop'> {
    const { question } = this
    const { runner, registry } = question
    const phase = version.stoppedIn
    if (phase === null) return 'stop'
    const landed = landedSince(
      question.timing.report(),
      version.snapshot.questionVersion,
      runner.windowStartedAt,
    )
    const rung = recordCut(version, phase, landed, question.now())
    const auto = autoOf(version, question.now())

    const citable = registry.citable(version.snapshot.materials)
    const level =
      rung >= FALLBACK_RUNG ? assembleFallback(version, citable, question.voicesOf(version)) : null
    if (level !== null) {
      auto.level = level
      refreshLayers(question, version)
      return 'done'
    }

    question.tell(version, { type: 'auto_continued', phase, n: auto.n })
    const pause = backoffMs(auto.idle)
    if (pause > 0) await question.sleep(pause, runner.windowSignal)
    if (question.stopRequested) runner.userStop(version, phase)
    if (runner.halted()) return 'stop'
    this.openNextWindow(version)
    return 'again'
  }

  openNextWindow(version: VersionState): void {
    const { question } = this
    const { questionVersion } = version.snapshot
    question.timing.closeWindow(questionVersion)
    if (!question.seating.isPair) question.singleRestartVersion = questionVersion
    question.openWindow(version)
  }
}

/** Counts a cut of the window in that phase, and gives the phase's new rung. */
export function recordCut(version: VersionState, phase: SeatPhase, landed: boolean, now: number): number {
  const rung = rungOf(version, phase) + 1
  const auto = autoOf(version, now)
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
