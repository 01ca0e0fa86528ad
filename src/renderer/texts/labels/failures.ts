/** The words for a question that failed, for why its seat did, and for an action that was refused. */
import { ownValue } from '../../../shared/basics/own-value'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionFailure, QuestionView } from '../../../shared/question/view'
import { failureDetail, latestFailure } from '../../../shared/rules/seat-failures'
import { chatSeatFailureCause, type SeatFailureCause } from '../../../shared/seats/seat-failure-detail'
import type { RoomRefusal } from '../../state/question/refusals'
import type { Translate } from '../i18n'
import { resetTimeText } from './figures'
import { seatName } from './seat-names'

const REASON_KEYS = Object.freeze({
  seat_unavailable: 'seatUnavailable',
  seat_failed: 'seatFailed',
  both_failed: 'bothFailed',
  app_restarted: 'appRestarted',
} as const)

/** Causes of a seat whose call did finish, and only gave no answer. */
const FINISHED_CALL_KEYS = Object.freeze({ cut_reply: 'seatCut', refused: 'seatDeclined' } as const)

/** What a rate limit asks for in any case; only a later time is worth naming. */
const A_MINUTE_MS = 60_000

const REASONS_WITHOUT_CAUSE: readonly string[] = ['seat_unavailable', 'app_restarted', 'internal']

const CAUSE_KEYS = Object.freeze({
  quota: 'causeQuota',
  signed_out: 'causeSignedOut',
  bad_key: 'causeBadKey',
  cli_too_old: 'causeCliTooOldUnknown',
  unreachable: 'causeUnreachable',
  timeout: 'causeTimeout',
  refused: 'causeRefused',
  invalid_reply: 'causeInvalidReply',
  empty_reply: 'causeEmptyReply',
  non_json_reply: 'causeNonJsonReply',
  cut_reply: 'causeCutReply',
  search_limit: 'causeSearchLimit',
  failed: 'causeFailed',
} as const satisfies Record<SeatFailureCause, string>)

/** Where a cause and a code together tell more than the cause alone. */
const CAUSE_AND_CODE_KEYS = Object.freeze({
  'failed http_400_context_too_long': 'causeContextTooLong',
  'failed http_413': 'causeContextTooLong',
  'failed body_too_large': 'causeContextTooLong',
  'failed http_4xx_model_unknown': 'causeModelUnknown',
  'failed http_400_not_verified': 'causeNotVerified',
  'refused model_declined': 'causeDeclined',
  'failed redirect_refused': 'causeUnreachable',
  'unreachable certificate': 'causeCertificate',
  'unreachable network_changed': 'causeNetworkChanged',
  'unreachable stream_interrupted': 'causeStreamInterrupted',
  'unreachable stream_cut': 'causeStreamInterrupted',
  'unreachable stream_overloaded': 'causeVendorTrouble',
  'unreachable stream_api_error': 'causeVendorTrouble',
  'unreachable stream_server_error': 'causeVendorTrouble',
  'bad_key key_missing': 'causeKeyMissing',
  'bad_key http_403': 'causeNoAccess',
  'bad_key stream_permission': 'causeNoAccess',
  'quota http_402': 'causeNoCredit',
  'quota stream_billing': 'causeNoCredit',
  // Withdrawn while the call ran, or before it began.
  'failed consent_revoked': 'causeNoConsent',
  'failed consent_required': 'causeNoConsent',
} as const)

export function failureText(t: Translate, failure: QuestionFailure | null | undefined): string {
  const finished =
    failure?.reason === 'seat_failed' &&
    ownValue(FINISHED_CALL_KEYS, chatSeatFailureCause(failure.detail)?.cause ?? '')
  return t(`chat.failure.${finished || (ownValue(REASON_KEYS, failure?.reason ?? '') ?? 'internal')}`)
}

/** The failure of a version, then those of the other seats that failed in it. */
export function failuresBySeat(
  { diagnostics, seatDiagnosticStarts }: Pick<VersionState, 'diagnostics' | 'seatDiagnosticStarts'>,
  failure: QuestionFailure | null,
): QuestionFailure[] {
  if (failure === null) return []
  const others = failure.slots.slice(1).flatMap((slot): QuestionFailure[] => {
    const own = latestFailure(diagnostics, slot, seatDiagnosticStarts?.[slot])
    return own ? [{ reason: failure.reason, slots: [slot], detail: failureDetail(own) }] : []
  })
  return [failure, ...others]
}

/** Why the seat that failed last did, and what to do about it; null when no seat is to blame. */
export function failureCauseText(
  t: Translate,
  view: QuestionView,
  failure: QuestionFailure | null | undefined,
): string | null {
  const slot = failure?.slots[0]
  if (!failure || slot === undefined || REASONS_WITHOUT_CAUSE.includes(failure.reason)) return null
  const seat = seatName(view, slot)
  const note = chatSeatFailureCause(failure.detail) ?? { cause: 'failed' }
  const { cause, currentVersion: current, minimumVersion: minimum } = note
  const resetsAt = failure.resetsAt ?? note.resetsAt

  if (cause === 'cli_too_old' && current !== undefined && minimum !== undefined) {
    return t('chat.failure.causeCliTooOld', { seat, current, minimum })
  }
  const key = causeKey(cause, failureCode(failure.detail) ?? '')
  if (key === 'causeQuota' && resetsAt !== undefined && resetsAt > Date.now() + A_MINUTE_MS) {
    return t('chat.failure.causeQuotaResets', { seat, time: resetTimeText(resetsAt) })
  }
  return t(`chat.failure.${key}`, { seat })
}

function causeKey(cause: SeatFailureCause, code: string) {
  if (cause === 'quota' && /^http_\d+_billing$/.test(code)) return 'causeNoCredit'
  // A vendor that answers with a status was reached.
  if (cause === 'unreachable' && /^http_\d+$/.test(code)) return 'causeVendorTrouble'
  return ownValue(CAUSE_AND_CODE_KEYS, `${cause} ${code}`) ?? CAUSE_KEYS[cause]
}

/** The code word in a failure's detail: the first in parentheses, else the one that it begins with. */
export function failureCode(detail: string | null | undefined): string | null {
  const text = detail ?? ''
  const match = /\(([a-z][a-z0-9_]{0,63})\)/.exec(text) ?? /^([a-z][a-z0-9_]{0,63})(?:[:\s]|$)/.exec(text)
  return match?.[1] ?? null
}

export function reasonText(t: Translate, { reason, message }: RoomRefusal): string {
  return reason === null ? (message ?? '') : t(`chat.refusal.reason.${reason}`)
}

export function refusalText(t: Translate, refusal: RoomRefusal): string {
  const reason = reasonText(t, refusal)
  // The user has what they asked for, or can have it now, so "Could not interrupt" would be wrong.
  const isOver = refusal.reason === 'alreadyInterrupted' || refusal.reason === 'consentGiven'
  return isOver ? reason : t(`chat.refusal.${refusal.action}`, { reason })
}
