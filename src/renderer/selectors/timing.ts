/**
 * How long a version, its windows and its phases took, in milliseconds. Nobody knows when a call ended that the
 * application's end cut off, so such time is left out rather than guessed.
 */
import { sumOrNull } from '../../shared/basics/sum-of'
import type { PhaseRow, TimingReport, TimingWindow } from '../../shared/question/timing'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import type { SeatPhase } from '../../shared/question/vocabulary'
import { lastVersionWindow, windowRows } from '../../shared/rules/timing-windows'
import { isRunningVersion, phasesOf } from './version'

export type VersionTotal = {
  /** Null when no window could be counted. */
  readonly ms: number | null
  readonly windows: number
  /** Some window was left out. */
  readonly partial: boolean
}

type Interval = { readonly startedAt: number; readonly endedAt: number }

export function phaseElapsedMs(row: PhaseRow, now?: number): number | null {
  if (cutByRestart(row)) return null
  const end = row.endedAt ?? (row.outcome === 'running' ? now : undefined)
  return end === undefined ? null : since(row, end)
}

/** The time of the version's last window. */
export function versionWindowElapsedMs(
  report: TimingReport,
  questionVersion: number,
  now?: number,
): number | null {
  const window = lastVersionWindow(report, questionVersion)
  if (window === undefined) return null
  if (window.finalStableAt !== null) return since(window, window.finalStableAt)
  const rows = windowRows(report, window)
  if (rows.some(cutByRestart)) return null
  if (now !== undefined) return since(window, now)
  const ends = rows.flatMap((row) => row.endedAt ?? [])
  return ends.length === 0 ? null : since(window, Math.max(...ends))
}

/** The union of the version's windows, each up to its close; only the last one where they do not join up. */
export function versionTimeMs(view: QuestionView, index: number, now: number): number | null {
  const version = view.versions[index]
  if (version === undefined) return null
  const windows = windowsOf(view, version)
  const rows = phasesOf(view, version)
  const clock = isRunningVersion(view, version) ? now : undefined

  const disjointed =
    windows.some((window) => window.resumedAfterRestart) ||
    windows.slice(0, -1).some((window) => closeOf(window) === null) ||
    rows.some(cutByRestart)
  if (disjointed) return versionWindowElapsedMs(view.timing, version.snapshot.questionVersion, clock)
  if (windows.length === 0) return null

  // Only the last window can still be open here.
  return intervalTimeMs(
    windows.map((window) => ({
      startedAt: window.startedAt,
      endedAt: closeOf(window) ?? clock ?? lastActivity(window, rows),
    })),
  )
}

/** The sum of the version's windows, each up to the moment at which its answer stood. */
export function versionTotal(view: QuestionView, index: number, now: number): VersionTotal {
  const version = view.versions[index]
  const windows = version === undefined ? [] : windowsOf(view, version)
  const liveWindow = isRunningVersion(view, version) ? windows.at(-1) : undefined
  const lengths = windows.flatMap((window) => {
    const rows = windowRows(view.timing, window)
    if (rows.some(cutByRestart)) return []
    const end =
      window.finalStableAt ?? window.endedAt ?? (window === liveWindow ? now : lastActivity(window, rows))
    return since(window, end)
  })
  return {
    ms: sumOrNull(lengths),
    windows: windows.length,
    partial: lengths.length < windows.length,
  }
}

/** The ended calls of one phase, as far as they lie within the version's windows. */
export function phaseTimeMs(view: QuestionView, version: VersionState, phase: SeatPhase): number {
  const calls = phasesOf(view, version)
    .filter((row) => row.phase === phase)
    .map(({ startedAt, endedAt }) => ({ startedAt, endedAt: endedAt ?? startedAt }))
  const windows = windowsOf(view, version)
  if (windows.length === 0) return intervalTimeMs(calls)
  return intervalTimeMs(
    windows.flatMap((window) =>
      calls.map((call) => ({
        startedAt: Math.max(call.startedAt, window.startedAt),
        endedAt: Math.min(call.endedAt, closeOf(window) ?? call.endedAt),
      })),
    ),
  )
}

/** The length of the intervals' union. */
export function intervalTimeMs(intervals: readonly Interval[]): number {
  let total = 0
  let coveredUntil = Number.NEGATIVE_INFINITY
  for (const { startedAt, endedAt } of intervals.toSorted((a, b) => a.startedAt - b.startedAt)) {
    total += Math.max(0, endedAt - Math.max(startedAt, coveredUntil))
    coveredUntil = Math.max(coveredUntil, endedAt)
  }
  return total
}

/** The phases that ran side by side with another, in the order in which they first occur. */
export function parallelPhases(view: QuestionView, version: VersionState): SeatPhase[] {
  const rows = phasesOf(view, version)
  const startsBeforeEnd = (a: PhaseRow, b: PhaseRow) => b.endedAt === null || a.startedAt < b.endedAt
  const overlapping = rows.filter((a) =>
    rows.some((b) => a.phase !== b.phase && startsBeforeEnd(a, b) && startsBeforeEnd(b, a)),
  )
  const phases = new Set(rows.map((row) => row.phase))
  return [...phases].filter((phase) => overlapping.some((row) => row.phase === phase))
}

/** Whether the application's end cut off one of the version's calls. */
export function wasCutByRestart(view: QuestionView, version: VersionState): boolean {
  return phasesOf(view, version).some(cutByRestart)
}

/** Whether the text was organised before a stop: the user has read it, and goes on reading it while it is reviewed. */
export function wasOrganisedBefore({ timing }: QuestionView, { snapshot }: VersionState): boolean {
  const window = lastVersionWindow(timing, snapshot.questionVersion)
  return window !== undefined && windowRows(timing, window).every(({ phase }) => phase !== 'organize')
}

function windowsOf(view: QuestionView, version: VersionState): TimingWindow[] {
  return view.timing.windows.filter((window) => window.questionVersion === version.snapshot.questionVersion)
}

function closeOf(window: TimingWindow): number | null {
  return window.endedAt ?? window.finalStableAt
}

function lastActivity(window: TimingWindow, rows: readonly PhaseRow[]): number {
  return Math.max(window.startedAt, ...rows.map((row) => row.endedAt ?? row.startedAt))
}

export function cutByRestart(row: PhaseRow): boolean {
  return row.endedBy === 'app_restarted'
}

function since(span: { readonly startedAt: number }, end: number): number {
  return Math.max(0, end - span.startedAt)
}
