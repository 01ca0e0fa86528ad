/** All that the seats have done up to now. It is folded, since the reply is what is read. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { ChatRawAnswers } from '../../../answer/conclusion/raw-answers'
import { detailRunning } from '../../../answer/detail/layout'
import { templateSeatName } from '../../../answer/model/seats'
import { Disclosure } from '../../../controls/fold'
import { newMessagesOf } from '../../../selectors/follow-ups'
import { firstToLand } from '../../../selectors/preliminary'
import { webStatus } from '../../../selectors/sources/reading'
import { type AnswerStage, progressOf } from '../../../selectors/stages'
import { runningPhase } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { stepName } from '../../../texts/labels/progress'
import { seatName } from '../../../texts/labels/seat-names'
import { Outcome } from '../../stream/interjection'
import { CheckSoFar } from './check-so-far'
import { DetailPending } from './detail-pending'

type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

/**
 * A pair has the fold from its first moment. A single seat gets it only once there is a message or
 * a web row to tell of, since its steps and checks are left out.
 */
export function WorkSoFar({ stage, ...of }: VersionProps & { readonly stage: AnswerStage }) {
  const { t } = useTranslation()
  const { view, version } = of
  const isPair = version.snapshot.tier !== 'single'
  const first = firstToLand(view, version)
  // The search goes by identity, so the version has to be the very object that stands in the
  // view's list. A copy would give -1 in place of its index.
  const hasMessage = newMessagesOf(view, view.versions.indexOf(version)).length > 0
  if (!isPair && !hasMessage && webStatus(view, version).length === 0) return null
  return (
    <Disclosure label={t('chat.run.work')}>
      <Outcome {...of} />
      {isPair && (
        <div>
          <p className="note">{stepsText(t, view, version, stage)}</p>
          {first !== undefined && (
            <p className="note">
              {t('chat.tpl.preliminary', { seat: templateSeatName(view, version, first) })}
            </p>
          )}
          {stage === 'answering' && <p className="note">{t('chat.answer.backToBack')}</p>}
          {stage === 'answering' && <p className="note">{sameQuestionText(t, version)}</p>}
        </div>
      )}
      <WebLines {...of} />
      {isPair && <CheckSoFar {...of} stage={stage} />}
      {detailRunning(version) ? <DetailPending {...of} stage={stage} /> : <ChatRawAnswers {...of} />}
    </Disclosure>
  )
}

/**
 * Tells the present step with its number, then the names of those still to come. With a total of 4
 * and current at 1, it takes the name at index 1, writes "2/4" behind it, and lists the names at 2
 * and 3.
 */
function stepsText(t: Translate, view: QuestionView, version: VersionState, stage: AnswerStage): string {
  // Counted from 0, so it serves as an index as it stands and needs 1 added to be shown.
  const { current, total } = progressOf(stage, version.snapshot.tier, runningPhase(view, version))
  const names = Array.from({ length: total }, (_, step) => stepName(t, step))
  const step = `${names[current]} ${current + 1}/${total}`
  const left = names.slice(current + 1)
  // At the last step nothing is left (current 3 of 4 slices from 4), and the words for what comes
  // next would have an empty list.
  if (left.length === 0) return step
  return `${step}${t('chat.dot')}${t('chat.answer.next', { steps: left.join(t('chat.dot')) })}`
}

/**
 * Both facts are read from the snapshot of this version. No materials has its own wording in place
 * of a count of 0, and each web value other than 'on' reads as off.
 */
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
function WebLines({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const rows = webStatus(view, version)
  // A single seat may have its fold open for a message alone. Without this return, an empty box
  // would stand there.
  if (rows.length === 0) return null
  return (
    <div className="chat-web-lines note">
      {rows.map(({ slot, proposed, fetched, pending, failed }) => (
        <p key={slot}>
          {t('chat.prelim.web', { seat: seatName(view, slot), n: proposed, fetched, pending })}
          {failed > 0 && t('chat.prelim.webFailed', { n: failed })}
        </p>
      ))}
    </div>
  )
}
