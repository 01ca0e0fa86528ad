/** The claims that one seat made and the other disputes or finds unsupported. */
import { useTranslation } from 'react-i18next'
import type { CheckedClaim } from '../../../shared/question/checks'
import { otherSlot } from '../../../shared/question/vocabulary'
import { seatProduct } from '../../answer/model/seats'
import { Kv, type KvRow } from '../../controls/field-lists'
import type { VersionProps } from './parts'
import { claimsInDoubt } from './sections'

export function Disputes({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const open = claimsInDoubt(version)
  if (open.length === 0) return <p className="is-muted">{t('chat.panel.none')}</p>
  return open.map((entry) => (
    <Dispute key={entry.claim.claimId} view={view} version={version} entry={entry} />
  ))
}

function Dispute({ view, version, entry }: VersionProps & { readonly entry: CheckedClaim }) {
  const { t } = useTranslation()
  const { claim, owner, mark, finding } = entry
  const rows: KvRow[] = [
    [seatProduct(view, version, otherSlot(owner), 'check'), finding?.checkableReason ?? ''],
  ]
  if (finding?.proposedCorrection) rows.push([t('chat.dispute.correction'), finding.proposedCorrection])
  if (finding?.requiresNewEvidence) rows.push([t('chat.dispute.unresolved'), t('chat.dispute.needsEvidence')])
  return (
    <div className="panel-entry stack">
      <p className="panel-entry__lead">{seatProduct(view, version, owner) + t('chat.colon') + claim.text}</p>
      {mark === 'unsupported' && <p className="note">{t('chat.dispute.unsupportedNote')}</p>}
      <Kv rows={rows} />
    </div>
  )
}
