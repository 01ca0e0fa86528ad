/** The run record of a view: what the timing report says about the current version. */
import type { PhaseRow, TimingReport, TimingWindow } from '../../../../shared/question/timing'
import type { QuestionRun } from '../../../../shared/question/view'
import { isAnswerPhase, SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { lastVersionWindow, windowRows } from '../../../../shared/rules/timing-windows'

export type RunFacts = Pick<QuestionRun, 'status' | 'offers' | 'questionVersion' | 'resumable'>

export function runView(facts: RunFacts, timing: TimingReport): QuestionRun {
  const rows = timing.phases.filter((row) => row.questionVersion === facts.questionVersion)
  const window = lastVersionWindow(timing, facts.questionVersion)
  const running = facts.status === 'running'
  const landedAt = landingTimes(rows)
  return {
    status: facts.status,
    questionVersion: facts.questionVersion,
    phase: running ? (rows.find((row) => row.outcome === 'running')?.phase ?? null) : null,
    offers: facts.offers,
    startedAt: window?.startedAt ?? null,
    endedAt: running || window === undefined ? null : endOf(window, windowRows(timing, window)),
    firstLanded: firstToLand(landedAt),
    landedAt,
    resumable: facts.resumable,
  }
}

export function lastEnded(rows: readonly PhaseRow[]): number | null {
  const ends = rows.flatMap((row) => row.endedAt ?? [])
  return ends.length === 0 ? null : Math.max(...ends)
}

function endOf(window: TimingWindow, rows: readonly PhaseRow[]): number | null {
  if (window.finalStableAt !== null) return window.finalStableAt
  // Nobody saw the end of a call that a restart cut.
  return rows.some((row) => row.endedBy === 'app_restarted') ? null : lastEnded(rows)
}

/** Of each seat, the end of its first completed answer in the order of the rows. */
function landingTimes(rows: readonly PhaseRow[]): QuestionRun['landedAt'] {
  const landedAt: Partial<Record<SeatSlot, number>> = {}
  for (const { slot, phase, outcome, endedAt } of rows) {
    if (isAnswerPhase(phase) && outcome === 'completed' && endedAt !== null) landedAt[slot] ??= endedAt
  }
  return landedAt
}

function firstToLand(landedAt: QuestionRun['landedAt']): SeatSlot | null {
  const earliest = Math.min(...Object.values(landedAt))
  return SEAT_SLOTS.find((slot) => landedAt[slot] === earliest) ?? null
}
