/** What the cross-checks want verified, and their doubts about the question's premise. */
import { useTranslation } from 'react-i18next'
import type { QuestionView } from '../../../shared/question/view'
import type { FindingRow } from '../../selectors/findings'
import { findingHead } from '../../texts/labels/checks'
import { seatShort } from '../../texts/labels/seat-names'
import './blocks.css'

type Props = { readonly view: QuestionView; readonly rows: readonly FindingRow[] }

export function Findings({ view, rows }: Props) {
  const { t } = useTranslation()
  return (
    <ul className="chat-findings stack">
      {rows.map(({ reviewer, finding, premise }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: findings have no id, and a claim can have several
        <li key={place} data-dot="warn">
          {finding === null ? (
            <p>{t('chat.finding.premise', { reason: premise })}</p>
          ) : (
            <>
              <p>{findingHead(t, finding)}</p>
              <p className="note">
                {t('chat.finding.by', { seat: seatShort(view, reviewer), reason: finding.checkableReason })}
              </p>
            </>
          )}
        </li>
      ))}
    </ul>
  )
}
