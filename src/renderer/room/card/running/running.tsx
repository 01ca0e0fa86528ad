/** A version while it runs: the steps, the conclusion as it is written, what the check finds, and the seats. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { ChatVerdict } from '../../../answer/conclusion/chat-verdict'
import { ChatRawAnswers } from '../../../answer/conclusion/raw-answers'
import { detailRunning } from '../../../answer/detail/layout'
import { ChatStreamText } from '../../../answer/draft/stream-text'
import { ChatProse } from '../../../answer/prose/chat-prose'
import { seatRows } from '../../../selectors/seat-rows'
import { webStatus } from '../../../selectors/sources/reading'
import type { AnswerStage } from '../../../selectors/stages'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { seatName } from '../../../texts/labels/seat-names'
import { SeatRows } from '../../blocks/seat-rows'
import { ChatAutoLine } from './auto-line'
import { CheckSoFar } from './check-so-far'
import { DetailPending } from './detail-pending'
import { LongerLine, Progress } from './progress'
import './running.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly stage: AnswerStage
  readonly now?: number | undefined
}

export function Running({ view, version, stage, now }: Props) {
  const { t } = useTranslation()
  const of = { view, version }
  const conclusion = (
    <ChatVerdict
      {...of}
      lead={(chosen) => <ChatStreamText {...of} live chosen={chosen} />}
      draft={<ChatStreamText {...of} live />}
    />
  )
  const delays = (
    <>
      <LongerLine {...of} now={now} />
      <ChatAutoLine {...of} now={now} />
    </>
  )
  const seats = <SeatRows view={view} rows={seatRows(view, version)} now={now} />

  if (version.snapshot.tier === 'single') {
    return (
      <>
        {conclusion}
        <SingleText version={version} />
        <div className="stack">
          {delays}
          {seats}
          <WebLines {...of} />
        </div>
      </>
    )
  }
  const answering = stage === 'answering'
  const forming = detailRunning(version)
  return (
    <>
      <div className="stack">
        {answering && <p className="note">{t('chat.answer.backToBack')}</p>}
        <Progress {...of} stage={stage} />
        {delays}
      </div>
      {conclusion}
      <CheckSoFar {...of} stage={stage} />
      {forming && <DetailPending {...of} stage={stage} />}
      <div className="stack">
        {seats}
        {answering && <p className="note">{sameQuestionText(t, version)}</p>}
        <WebLines {...of} />
      </div>
      {!forming && <ChatRawAnswers {...of} />}
    </>
  )
}

/** A single answer is whole as soon as it is written: nobody checks it, and only its pages are still loading. */
function SingleText({ version: { initial } }: Pick<Props, 'version'>) {
  const { t } = useTranslation()
  if (!initial.A?.analysis) return null
  return (
    <section className="chat-answer__body">
      <h3 className="label">{t('chat.tpl.details')}</h3>
      <ChatProse text={initial.A.analysis} />
    </section>
  )
}

function sameQuestionText(t: Translate, { snapshot: { materials, web } }: VersionState): string {
  const parts = [
    t('chat.answer.parts.question'),
    materials.length > 0
      ? t('chat.answer.parts.materials', { n: materials.length })
      : t('chat.answer.parts.noMaterials'),
    t(web === 'on' ? 'chat.answer.parts.webOn' : 'chat.answer.parts.webOff'),
  ]
  return t('chat.answer.snapshot', { parts: parts.join(t('chat.dot')) })
}

/** How the pages that each seat proposed are coming in. */
function WebLines({ view, version }: Pick<Props, 'view' | 'version'>) {
  const { t } = useTranslation()
  const rows = webStatus(view, version)
  if (rows.length === 0) return null
  return (
    <div className="chat-web-lines note">
      {rows.map(({ slot, proposed, fetched, pending, failed }) => (
        <p key={slot} role="status">
          {t('chat.prelim.web', { seat: seatName(view, slot), n: proposed, fetched, pending })}
          {failed > 0 && t('chat.prelim.webFailed', { n: failed })}
        </p>
      ))}
    </div>
  )
}
