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
import { useKeptOpen } from '../../../state/kept-open'
import { useTranslation } from '../../../texts/i18n'
import { AnswerBody } from './answer-body'
import { byLine } from './by-line'
import { FinalLead } from './final-lead'
import { Foot } from './foot'
import { PrelimBeforeCheck } from './formed'
import { AnswerPage } from './page/page'
import { TypedFirst } from './typed-first'
import { UpdateBox } from './update-box'
import './final.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly onCite: ShowSource
}

export function Final({ view, version, onCite }: Props) {
  const { t } = useTranslation()
  const { answer } = version
  const deep =
    answer?.tier === 'deep' && answer.structure ? { answer, structure: answer.structure } : undefined
  const keptOpen = useKeptOpen.getState().answerDetail
  const detail = useDetailState(
    { ...defaultOpen(deep?.structure), [FOLDED_DETAIL]: keptOpen },
    'basis',
    onCite,
  )
  const [comparing, setComparing] = useState(false)
  if (answer === null) return null

  const of = { view, version }
  if (answer.page) return <AnswerPage {...of} answer={answer} detail={detail} onCite={onCite} />

  const lead = (chosen: VerdictLead) =>
    deep === undefined ? (
      <TypedFirst {...of}>
        <FinalLead {...of} chosen={chosen} />
      </TypedFirst>
    ) : (
      <>
        <div className="chat-thesis stack">
          <TypedFirst {...of}>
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
      <ChatVerdict {...of} lead={lead} detail={verdictDetail}>
        <UpdateBox {...of} comparing={comparing} onCompare={setComparing} />
      </ChatVerdict>
      {comparing && <PrelimBeforeCheck {...of} />}
      <AnswerBody {...of} answer={answer} detail={detail} onCite={onCite} />
      <Foot {...of} />
    </>
  )
}
