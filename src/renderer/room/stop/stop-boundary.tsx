/** A version that has no answer and no longer runs: what was done, what it obtained, and how to go on. */
import { otherSlot } from '../../../shared/question/vocabulary'
import { summaryOf } from '../../../shared/rules/summaries'
import { ChatVerdict } from '../../answer/conclusion/chat-verdict'
import { ChatRawAnswers } from '../../answer/conclusion/raw-answers'
import { seatKeyOf, seatProduct, templateSeatName } from '../../answer/model/seats'
import { draftOf } from '../../answer/model/verdict'
import { ChatProse } from '../../answer/prose/chat-prose'
import { inline } from '../../answer/prose/inline'
import { SummaryText } from '../../answer/prose/summary-text'
import { Kv } from '../../controls/field-lists'
import { Disclosure } from '../../controls/fold'
import { findingRows, type StopItem, stopItems } from '../../selectors/findings'
import { checkOf, landedSlots } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { checkLine } from '../basis/summary-lines'
import { Findings } from '../blocks/findings'
import { StopDecision, type StoppedVersion } from './stop-decision'
import { itemText, leadText } from './stop-texts'
import '../../answer/marks/marks.css'
import './stop-boundary.css'

type StopBoundaryProps = StoppedVersion & {
  /** The version is the question's last one. */
  readonly current: boolean
}

export function ChatStopBoundary({ current, ...stopped }: StopBoundaryProps) {
  const { t } = useTranslation()
  const { view, stage } = stopped
  return (
    <div className="chat-stop">
      {stage === 'stopped' && (
        <>
          {view.tier === 'single' ? <p>{t('chat.stop.leadSingle')}</p> : <Ledger {...stopped} />}
          <Obtained {...stopped} />
        </>
      )}
      {stage === 'oneSeat' && <LoneAnswer {...stopped} />}
      {current && <StopDecision {...stopped} />}
    </div>
  )
}

function Ledger({ view, version, stop }: StoppedVersion) {
  const { t } = useTranslation()
  const { done, pending } = stopItems(version)
  const listed = (items: readonly StopItem[]) =>
    items.map((item) => itemText(t, view, version, item)).join(t('chat.dot')) || t('chat.stop.none')
  return (
    <div className="chat-stop__ledger stack">
      <p>{leadText(t, stop, version.checked !== null, version.synthesis !== null)}</p>
      <Kv
        rows={[
          [t('chat.stop.done'), listed(done)],
          [t('chat.stop.pending'), listed(pending)],
        ]}
      />
    </div>
  )
}

/** All that the seats had finished by then: the answer in the making, and their own first answers. */
function Obtained({ view, version }: StoppedVersion) {
  const isChecked = version.checked !== null && version.synthesis === null
  return (
    <>
      {isChecked ? (
        <ChatVerdict view={view} version={version} />
      ) : (
        <Unchecked view={view} version={version} />
      )}
      <ChatRawAnswers view={view} version={version} />
    </>
  )
}

function Unchecked({ view, version }: Pick<StoppedVersion, 'view' | 'version'>) {
  const { t } = useTranslation()
  const { synthesis, initial } = version
  const summary = synthesis === null ? draftOf(view, version)?.summary : summaryOf(synthesis)
  if (summary === undefined) return null
  // The first answers of a pair follow below.
  const fullText = synthesis?.text ?? (view.tier === 'single' ? initial.A?.analysis : undefined)
  return (
    <section className="stack">
      <div className="row">
        <h3 className="label">{t('chat.stream.result')}</h3>
        <span className="mark is-warn">{t('chat.stream.unverified')}</span>
      </div>
      <SummaryText summary={summary} />
      <FullText label={t('chat.stream.resultFull')} text={fullText} />
      <p className="note">{t('chat.stream.resultNote')}</p>
    </section>
  )
}

function FullText({ label, text }: { readonly label: string; readonly text: string | undefined }) {
  if (!text) return null
  return (
    <Disclosure label={label}>
      <ChatProse text={text} />
    </Disclosure>
  )
}

/** The first answer of the one seat that gave any. */
function LoneAnswer({ view, version }: StoppedVersion) {
  const { t } = useTranslation()
  const [slot = 'A'] = landedSlots(version)
  const answer = version.initial[slot]
  const essential = answer?.claims.filter((claim) => claim.essential) ?? []
  // The other seat may have checked this answer before its own failed.
  const peer = otherSlot(slot)
  const checked = checkOf(version, peer) && checkLine(t, view, version, peer)
  return (
    <section className="chat-stop__lone stack" data-seat={seatKeyOf(view, version, slot)}>
      <p className="note">
        <b>{t('chat.stop.seatAnswer', { seat: templateSeatName(view, version, slot) })}</b>{' '}
        {!checked && (
          <span className="is-warn">
            {t('chat.failure.unchecked', { peer: seatProduct(view, version, peer, 'check') })}
          </span>
        )}
      </p>
      {answer && <SummaryText summary={summaryOf(answer)} />}
      <FullText label={t('chat.detail.raw.full')} text={answer?.analysis} />
      {essential.length > 0 && (
        <ul className="chat-stop__claims">
          {essential.map(({ claimId, text }) => (
            <li key={claimId} dir="auto">
              {inline(text)}
            </li>
          ))}
        </ul>
      )}
      {checked && <p className="note">{checked}</p>}
      {checked && <Findings view={view} version={version} rows={findingRows(view, version)} />}
    </section>
  )
}
