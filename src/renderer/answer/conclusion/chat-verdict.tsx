/** The conclusion of a version, with who said it and what the other seat made of it. */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { DIFFERING } from '../../../shared/rules/edits'
import { pointText, summaryOf } from '../../../shared/rules/summaries'
import { classNames } from '../../controls/class-names'
import { Notice } from '../../controls/notice'
import { isWarnMark } from '../../selectors/marks'
import { useTranslation } from '../../texts/i18n'
import { standText } from '../../texts/labels/checks'
import { NoteLines } from '../bodies/note-lines'
import { synthesisLine } from '../model/claim-notes'
import { objectionsTo, objectionToAll } from '../model/objections'
import { seatKeyOf, templateSeatName } from '../model/seats'
import { type ChosenVerdict, replacedConclusion, shownVerdict, type VerdictLead } from '../model/verdict'
import { hasOneLine } from '../prose/blocks'
import { ConclusionText } from '../prose/conclusion-text'
import { inline } from '../prose/inline'
import { ChatDecision } from './decision'
import '../marks/voices.css'

type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

type SeatProps = VersionProps & { readonly slot: SeatSlot }

type VerdictProps = VersionProps & { readonly verdict: ChosenVerdict }

type ChatVerdictProps = VersionProps & {
  /** Draws the conclusion's text in place of the plain summary. */
  readonly lead?: (lead: VerdictLead) => ReactNode
  /** The detail layout around it, which shows the decision conditions itself. */
  readonly detail?: 'deep' | 'quick'
  readonly children?: ReactNode
}

export function ChatVerdict({ view, version, lead, detail, children }: ChatVerdictProps) {
  const shown = shownVerdict(view, version)
  if (shown?.kind !== 'shown') return null
  const { verdict, rival } = shown
  return (
    <Conclusion>
      {rival === null ? (
        <Chosen view={view} version={version} verdict={verdict} lead={lead} detail={detail} />
      ) : (
        <Rivals view={view} version={version} verdicts={[verdict, rival]} />
      )}
      {children}
      {version.answer !== null && detail === undefined && (
        <ChatDecision view={view} version={version} answer={version.answer} />
      )}
    </Conclusion>
  )
}

type ChosenProps = VerdictProps & Pick<ChatVerdictProps, 'lead' | 'detail'>

function Chosen({ view, version, verdict, lead, detail }: ChosenProps) {
  const { slot, summary, mark, deep } = verdict
  const pair = version.snapshot.tier !== 'single'
  const checked = pair && mark === 'agreed'
  return (
    <>
      {lead ? lead({ slot, summary, checked }) : <ConclusionText summary={summary} checked={checked} />}
      {pair && detail !== 'deep' && <ByLine view={view} version={version} verdict={verdict} />}
      {pair && !deep && <Objections view={view} version={version} slot={slot} />}
    </>
  )
}

/** Who said the conclusion, and what the other seat made of it. */
export function VerdictNotes({ verdict, ...of }: VerdictProps) {
  return (
    <div className="stack">
      <ByLine {...of} verdict={verdict} />
      <Objections {...of} slot={verdict.slot} />
    </div>
  )
}

function Objections({ slot, ...of }: SeatProps) {
  return (
    <>
      <Objection {...of} slot={slot} />
      <RejectedConclusion {...of} slot={otherSlot(slot)} />
    </>
  )
}

/** Both conclusions, the better founded first, each with what the other seat made of it. */
function Rivals({ view, version, verdicts }: VersionProps & { readonly verdicts: readonly ChosenVerdict[] }) {
  const { t } = useTranslation()
  return (
    <>
      <p className="note">{t('chat.tpl.rivals')}</p>
      <div className="sides">
        {verdicts.map((verdict) => (
          <div
            key={verdict.slot}
            className="voice voice--conclusion"
            data-seat={seatKeyOf(view, version, verdict.slot)}
          >
            <ConclusionText summary={verdict.summary} />
            <ByLine view={view} version={version} verdict={verdict} />
            <NoteLines lines={objectionsTo(t, view, version, verdict)} />
          </div>
        ))}
      </div>
    </>
  )
}

function Conclusion({ children }: { readonly children: ReactNode }) {
  const { t } = useTranslation()
  return (
    <section className="chat-verdict stack">
      <h3 className="label">{t('chat.tpl.conclusion')}</h3>
      {children}
    </section>
  )
}

function ByLine({ view, version, verdict: { slot, mark: given, edits } }: VerdictProps) {
  const { t } = useTranslation()
  if (version.answer?.tier === 'deep')
    return <p className="note">{synthesisLine(t, view, version, version.answer)}</p>
  const owner = templateSeatName(view, version, slot)
  const reviewer = templateSeatName(view, version, otherSlot(slot), 'check')
  // Whoever agrees to the conclusion may still name another figure in it.
  const mark = given === 'agreed' && edits.some(({ kind }) => DIFFERING.has(kind)) ? 'disputed' : given
  const status = mark === 'agreed' && edits.length > 0 ? t('chat.tpl.agreesWithChanges') : standText(t, mark)
  return (
    <p className={classNames('note', isWarnMark(mark) && 'is-warn')}>
      {t('chat.tpl.verdictBy', { owner, reviewer, status })}
    </p>
  )
}

/** What the other seat holds against the shown conclusion. */
function Objection({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  return <NoteLines lines={objectionToAll(t, view, version, slot)} />
}

/**
 * The conclusion that was not chosen, when the check found it wrong or without a basis. What it has of several lines,
 * such as a table or a letter, stands among the originals only.
 */
function RejectedConclusion({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  const check = version.conclusionChecks?.[slot]
  const answer = version.initial[slot]
  if (!isWarnMark(check?.mark) || answer === undefined) return null
  // The answer's card tells that the preliminary conclusion was replaced, and why.
  if (version.answer !== null && replacedConclusion(view, version)?.slot === slot) return null
  const { lead, points } = summaryOf(answer)
  const shortPoints = points.filter(({ text }) => hasOneLine(text)).map(pointText)
  return (
    <Notice tone="warn">
      {templateSeatName(view, version, slot) + t('chat.colon')}
      <bdi className="chat-verdict__rejected">{inline([lead, ...shortPoints].join('\n'))}</bdi>
      <br />
      {templateSeatName(view, version, otherSlot(slot), 'check') + t('chat.colon')}
      {inline(check?.finding?.checkableReason ?? '')}
    </Notice>
  )
}
