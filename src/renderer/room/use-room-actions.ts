/** Stop, continue and interrupt. Each ends in one refusal for the composer, or clears the last one. */
import { useCallback, useState } from 'react'
import type { QuestionView } from '../../shared/question/view'
import { invoke } from '../state/bridge'
import { CONSENT_ANSWER_EVENT, useOnceAllowed } from '../state/consent-answer'
import {
  closesQuestion,
  continueDeclined,
  interruptDeclined,
  type RefusalReason,
  type RoomAction,
  type RoomRefusal,
  refusalAfterConsent,
  refusalOf,
  stopDeclined,
} from '../state/question/refusals'
import { useWindowEvent } from '../state/use-window-event'
import { useLanguage } from '../texts/i18n'
import type { InterruptProgress } from './stream/pending'

/** `version` is the one that the pending message will open. */
type InterruptState = {
  readonly questionId: string
  readonly version: number
  readonly state: InterruptProgress
}

export function useChatRoomActions(view: QuestionView | null) {
  const language = useLanguage()
  const [refusal, setRefusal] = useState<RoomRefusal | null>(null)
  const [closedIds, setClosedIds] = useState<ReadonlySet<string>>(new Set())
  const [requested, setRequested] = useState<InterruptState | null>(null)

  const questionId = view?.questionId
  const version = view?.snapshot.questionVersion
  const isShown = requested?.questionId === questionId && requested?.version === version
  const interrupt = isShown ? (requested?.state ?? null) : null

  const refuse = useCallback(
    (refused: RoomRefusal) => {
      setRefusal(refused)
      if (questionId !== undefined && closesQuestion(refused)) {
        setClosedIds((ids) => new Set(ids).add(questionId))
      }
    },
    [questionId],
  )

  useWindowEvent(CONSENT_ANSWER_EVENT, ({ detail: { isGiven } }) => {
    if (isGiven) setRefusal(refusalAfterConsent)
  })
  const onceAllowed = useOnceAllowed()

  async function settle(action: RoomAction, declined: Promise<RefusalReason | null>) {
    const refused = await declined.then(
      (reason): RoomRefusal | null => (reason === null ? null : { action, reason, message: null }),
      (cause) => refusalOf(action, cause, language),
    )
    if (refused === null) setRefusal(null)
    else refuse(refused)
    return refused
  }

  function stop(): void {
    if (questionId !== undefined) void settle('stop', invoke('chat.stop', { questionId }).then(stopDeclined))
  }

  async function continueCheck(): Promise<void> {
    if (questionId === undefined) return
    const reply = invoke('chat.continueCheck', { questionId })
    const refused = await settle('continueCheck', reply.then(continueDeclined))
    if (refused?.awaitsConsent) onceAllowed(continueCheck)
  }

  async function interruptNow(): Promise<void> {
    if (questionId === undefined || version === undefined || interrupt !== null) return
    setRequested({ questionId, version, state: 'sending' })
    const reply = invoke('chat.interruptNow', { questionId })
    const refused = await settle('interruptNow', reply.then(interruptDeclined))
    const escalated = refused === null || refused.reason === 'alreadyInterrupted'
    setRequested(escalated ? { questionId, version, state: 'escalated' } : null)
  }

  /** The closed questions stay closed. */
  function reset(): void {
    setRefusal(null)
    setRequested(null)
    onceAllowed(null)
  }

  return { refusal, setRefusal, closedIds, interrupt, refuse, stop, continueCheck, interruptNow, reset }
}

export type RoomActions = ReturnType<typeof useChatRoomActions>
