/**
 * A version that has no answer and no longer runs: what there is of the reply and, of the question's last one, what is
 * missing and how to go on.
 */
import { otherSlot } from '../../../shared/question/vocabulary'
import { ChatRawAnswers } from '../../answer/conclusion/raw-answers'
import type { ShowSource } from '../../answer/detail/detail-state'
import { seatProduct, templateSeatName } from '../../answer/model/seats'
import { shownVerdict } from '../../answer/model/verdict'
import { inline } from '../../answer/prose/inline'
import { Kv } from '../../controls/field-lists'
import { Disclosure } from '../../controls/fold'
import { differsSoFar, findingRows, type StopItem, stopItems } from '../../selectors/findings'
import { checkOf, landedSlots } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { checkLine } from '../basis/summary-lines'
import { Findings } from '../blocks/findings'
import { ReplySoFar } from '../blocks/reply-so-far'
import { StopDecision, type StoppedVersion } from './stop-decision'
import { itemText, leadText } from './stop-texts'
import './stop-boundary.css'

type StopBoundaryProps = StoppedVersion & {
  /** The version is the question's last one. */
  readonly current: boolean
  readonly onCite: ShowSource
}

export function ChatStopBoundary({ current, onCite, ...stopped }: StopBoundaryProps) {
  const { t } = useTranslation()
  const { view, version, stage } = stopped
  // There is no recommendation to read yet.
  const isHeldBack = shownVerdict(view, version)?.kind === 'choicePending'
  // If only one seat has answered, its answer is the reply above. An organised answer has the originals in its detail.
  const hasOriginals =
    (stage === 'stopped' || isHeldBack) && version.synthesis === null && landedSlots(version).length > 0
  const reply = <ReplySoFar view={view} version={version} live={false} onCite={onCite} />
  if (!current) {
    return (
      <>
        {reply}
        {isHeldBack && <ChatRawAnswers view={view} version={version} />}
      </>
    )
  }
  return (
    <>
      {reply}
      <div className="chat-below chat-stop">
        {stage === 'stopped' && <Missing {...stopped} />}
        {stage === 'oneSeat' && <OneSide {...stopped} />}
        <StopDecision {...stopped} />
        {hasOriginals &&
          (isHeldBack ? (
            <ChatRawAnswers view={view} version={version} />
          ) : (
            <Disclosure label={t('chat.stop.originals')}>
              <ChatRawAnswers view={view} version={version} />
            </Disclosure>
          ))}
      </div>
    </>
  )
}

function Missing({ view, version, stop }: StoppedVersion) {
  const { t } = useTranslation()
  if (view.tier === 'single') return <p>{t('chat.stop.leadSingle')}</p>
  const { done, pending } = stopItems(version)
  const listed = (items: readonly StopItem[]) =>
    items.map((item) => itemText(t, view, version, item)).join(t('chat.dot')) || t('chat.stop.none')
  return (
    <div className="chat-stop__ledger stack">
      {shownVerdict(view, version) && <p>{leadText(t, stop, version)}</p>}
      {differsSoFar(version) && <p className="is-warn">{t('chat.prelim.second.diff')}</p>}
      <Kv
        rows={[
          [t('chat.stop.done'), listed(done)],
          [t('chat.stop.pending'), listed(pending)],
        ]}
      />
    </div>
  )
}

/** Whose answer it is that stands there alone, and what the other seat made of it before its own failed. */
function OneSide({ view, version }: StoppedVersion) {
  const { t } = useTranslation()
  const [slot = 'A'] = landedSlots(version)
  const answer = version.initial[slot]
  const essential = answer?.claims.filter((claim) => claim.essential) ?? []
  const peer = otherSlot(slot)
  const checked = checkOf(version, peer) && checkLine(t, view, version, peer)
  return (
    <div className="stack">
      <p className="note">
        <b>{t('chat.stop.seatAnswer', { seat: templateSeatName(view, version, slot) })}</b>{' '}
        {!checked && (
          <span className="is-warn">
            {t('chat.failure.unchecked', { peer: seatProduct(view, version, peer, 'check') })}
          </span>
        )}
      </p>
      {checked && <p className="note">{checked}</p>}
      {checked && <Findings view={view} version={version} rows={findingRows(view, version)} />}
      {essential.length > 0 && (
        <Disclosure label={t('chat.tpl.claims', { n: essential.length })}>
          <ul className="chat-stop__claims">
            {essential.map(({ claimId, text }) => (
              <li key={claimId} dir="auto">
                {inline(text)}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </div>
  )
}
