/** Why a run failed, read back from the diagnostics of its version. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionFailure } from '../../../../shared/question/view'
import type { RunStatus, SeatSlot } from '../../../../shared/question/vocabulary'
import { failureDetail, openFailures } from '../../../../shared/rules/seat-failures'
import { chatSeatFailureCause } from '../../../../shared/seats/seat-failure-detail'

const DETAIL_MAX_CHARS = 200

/** The failure of a run that a shutdown cut, or that was found running at the start. */
export const APP_RESTARTED: QuestionFailure = Object.freeze({
  reason: 'app_restarted',
  slots: Object.freeze([]),
  detail: 'app_restarted',
})

export function failureOf(version: VersionState | undefined, status: RunStatus): QuestionFailure | null {
  if (status !== 'failed' || version === undefined) return null
  const failures = openFailures(version)
  const newest = failures.at(-1)
  const slots = [...new Set([newest, ...failures].flatMap((entry) => entry?.slot ?? []))]
  const detail = newest === undefined ? 'no_seat_diagnostic' : failureDetail(newest)
  const resetsAt = chatSeatFailureCause(detail)?.resetsAt
  return {
    reason: reasonOf(slots),
    slots,
    detail: detail.length > DETAIL_MAX_CHARS ? `${detail.slice(0, DETAIL_MAX_CHARS)}...` : detail,
    ...(resetsAt === undefined ? {} : { resetsAt }),
  }
}

function reasonOf(slots: readonly SeatSlot[]): QuestionFailure['reason'] {
  if (slots.length === 0) return 'internal'
  return slots.length === 1 ? 'seat_failed' : 'both_failed'
}
