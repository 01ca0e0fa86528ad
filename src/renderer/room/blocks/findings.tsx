/** What the cross-checks want verified, and their doubts about the question's premise. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { seatProduct } from '../../answer/model/seats'
import { inline } from '../../answer/prose/inline'
import { inOrder } from '../../controls/in-order'
import type { FindingRow } from '../../selectors/findings'
import { useTranslation } from '../../texts/i18n'
import { findingHead } from '../../texts/labels/checks'
import './blocks.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly rows: readonly FindingRow[]
}

export function Findings({ view, version, rows }: Props) {
  const { t } = useTranslation()
  return (
    <ul className="chat-findings stack">
      {inOrder(rows, ({ reviewer, finding, premise }) => (
        <li data-dot="warn">
          {finding === null ? (
            <p>{inline(t('chat.finding.premise', { reason: premise }))}</p>
          ) : (
            <>
              <p>{inline(findingHead(t, finding))}</p>
              <p className="note">
                {inline(
                  t('chat.finding.by', {
                    seat: seatProduct(view, version, reviewer, 'check'),
                    reason: finding.checkableReason,
                  }),
                )}
              </p>
            </>
          )}
        </li>
      ))}
    </ul>
  )
}
