/** What follows when a question is gone, whether it was deleted here or on another device. */
import { useEffect, useEffectEvent, useRef } from 'react'
import { type ChatListItem, FOLDERS_CHANGED_ID } from '../../../shared/library'
import { useAppMode } from '../../state/app-mode'
import { onPush } from '../../state/bridge'

/** Follows the removals that are pushed, and answers the function to call for one that was made here. */
export function useQuestionRemoval(
  items: readonly ChatListItem[],
  forget: (questionId: string) => void,
): (questionId: string) => void {
  // Until the list has loaded again it still holds these, and none of them may be opened.
  const gone = useRef(new Set<string>())

  function onGone(questionId: string): void {
    gone.current.add(questionId)
    const { chatQuestionId, openQuestion } = useAppMode.getState()
    if (chatQuestionId === questionId) {
      openQuestion(items.find((item) => !gone.current.has(item.questionId))?.questionId ?? null)
    }
    forget(questionId)
  }

  const onGoneElsewhere = useEffectEvent(onGone)
  useEffect(
    () =>
      onPush('chat.updated', ({ questionId, view }) => {
        if (view === null && questionId !== FOLDERS_CHANGED_ID) onGoneElsewhere(questionId)
      }),
    [],
  )
  return onGone
}
