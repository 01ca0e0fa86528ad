/** Why a run failed, read back from the diagnostics of its version. */
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionFailure } from '../../../../shared/question/view'
import type { RunStatus, SeatSlot } from '../../../../shared/question/vocabulary'
import { chatSeatFailureCause, INVALID_REPLY_DETAIL } from '../../../../shared/seats/seat-failure-detail'

const DETAIL_MAX_CHARS = 200
const SEAT_FAILURE_CODES = ['seat_call_failed', 'reply_invalid', 'reply_empty', 'reply_non_json', 'reply_cut']

/** The failure of a run that a shutdown cut, or that was found running at the start. */
export const APP_RESTARTED: QuestionFailure = Object.freeze({
  reason: 'app_restarted',
  slots: Object.freeze([]),
  detail: 'app_restarted',
})

export function isSeatFailure(diagnostic: Diagnostic): boolean {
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

export function failureOf(version: VersionState | undefined, status: RunStatus): QuestionFailure | null {
  if (status !== 'failed' || version === undefined) return null
  const failures = failuresOfPresentSeats(version)
  const newest = failures.at(-1)
  const slots = [...new Set([newest, ...failures].flatMap((entry) => entry?.slot ?? []))]
  const detail = detailOf(newest)
  const resetsAt = chatSeatFailureCause(detail)?.resetsAt
  return {
    reason: reasonOf(slots),
    slots,
    detail: detail.length > DETAIL_MAX_CHARS ? `${detail.slice(0, DETAIL_MAX_CHARS)}...` : detail,
    ...(resetsAt === undefined ? {} : { resetsAt }),
  }
}

/** What a replaced seat failed with no longer counts. */
function failuresOfPresentSeats({ diagnostics, seatDiagnosticStarts }: VersionState): Diagnostic[] {
  return diagnostics.filter(
    (entry, index) =>
      isSeatFailure(entry) && (entry.slot === null || index >= (seatDiagnosticStarts?.[entry.slot] ?? 0)),
  )
}

function detailOf(failure: Diagnostic | undefined): string {
  if (failure === undefined) return 'no_seat_diagnostic'
  return failure.code === 'reply_invalid' ? INVALID_REPLY_DETAIL : failure.detail
}

function reasonOf(slots: readonly SeatSlot[]): QuestionFailure['reason'] {
  if (slots.length === 0) return 'internal'
  return slots.length === 1 ? 'seat_failed' : 'both_failed'
}
