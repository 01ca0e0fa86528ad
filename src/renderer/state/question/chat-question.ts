/** The open question: its view, replaced whole by each push, and the cause of its last stop. */
import { useEffect, useState } from 'react'
import type { ChatEngineEvent } from '../../../shared/question/events'
import type { QuestionView } from '../../../shared/question/view'
import type { StopCause } from '../../selectors/stages'
import { invoke, onPush } from '../bridge'
import { withKeptParts } from './kept-parts'

export type ChatQuestionState = {
  readonly view: QuestionView | null
  /** The question could not be loaded. */
  readonly failed: boolean
  /** Of the last stop seen since the current version opened. */
  readonly stopCause: StopCause | null
}

const NOTHING: ChatQuestionState = Object.freeze({ view: null, failed: false, stopCause: null })

export function useChatQuestion(questionId: string | null | undefined): ChatQuestionState {
  const [held, setHeld] = useState({ questionId, state: NOTHING })
  useEffect(() => {
    setHeld({ questionId, state: NOTHING })
    if (!questionId) return
    return followQuestion(questionId, ({ view = null, ...patch }) =>
      setHeld(({ state }) => ({
        questionId,
        state: { ...state, ...patch, view: view === null ? state.view : withKeptParts(state.view, view) },
      })),
    )
  }, [questionId])
  // The effect runs after the render; until then the previous question must not show under the new id.
  return held.questionId === questionId ? held.state : NOTHING
}

function followQuestion(questionId: string, change: (patch: Partial<ChatQuestionState>) => void): () => void {
  let following = true
  let pushed = false

  const stopViews = onPush('chat.updated', (push) => {
    if (push.questionId !== questionId || push.view === null) return
    pushed = true
    change({ view: push.view })
  })
  const stopEvents = onPush('chat.event', (envelope) => {
    const stopCause = envelope.questionId === questionId ? stopCauseAfter(envelope.event) : undefined
    if (stopCause !== undefined) change({ stopCause })
  })
  invoke('chat.get', { questionId }).then(
    (view) => {
      // A push that came first is the newer one.
      if (following && !pushed) change(view === null ? { failed: true } : { view })
    },
    () => {
      if (following) change({ failed: true })
    },
  )

  return () => {
    following = false
    stopViews()
    stopEvents()
  }
}

/** Undefined for an event that says nothing about it. */
function stopCauseAfter(event: ChatEngineEvent): StopCause | null | undefined {
  switch (event.type) {
    case 'version_opened':
      return null
    case 'boundary_reached':
      return event.cause === 'spend' ? 'spend' : 'boundary'
    case 'stop_requested':
      return 'user'
    default:
      return undefined
  }
}
