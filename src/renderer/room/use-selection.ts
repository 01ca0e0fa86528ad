import { useEffectEvent, useLayoutEffect } from 'react'
import { useAppMode } from '../state/app-mode'

/** Calls `onChange` at once when another question, or one more new question, is opened. */
export function useSelectionChange(onChange: () => void): void {
  const latest = useEffectEvent(onChange)
  useLayoutEffect(
    () =>
      useAppMode.subscribe((now, before) => {
        if (now.chatQuestionId !== before.chatQuestionId || now.newQuestions !== before.newQuestions) latest()
      }),
    [],
  )
}
