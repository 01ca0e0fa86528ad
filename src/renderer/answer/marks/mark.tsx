/** The button that says how the cross-check marked a claim, and opens the explanation. */
import type { CheckedClaim } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { isWarnMark } from '../../selectors/marks'
import { useTranslation } from '../../texts/i18n'
import { markLabel } from '../../texts/labels/checks'
import { templateSeatName } from '../model/seats'
import './marks.css'

type MarkProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly entry: CheckedClaim
  readonly open: boolean
  readonly onToggle: () => void
}

export function Mark({ view, version, entry, open, onToggle }: MarkProps) {
  const { t } = useTranslation()
  const label = entry.source
    ? t('chat.cq.agreedSource')
    : markLabel(t, entry.mark, templateSeatName(view, version, entry.owner))
  return (
    <button
      type="button"
      className={classNames('mark', isWarnMark(entry.mark) && 'is-warn')}
      aria-expanded={open}
      onClick={onToggle}
    >
      {`${label} ›`}
    </button>
  )
}
