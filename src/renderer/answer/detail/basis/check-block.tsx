/** The fact-check record: what each seat made of the other's facts, and the facts that stay open. */
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { VersionAnswer, VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { classNames } from '../../../controls/class-names'
import { inOrder } from '../../../controls/in-order'
import { settledClaims } from '../../../selectors/version'
import { useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { NoteLines } from '../../bodies/note-lines'
import { correctionNotes } from '../../bodies/row-notes'
import { standingOf } from '../../marks/standing'
import { seatProduct } from '../../model/seats'
import { inline } from '../../prose/inline'
import { factCheckLines, openFacts, usedClaimIds, viewClaimCount } from './fact-checks'
import '../../marks/marks.css'

type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

export function CheckBlock({
  view,
  version,
  answer,
}: VersionProps & { readonly answer: VersionAnswer | null }) {
  const { t } = useTranslation()
  const lines = factCheckLines(t, view, version)
  const open = openFacts(version)
  // Only a deep answer marks its views.
  const views = answer?.tier === 'deep' ? viewClaimCount(version) : 0
  if (lines.length === 0 && open.length === 0 && views === 0) return null
  const used = answer?.tier === 'deep' ? usedClaimIds(answer) : null
  return (
    <div className="fact-checks stack">
      <h4 className="label">{t('chat.detail.checks.title')}</h4>
      {lines.length > 0 && (
        <ul>
          {inOrder(lines, (line) => (
            <li>{line}</li>
          ))}
        </ul>
      )}
      {open.map((entry) => (
        <OpenFact
          key={entry.claim.claimId}
          {...{ view, version, entry }}
          unused={used?.has(entry.claim.claimId) === false}
        />
      ))}
      {views > 0 && <p className="note">{t('chat.detail.checks.views', { n: views })}</p>}
    </div>
  )
}

function OpenFact({
  view,
  version,
  entry,
  unused,
}: VersionProps & { readonly entry: CheckedClaim; readonly unused: boolean }) {
  const { t } = useTranslation()
  const { claim, owner, mark, finding } = entry
  const judged = { claimId: claim.claimId, mark, owner }
  const { label, warn } = standingOf(t, view, version, judged, seatProduct(view, version, owner))
  const isDropped = settledClaims(version).get(claim.claimId) === 'dropped'
  const reviewer = seatProduct(view, version, otherSlot(owner), 'check')
  return (
    <div data-dot={warn ? 'warn' : 'none'}>
      <p>
        {inline(t('chat.detail.quote', { text: claim.text }))}{' '}
        <span className={classNames('mark', warn && 'is-warn')}>
          {dotted(t, [label, unused && !isDropped && t('chat.detail.checks.notUsed')])}
        </span>
      </p>
      {finding && (
        <NoteLines
          lines={[
            `${reviewer}${t('chat.colon')}${finding.checkableReason}`,
            // Nothing is left in the answer that it would correct.
            ...(unused || isDropped ? [] : correctionNotes(t, finding.proposedCorrection)),
          ]}
        />
      )}
    </div>
  )
}
