/** Which seats failed in a version and with what, read back from its diagnostics. */
import type { Diagnostic } from '../question/diagnostic'
import type { VersionState } from '../question/version-state'
import { otherSlot, type SeatSlot } from '../question/vocabulary'
import { INVALID_REPLY_DETAIL } from '../seats/seat-failure-detail'

const SEAT_FAILURE_CODES = ['seat_call_failed', 'reply_invalid', 'reply_empty', 'reply_non_json', 'reply_cut']

function isSeatFailure(diagnostic: Diagnostic): boolean {
  return SEAT_FAILURE_CODES.includes(diagnostic.code)
}

/** The newest failure of the slot's seat among the diagnostics from `start` on. */
export function latestFailure(
  diagnostics: readonly Diagnostic[],
  slot: SeatSlot,
  start = 0,
): Diagnostic | undefined {
  return diagnostics.slice(start).findLast((entry) => entry.slot === slot && isSeatFailure(entry))
}

/** What a replaced seat failed with no longer counts, nor what a seat has made up for since. */
export function openFailures(version: VersionState): Diagnostic[] {
  const { diagnostics, seatDiagnosticStarts } = version
  const isOpen = (slot: SeatSlot, index: number) =>
    index >= (seatDiagnosticStarts?.[slot] ?? 0) && owesWork(version, slot)
  return diagnostics.filter(
    (entry, index) => isSeatFailure(entry) && (entry.slot === null || isOpen(entry.slot, index)),
  )
}

/** Whether the version lacks the seat's answer or check. Once it has all of them, either seat may organise it. */
function owesWork({ initial, crossChecks, checked }: VersionState, slot: SeatSlot): boolean {
  if (checked !== null || initial[slot] === undefined) return true
  return initial[otherSlot(slot)] !== undefined && crossChecks[slot] === undefined
}

/** Without what the model wrote. */
export function failureDetail({ code, detail }: Diagnostic): string {
  return code === 'reply_invalid' ? INVALID_REPLY_DETAIL : detail
}
