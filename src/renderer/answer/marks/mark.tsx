/** The button that says how the cross-check marked a claim, and opens the explanation. */
import type { CheckedClaim } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { useTranslation } from '../../texts/i18n'
import { templateSeatName } from '../model/seats'
import { standingOf } from './standing'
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
  const { claim, mark, owner, source } = entry
  const standing = standingOf(
    t,
    view,
    version,
    { claimId: claim.claimId, mark, owner },
    templateSeatName(view, version, owner),
  )
  return (
    <button
      type="button"
      className={classNames('mark', standing.warn && 'is-warn')}
      aria-expanded={open}
      onClick={onToggle}
    >
      {`${source ? t('chat.cq.agreedSource') : standing.label} ›`}
    </button>
  )
}
