/**
 * What the deep organiser knows of earlier attempts. It is read back from the version's diagnostics, so a later
 * window, or a version restored from disk, goes on with the same knowledge.
 */
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { failureCauseOf } from '../../runner/seat-call'

const UNUSABLE_REPLY_CODES: readonly string[] = Object.freeze([
  'reply_invalid',
  'reply_empty',
  'reply_non_json',
  'reply_cut',
])

export function hasNoted(version: VersionState, code: string): boolean {
  return version.diagnostics.some((diagnostic) => diagnostic.code === code)
}

/** Why the slot's latest failed call failed, of those noted from `start` on; undefined when none did. */
export function lastFailureCause(version: VersionState, slot: SeatSlot, start: number): string | undefined {
  const failure = version.diagnostics
    .slice(start)
    .findLast((entry) => entry.code === 'seat_call_failed' && entry.slot === slot)
  return failure && failureCauseOf(failure.detail)
}

/** Whether a seat, from `start` on, declined to write or wrote until its own deadline. It would do so again. */
export function hadItsTry({ diagnostics }: VersionState, start: number): boolean {
  return diagnostics
    .slice(start)
    .some(
      ({ code, detail }) =>
        code === 'organizer_attempt_cut' ||
        (code === 'seat_call_failed' && failureCauseOf(detail) === 'refused'),
    )
}

/** How many of the slot's replies could not be read. */
export function unusableBy(version: VersionState, slot: SeatSlot): number {
  return version.diagnostics.filter(
    (entry) => entry.slot === slot && UNUSABLE_REPLY_CODES.includes(entry.code),
  ).length
}

/** How many attempts ran into their own deadline. */
export function cutsOf(version: VersionState): number {
  return version.diagnostics.filter(({ code }) => code === 'organizer_attempt_cut').length
}
