/** What the organiser changed in the conclusion that the user had been reading; nothing where the answer has a new one. */
import type { Summary } from '../../../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { opensWithLetter } from '../../../../answer/detail/deep/outline'
import { templateSeatName } from '../../../../answer/model/seats'
import { draftOf, verdictOf } from '../../../../answer/model/verdict'
import { ChatRevision } from '../../../../answer/revision/chat-revision'
import { reviseSummary } from '../../../../answer/revision/revise-summary'

type Props = { readonly view: QuestionView; readonly version: VersionState }

const leadOf = ({ lead }: Summary): Summary => ({ lead, points: [] })

export function RevisedThesis({ view, version }: Props) {
  const { answer } = version
  const verdict = verdictOf(view, version)
  const read = draftOf(view, version)
  if (!verdict?.deep || read === null) return null
  if (answer?.tier === 'deep' && answer.structure && opensWithLetter(answer.structure)) return null
  const [draft, final] = [leadOf(read.summary), leadOf(verdict.summary)]
  const { comparable, changes } = reviseSummary(draft, final)
  if (!comparable || changes === 0) return null
  const seat = templateSeatName(view, version, verdict.slot, 'organize')
  return <ChatRevision draft={draft} final={final} seat={seat} checked={verdict.mark === 'agreed'} />
}
