/** The claims that one seat made and the other disputes or finds unsupported. */
import { useTranslation } from 'react-i18next'
import type { CheckedClaim } from '../../../shared/question/checks'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { Kv, type KvRow } from '../../controls/field-lists'
import { seatShort } from '../../texts/labels/seat-names'
import type { VersionProps } from './parts'
import { claimsInDoubt } from './sections'

export function Disputes({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const open = claimsInDoubt(version)
  if (open.length === 0) return <p className="is-muted">{t('chat.panel.none')}</p>
  return open.map((entry) => <Dispute key={entry.claim.claimId} view={view} entry={entry} />)
}

function Dispute({ view, entry }: { readonly view: QuestionView; readonly entry: CheckedClaim }) {
  const { t } = useTranslation()
  const { claim, owner, mark, finding } = entry
  const rows: KvRow[] = [[seatShort(view, otherSlot(owner)), finding?.checkableReason ?? '']]
  if (finding?.proposedCorrection) rows.push([t('chat.dispute.correction'), finding.proposedCorrection])
  if (finding?.requiresNewEvidence) rows.push([t('chat.dispute.unresolved'), t('chat.dispute.needsEvidence')])
  return (
    <div className="panel-entry stack">
      <p className="panel-entry__lead">{seatShort(view, owner) + t('chat.colon') + claim.text}</p>
      {mark === 'unsupported' && <p className="note">{t('chat.dispute.unsupportedNote')}</p>}
      <Kv rows={rows} />
    </div>
  )
}
