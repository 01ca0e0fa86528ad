/** The fold with each seat's own first answer as it stood before any check, and what was wrong with one that gave way. */
import { Fragment } from 'react'
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { summaryOf } from '../../../shared/rules/summaries'
import { Fold, FoldRow } from '../../controls/fold'
import { phaseElapsedMs } from '../../selectors/timing'
import { landedSlots } from '../../selectors/version'
import { type Translate, useLanguage, useTranslation } from '../../texts/i18n'
import { grouped } from '../../texts/labels/figures'
import { answerRowOf, seatKeyOf, seatProduct, slotsByLanding } from '../model/seats'
import { editsOfUnread } from '../model/verdict'
import { ChatProse } from '../prose/chat-prose'
import { inline } from '../prose/inline'
import { SummaryText } from '../prose/summary-text'
import { EditList } from '../revision/edit-list'
import { type DetailProps, foldOf } from './detail-state'
import '../marks/voices.css'
import './detail.css'

/** From this size on, the size is rounded to hundreds. */
const ROUNDED_FROM = 200

export function RawFold({ view, version, detail }: DetailProps) {
  const { t } = useTranslation()
  if (landedSlots(version).length === 0) return null
  const row = <FoldRow title={t('chat.detail.raw.title')} meta={t('chat.detail.raw.sub')} />
  return (
    <Fold {...foldOf(detail, 'raw')} row={row}>
      <RawBody view={view} version={version} />
    </Fold>
  )
}

export function RawBody({ view, version }: Omit<DetailProps, 'detail'>) {
  const { t } = useTranslation()
  const language = useLanguage()
  const answers = slotsByLanding(view, version).flatMap((slot) => version.initial[slot] ?? [])
  if (answers.length === 0) return null
  return (
    <div className="originals">
      {answers.map((answer) => {
        const { slot, analysis } = answer
        const author = seatProduct(view, version, slot)
        const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
        return (
          <Fragment key={slot}>
            <figure className="voice" data-seat={seatKeyOf(view, version, slot)}>
              <figcaption>
                <b>{author}</b> {rawMeta(t, language, view, version, slot, analysis)}
              </figcaption>
              <Original answer={answer} />
            </figure>
            <EditList
              view={view}
              version={version}
              heading={t('chat.reply.draftEdits', { reviewer, author })}
              edits={editsOfUnread(view, version, slot)}
            />
          </Fragment>
        )
      })}
    </div>
  )
}

function Original({ answer }: { readonly answer: FirstAnswer }) {
  return (
    <>
      <SummaryText summary={summaryOf(answer)} />
      {answer.analysis ? (
        <ChatProse text={answer.analysis} />
      ) : (
        <ul className="point-list">
          {answer.claims.map(({ claimId, text }) => (
            <li key={claimId} dir="auto">
              {inline(text)}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

export function rawMeta(
  t: Translate,
  language: string,
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
  analysis: string | undefined,
): string {
  if (!analysis) return t('chat.detail.raw.metaPlain')
  const n = grouped(roughSize(analysis, language))
  const row = answerRowOf(view, version, slot)
  const elapsedMs = row ? phaseElapsedMs(row) : null
  if (elapsedMs === null) return t('chat.detail.raw.metaSize', { n })
  return t('chat.detail.raw.meta', { s: Math.round(elapsedMs / 1000), n })
}

/** Chinese counts characters, other languages words. */
function roughSize(text: string, language: string): number {
  const size = text.match(language.startsWith('zh') ? /\S/gu : /\S+/g)?.length ?? 0
  return size < ROUNDED_FROM ? size : Math.round(size / 100) * 100
}
