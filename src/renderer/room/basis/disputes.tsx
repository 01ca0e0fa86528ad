/** What stays open between the seats: the disagreements that the answer sets out, and the points on the reply. */
import type { CheckedClaim } from '../../../shared/question/checks'
import { otherSlot } from '../../../shared/question/vocabulary'
import { settlingOf } from '../../../shared/rules/dispute'
import { pointLines } from '../../answer/model/objections'
import { reservationLines } from '../../answer/model/reservations'
import { seatProduct } from '../../answer/model/seats'
import { inline } from '../../answer/prose/inline'
import { Kv, type KvRow } from '../../controls/field-lists'
import { useTranslation } from '../../texts/i18n'
import type { VersionProps } from './parts'
import { openMatters } from './sections'

/**
 * Shows what openMatters reports as unsettled, or one muted line when its count is zero. Stated
 * disagreements come first with each seat's stance, then the settling text, then reservations and
 * non-claim points as plain lines, and last the claim points. Each claim point gets a block of its
 * own from Dispute, which sets the claim against the checker's reason.
 */
export function Disputes({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const { organised, stated, points, count, pending } = openMatters(view, version)
  // Zero has two meanings: with pending null nothing is open, otherwise it is too early to tell
  // and the text names the awaited stage, such as chat.detail.pending.afterChecks.
  if (count === 0) {
    return (
      <p className="is-muted">
        {t(pending === null ? 'chat.dispute.none' : `chat.detail.pending.${pending}`)}
      </p>
    )
  }
  const settling = settlingOf(version)
  // Claim points are held back here because the last block renders them through Dispute; left in,
  // they would appear twice.
  const others = points.filter(({ kind }) => kind !== 'claim')
  // Without an organised answer there are no reservations to list, but the points still are.
  const lines = [
    ...(organised ? reservationLines(t, view, version, organised) : []),
    ...pointLines(t, view, version, others),
  ]
  return (
    <>
      {stated.map(({ id, question, stances, settledBy }) => (
        <div key={id} className="panel-entry stack">
          <p className="panel-entry__lead">{inline(question)}</p>
          <Kv
            rows={[
              ...stances.map(({ slot, label }): KvRow => [seatProduct(view, version, slot), inline(label)]),
              [t('chat.detail.dispute.settle'), inline(settledBy)],
            ]}
          />
        </div>
      ))}
      {settling && (
        <div className="panel-entry">
          <p>{inline(settling)}</p>
        </div>
      )}
      {lines.map((text) => (
        <div key={text} className="panel-entry">
          <p>{inline(text)}</p>
        </div>
      ))}
      {points.map(
        (point) =>
          point.kind === 'claim' && (
            <Dispute key={point.entry.claim.claimId} view={view} version={version} entry={point.entry} />
          ),
      )}
    </>
  )
}

/**
 * The first row is headed by the seat opposite the owner, since that is the one that checked the
 * claim. A missing finding leaves that row's text blank, and the correction and evidence rows are
 * added only when the finding carries them.
 */
function Dispute({ view, version, entry }: VersionProps & { readonly entry: CheckedClaim }) {
  const { t } = useTranslation()
  const { claim, owner, mark, finding } = entry
  const rows: KvRow[] = [
    [seatProduct(view, version, otherSlot(owner), 'check'), inline(finding?.checkableReason ?? '')],
  ]
  if (finding?.proposedCorrection)
    rows.push([t('chat.dispute.correction'), inline(finding.proposedCorrection)])
  if (finding?.requiresNewEvidence) rows.push([t('chat.dispute.unresolved'), t('chat.dispute.needsEvidence')])
  return (
    <div className="panel-entry stack">
      <p className="panel-entry__lead">
        {seatProduct(view, version, owner) + t('chat.colon')}
        <bdi>{inline(claim.text)}</bdi>
      </p>
      {mark === 'unsupported' && <p className="note">{t('chat.dispute.unsupportedNote')}</p>}
      <Kv rows={rows} />
    </div>
  )
}
