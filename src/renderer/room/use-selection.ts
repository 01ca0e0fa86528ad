/** What happens in the room when the user goes to another question, or leaves for the settings and comes back. */
import { useEffectEvent, useLayoutEffect } from 'react'
import { useAppMode } from '../state/app-mode'
import type { Attachments } from './composer/attachments'
import { type ChatDrafts, draftSlot, keepFiles, takeFiles } from './drafts'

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

/** The attached files wait in `drafts` while the room is away. */
export function useKeptFiles(drafts: ChatDrafts, attachments: Attachments): void {
  useLayoutEffect(() => {
    const slot = () => draftSlot(useAppMode.getState().chatQuestionId)
    attachments.restore(takeFiles(drafts, slot()))
    return () => keepFiles(drafts, slot(), attachments.paths())
  }, [drafts, attachments])
}
