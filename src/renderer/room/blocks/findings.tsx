/** What the cross-checks want verified, and how they correct the question's premise. */
import type { CheckFinding } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { seatProduct } from '../../answer/model/seats'
import { inline } from '../../answer/prose/inline'
import { inOrder } from '../../controls/in-order'
import type { FindingRow } from '../../selectors/findings'
import { checkedById, settledClaims } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { findingHead } from '../../texts/labels/checks'
import './blocks.css'

/**
 * Both kinds of row arrive in one list. Findings tells them apart by whether finding is null, and
 * passes view and version on unchanged.
 */
type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly rows: readonly FindingRow[]
}

export function Findings({ rows, ...of }: Props) {
  const { t } = useTranslation()
  return (
    <ul className="chat-findings stack">
      {inOrder(rows, (row) =>
        row.finding === null ? (
          <li data-dot="warn">
            <p>{inline(t('chat.finding.premise', { reason: row.premise }))}</p>
          </li>
        ) : (
          <Finding {...of} {...row} />
        ),
      )}
    </ul>
  )
}

/**
 * Extract keeps the row type whose premise is null, so Finding gets a finding without a null test
 * of its own.
 */
type FindingProps = Omit<Props, 'rows'> & Extract<FindingRow, { readonly premise: null }>

function Finding({ view, version, reviewer, target, finding }: FindingProps) {
  const { t } = useTranslation()
  const settled = isSettled(version, finding)
  const head = findingHead(t, finding, settled)
  // Both seats are named for the reader, but the reviewer is named in its role of checking.
  const said = {
    seat: seatProduct(view, version, reviewer, 'check'),
    peer: seatProduct(view, version, target),
    reason: finding.checkableReason,
  }
  return (
    <li data-dot={settled ? 'none' : 'warn'}>
      {head && <p>{inline(head)}</p>}
      <p className="note">{inline(t('chat.finding.by', said))}</p>
    </li>
  )
}

/** An objection to a first answer as a whole is settled once an approved text has taken the place of that answer. */
function isSettled(version: VersionState, { targetClaimId }: CheckFinding): boolean {
  // The order of these tests matters. A settled claim ends the matter at once, while a claim that
  // was checked but not settled stays open, even under an approved deep answer. Thus the last line
  // decides only for targets found in neither lookup, and without an answer it gives false.
  if (settledClaims(version).has(targetClaimId)) return true
  if (checkedById(version).has(targetClaimId)) return false
  return version.answer?.tier === 'deep' && version.answer.review === 'approved'
}
