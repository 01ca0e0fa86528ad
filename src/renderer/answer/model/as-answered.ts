/** A deep version that stopped before its last check, as if the text that it has were its answer: one not re-checked. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { unfinishedAnswer } from '../../../shared/rules/deep-answer'
import { oncePerVersion } from './once-per-version'

type Answered = { readonly view: QuestionView; readonly version: VersionState }

export const asAnswered = oncePerVersion((view, version): Answered | null => {
  const answer = unfinishedAnswer(version)
  if (answer === null) return null
  const answered = { ...version, answer }
  const versions = view.versions.map((each) => (each === version ? answered : each))
  return { view: { ...view, versions }, version: answered }
})
