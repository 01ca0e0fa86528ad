/** A version that has its answer: a page of its own, or the conclusion and the detail in its tier's layout. */
import { useState } from 'react'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { ChatVerdict } from '../../../answer/conclusion/chat-verdict'
import { DetailInsights } from '../../../answer/detail/deep/point-list'
import {
  defaultOpen,
  FOLDED_DETAIL,
  type ShowSource,
  useDetailState,
} from '../../../answer/detail/detail-state'
import { layoutOf } from '../../../answer/detail/layout'
import type { VerdictLead } from '../../../answer/model/verdict'
import { useAppearance } from '../../../state/appearance'
import { useTranslation } from '../../../texts/i18n'
import { AnswerBody } from './answer-body'
import { byLine } from './by-line'
import { FinalLead } from './final-lead'
import { Foot } from './foot'
import { AnswerPage } from './page/page'
import { TypedFirst } from './typed-first'
import './final.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Its last check goes on. */
  readonly isDraft?: boolean
  readonly onCite: ShowSource
}

export function Final({ view, version, isDraft = false, onCite }: Props) {
  const { t } = useTranslation()
  const { answer } = version
  const deep =
    answer?.tier === 'deep' && answer.structure ? { answer, structure: answer.structure } : undefined
  const detail = useDetailState(
    { ...defaultOpen(deep?.structure), [FOLDED_DETAIL]: useKeptOpen() },
    'basis',
    onCite,
  )
  if (answer === null) return null

  const of = { view, version }
  if (answer.page)
    return <AnswerPage {...of} answer={answer} isDraft={isDraft} detail={detail} onCite={onCite} />

  const lead = (chosen: VerdictLead) =>
    deep === undefined ? (
      <TypedFirst {...of} onCite={onCite}>
        <FinalLead {...of} chosen={chosen} />
      </TypedFirst>
    ) : (
      <>
        <div className="chat-thesis stack">
          <TypedFirst {...of} onCite={onCite}>
            <FinalLead {...of} chosen={chosen} leadOnly />
          </TypedFirst>
        </div>
        <DetailInsights {...of} {...deep} detail={detail} />
      </>
    )
  const verdictDetail = deep ? 'deep' : layoutOf(version) === 'quick_groups' ? 'quick' : undefined

  return (
    <>
      <p className="note">{byLine(t, view, version)}</p>
      <ChatVerdict {...of} lead={lead} detail={verdictDetail} />
      <AnswerBody {...of} answer={answer} detail={detail} onCite={onCite} />
      <Foot {...of} />
    </>
  )
}

/**
 * Whether the detail opens by itself. It stays open when that setting ends, as it does when another answer is folded:
 * the text would move from under the reader.
 */
function useKeptOpen(): boolean {
  const kept = useAppearance(({ answerDetail }) => answerDetail)
  const [opened, setOpened] = useState(kept)
  if (kept && !opened) setOpened(true)
  return opened
}
