/** The conclusion of an answer that does not stand alone, with what became of the draft that was read before it. */
import type { Summary } from '../../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { templateSeatName } from '../../../answer/model/seats'
import { draftOf, type VerdictLead } from '../../../answer/model/verdict'
import { ConclusionText } from '../../../answer/prose/conclusion-text'
import { ChatRevision } from '../../../answer/revision/chat-revision'
import { Notice } from '../../../controls/notice'
import { useTranslation } from '../../../texts/i18n'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly chosen: VerdictLead
  /** The points of a deep answer stand elsewhere. */
  readonly leadOnly?: boolean
}

export function FinalLead({ view, version, chosen, leadOnly = false }: Props) {
  const { t } = useTranslation()
  const { answer } = version
  const draft = draftOf(view, version)

  if (answer?.tier === 'deep') {
    const shown = (summary: Summary) => (leadOnly ? { lead: summary.lead, points: [] } : summary)
    return (
      <ChatRevision
        draft={draft && shown(draft.summary)}
        final={shown(chosen.summary)}
        seat={templateSeatName(view, version, answer.organizer, 'organize')}
        checked={chosen.checked}
      />
    )
  }

  const switched = answer?.tier === 'quick' && draft !== null && draft.slot !== chosen.slot
  return (
    <>
      <ConclusionText summary={chosen.summary} checked={chosen.checked} />
      {switched && (
        <Notice>
          {t('chat.stream.switched', {
            seat: templateSeatName(view, version, chosen.slot),
            reviewer: templateSeatName(view, version, otherSlot(chosen.slot), 'check'),
          })}
        </Notice>
      )}
    </>
  )
}
