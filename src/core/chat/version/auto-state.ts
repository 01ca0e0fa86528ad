/** A version's record of what the automatic steps did for it. */
import type { AutoState, VersionState } from '../../../shared/question/version-state'
import type { SeatPhase } from '../../../shared/question/vocabulary'

/** From this many cuts of one phase on, the host lays out what the version has. */
export const FALLBACK_RUNG = 3

export function newAuto(now: number): AutoState {
  return { n: 0, rung: {}, changed: [], since: now, idle: 0 }
}

/** The version's record, made on first need. */
export function autoOf(version: VersionState, now: number): AutoState {
  version.auto ??= newAuto(now)
  return version.auto
}

/** How often a window of the version was cut in that phase. */
export function rungOf(version: VersionState, phase: SeatPhase): number {
  return version.auto?.rung[phase] ?? 0
}
