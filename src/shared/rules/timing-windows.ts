/** Finds the time windows of a version, and the seat calls that belong to one. */
import type { PhaseRow, TimingReport, TimingWindow } from '../question/timing'

export function lastVersionWindow(report: TimingReport, questionVersion: number): TimingWindow | undefined {
  return report.windows.findLast((window) => window.questionVersion === questionVersion)
}

export function windowRows(report: TimingReport, window: TimingWindow): PhaseRow[] {
  return report.phases.filter(
    (row) =>
      row.questionVersion === window.questionVersion &&
      (row.windowStartedAt === undefined
        ? row.startedAt >= window.startedAt
        : row.windowStartedAt === window.startedAt),
  )
}
