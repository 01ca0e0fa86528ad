/** What stays open between the seats: the disagreements that the answer sets out, and the claims left in doubt. */
import type { CheckedClaim } from '../../../shared/question/checks'
import { otherSlot } from '../../../shared/question/vocabulary'
import { NoteLines } from '../../answer/bodies/note-lines'
import { changesBelow, objectionsTo } from '../../answer/model/objections'
import { seatProduct } from '../../answer/model/seats'
import { verdictsOf } from '../../answer/model/verdict'
import { inline } from '../../answer/prose/inline'
import { Kv, type KvRow } from '../../controls/field-lists'
import { openInReply } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import type { VersionProps } from './parts'
import { claimsInDoubt, openPoints, statedDisagreements } from './sections'

export function Disputes({ view, version }: VersionProps) {
  const { t } = useTranslation()
  if (openPoints(version) === 0) {
    const isChecked = version.checked !== null
    return (
      <p className="is-muted">{t(isChecked ? 'chat.dispute.none' : 'chat.detail.pending.afterChecks')}</p>
    )
  }
  return (
    <>
      {statedDisagreements(version).map(({ id, question, stances, settledBy }) => (
        <div key={id} className="panel-entry stack">
          <p className="panel-entry__lead">{inline(question)}</p>
          <Kv
            rows={[
              ...stances.map(({ slot, label }): KvRow => [seatProduct(view, version, slot), inline(label)]),
              [t('chat.dispute.unresolved'), inline(settledBy)],
            ]}
          />
        </div>
      ))}
      <InReply view={view} version={version} />
      {claimsInDoubt(version).map((entry) => (
        <Dispute key={entry.claim.claimId} view={view} version={version} entry={entry} />
      ))}
    </>
  )
}

/** Two replies that say different things, or each change that the author of the one does not agree to. */
function InReply({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const { areRivals, refused } = openInReply(version)
  const verdicts = verdictsOf(view, version)
  if (areRivals) {
    return (
      <div className="panel-entry stack">
        <p className="panel-entry__lead">{t('chat.dispute.rivals')}</p>
        <NoteLines lines={verdicts.flatMap((verdict) => objectionsTo(t, view, version, verdict))} />
      </div>
    )
  }
  return verdicts.flatMap((verdict) =>
    changesBelow(t, view, version, { ...verdict, edits: refused }).map((text) => (
      <div key={text} className="panel-entry">
        <p>{inline(text)}</p>
      </div>
    )),
  )
}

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
