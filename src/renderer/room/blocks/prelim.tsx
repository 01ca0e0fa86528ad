/** The first answer to arrive, as it stood before the other seat had checked it. */
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { ConclusionCheck, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { templateSeatName } from '../../answer/model/seats'
import { ChatProse } from '../../answer/prose/chat-prose'
import { inline } from '../../answer/prose/inline'
import { isWarnMark } from '../../selectors/marks'
import { conclusionEnd } from '../../selectors/version'
import { withoutDirectionMarks } from '../../texts/direction-marks'
import { useTranslation } from '../../texts/i18n'
import './blocks.css'

/**
 * Each value of when picks the last part of a text key: before leads to chat.prelim.labelBefore.
 * The const assertion keeps the literals, so the composed key stays a union of exact names.
 */
const LABEL_KEYS = Object.freeze({
  before: 'labelBefore',
  checked: 'labelChecked',
  unchecked: 'label',
} as const)

/**
 * The type of when follows the keys of LABEL_KEYS, so a new label is added there and nowhere else.
 * A check may be absent or null, and both draw the block without its two remarks on the
 * conclusion.
 */
type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly slot: SeatSlot
  readonly conclusion: string
  readonly points: readonly AnswerClaim[]
  readonly when?: keyof typeof LABEL_KEYS
  readonly check?: ConclusionCheck | null
}

export function Prelim({ view, version, slot, conclusion, points, when = 'unchecked', check }: Props) {
  const { t } = useTranslation()
  // A warning mark is not enough: once the conclusion of this slot has ended as kept, the
  // challenge is no longer shown. The mark one_sided is handled apart, by a note of its own below
  // the conclusion.
  const isChallenged = isWarnMark(check?.mark) && conclusionEnd(version, slot) !== 'kept'
  return (
    <div className="chat-prelim stack">
      <p className="label">{t(`chat.prelim.${LABEL_KEYS[when]}`)}</p>
      <div>
        <ChatProse text={withoutDirectionMarks(conclusion)} />
        {isChallenged && <span className="is-warn">{t('chat.prelim.challenged')}</span>}
      </div>
      {check?.mark === 'one_sided' && <p className="note">{t('chat.prelim.conclusionUnchecked')}</p>}
      {points.length > 0 && (
        <ul className="chat-prelim__points">
          {points.map(({ claimId, text }) => (
            <li key={claimId} dir="auto">
              {inline(text)}
            </li>
          ))}
        </ul>
      )}
      <p className="note">{t('chat.prelim.from', { seat: templateSeatName(view, version, slot) })}</p>
    </div>
  )
}
