/** Why an action of the chat room did not happen: a failed request, or an answer that declines. */
import { createContext } from 'react'
import { isRecord } from '../../../shared/basics/is-record'
import { ownValue } from '../../../shared/basics/own-value'
import { CONSENT_REQUIRED } from '../../../shared/consent'
import type { IpcAnswers } from '../../../shared/ipc/answer-types'
import { ipcErrorCode } from '../../../shared/ipc/failure'
import type { MaterialsRejected } from '../../../shared/question/materials'
import { ipcErrorMessage } from '../ipc-failure'

export type RoomAction = 'ask' | 'interject' | 'stop' | 'continueCheck' | 'interruptNow' | 'switchSeat'

export type RefusalReason =
  | 'notResumable'
  | 'unknown'
  | 'seatModelUnknown'
  | 'notSaved'
  /** The same for an action that sends nothing. */
  | 'notSavedYet'
  | 'stopNotRunning'
  | 'checkRunning'
  | 'checkCommitted'
  | 'nothingToContinue'
  | 'noPendingInterjection'
  | 'alreadyInterrupted'
  | 'interruptNotRunning'
  /** The refusal is over: the user has allowed the send since. */
  | 'consentGiven'

export type RoomRefusal = {
  readonly action: RoomAction
  readonly reason: RefusalReason | null
  /** What is shown when there is no reason word. */
  readonly message: string | null
  /** The user is being asked to allow it. */
  readonly awaitsConsent?: true
}

/** What the room offers to the controls inside it. */
export const ChatRoomContext = createContext<{
  /** Whether the shown question may still be continued. */
  readonly resumable: boolean
  /** Shows the refusal under the composer, and closes the question when the refusal says so. */
  readonly refuse: (refusal: RoomRefusal) => void
}>({ resumable: true, refuse: () => {} })

type Reasons = Readonly<Record<string, RefusalReason>>

const REASON_BY_CODE: Reasons = Object.freeze({
  CHAT_QUESTION_NOT_RESUMABLE: 'notResumable',
  CHAT_QUESTION_UNKNOWN: 'unknown',
  CHAT_SEAT_MODEL_UNKNOWN: 'seatModelUnknown',
  CHAT_QUESTION_NOT_SAVED: 'notSaved',
})

const CONTINUE_REASONS: Reasons = Object.freeze({
  not_resumable: 'notResumable',
  running: 'checkRunning',
  committed: 'checkCommitted',
})

const INTERRUPT_REASONS: Reasons = Object.freeze({
  no_pending_interjection: 'noPendingInterjection',
  already_escalated: 'alreadyInterrupted',
})

const SENDS: readonly RoomAction[] = ['ask', 'interject']

export function refusalOf(action: RoomAction, cause: unknown, language: string): RoomRefusal {
  const code = ipcErrorCode(cause)
  const known = ownValue(REASON_BY_CODE, code ?? '') ?? null
  const reason = known === 'notSaved' && !SENDS.includes(action) ? 'notSavedYet' : known
  const message = reason === null ? ipcErrorMessage(cause, language) : null
  return { action, reason, message, ...(code === CONSENT_REQUIRED && { awaitsConsent: true }) }
}

/** What is left of a refusal once the user has allowed it: a reminder where a text still waits to be sent. */
export function refusalAfterConsent(refusal: RoomRefusal | null): RoomRefusal | null {
  if (!refusal?.awaitsConsent) return refusal
  const { action } = refusal
  return SENDS.includes(action) ? { action, reason: 'consentGiven', message: null } : null
}

export function stopDeclined(result: IpcAnswers['chat.stop']): RefusalReason | null {
  return result.stopped ? null : 'stopNotRunning'
}

export function continueDeclined(result: IpcAnswers['chat.continueCheck']): RefusalReason | null {
  return result.started ? null : (ownValue(CONTINUE_REASONS, result.reason ?? '') ?? 'nothingToContinue')
}

export function interruptDeclined(result: IpcAnswers['chat.interruptNow']): RefusalReason | null {
  return result.escalated ? null : (ownValue(INTERRUPT_REASONS, result.reason ?? '') ?? 'interruptNotRunning')
}

/** The question is gone or cannot go on, so the room stops offering to write to it. */
export function closesQuestion({ reason }: RoomRefusal): boolean {
  return reason === 'notResumable' || reason === 'unknown'
}

export function isMaterialsRefused(value: unknown): value is MaterialsRejected {
  return isRecord(value) && value['status'] === 'materials_rejected'
}
