/** Keeps whose draft the user was reading when they began to write: the answer may be finished before they send. */
import { useEffect, useEffectEvent } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { draftReadAt } from '../../../shared/rules/dispute'
import { currentVersion } from '../../selectors/version'
import type { Draft } from '../drafts'

export function useBegunOn(view: QuestionView, { text, begunOn }: Draft): void {
  const noteReading = useEffectEvent(() => {
    const version = currentVersion(view)
    const isRunning = view.run.status === 'running'
    const slot = version && draftReadAt(version, view.timing.phases, Date.now(), isRunning)
    begunOn.setState(slot ? { slot, version: version.snapshot.questionVersion } : null, true)
  })
  useEffect(
    () =>
      text.subscribe((_, before) => {
        if (before === '') noteReading()
      }),
    [text],
  )
}
