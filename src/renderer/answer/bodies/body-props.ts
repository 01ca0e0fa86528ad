/** What every plain body of an answer is given. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'

export type BodyProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly onCite: (sourceId: string) => void
}
