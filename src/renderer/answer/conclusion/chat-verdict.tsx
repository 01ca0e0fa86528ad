/** The conclusion of a version, with who said it and what the other seat made of it. */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { classNames } from '../../controls/class-names'
import { Notice } from '../../controls/notice'
import { isWarnMark } from '../../selectors/marks'
import { useLanguage } from '../../texts/i18n'
import { markLabel } from '../../texts/labels/checks'
import { synthesisLine } from '../model/claim-notes'
import { templateSeatName } from '../model/seats'
import { type ChosenVerdict, shownVerdict, type VerdictLead, verdictOf } from '../model/verdict'
import { inline } from '../prose/inline'
import { SummaryText } from '../prose/summary-text'
import { ChatDecision } from './decision'

type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

type SeatProps = VersionProps & { readonly slot: SeatSlot }

type ChatVerdictProps = VersionProps & {
  /** Draws the conclusion's text in place of the plain summary. */
  readonly lead?: (lead: VerdictLead) => ReactNode
  /** Stands here while no seat has a verdict at all. */
  readonly draft?: ReactNode
  /** The detail layout around it, which shows the decision conditions itself. */
  readonly detail?: 'deep' | 'quick'
  readonly children?: ReactNode
}

export function ChatVerdict({ view, version, lead, draft, detail, children }: ChatVerdictProps) {
  const { t } = useTranslation()
  const shown = shownVerdict(view, version)
  if (shown?.kind === 'choicePending') return <p className="note">{t('chat.tpl.choicePending')}</p>
  const pair = version.snapshot.tier !== 'single'

  if (shown === null) {
    // What is held back until it is checked must not show as a draft either.
    if (!draft || verdictOf(view, version) !== null || version.snapshot.outputScope.kind === 'choice')
      return null
    return (
      <Conclusion>
        {draft}
        {pair && <p className="note">{t('chat.stream.draft')}</p>}
      </Conclusion>
    )
  }

  const { slot, summary, mark, deep } = shown.verdict
  const checked = pair && mark === 'agreed'
  return (
    <Conclusion>
      {lead ? lead({ slot, summary, checked }) : <SummaryText summary={summary} checked={checked} />}
      {pair && detail !== 'deep' && <ByLine view={view} version={version} verdict={shown.verdict} />}
      {pair && !deep && <Objection view={view} version={version} slot={slot} />}
      {pair && version.answer === null && <Preliminary view={view} version={version} slot={slot} />}
      {pair && !deep && <RejectedConclusion view={view} version={version} slot={otherSlot(slot)} />}
      {children}
      {version.answer !== null && detail === undefined && (
        <ChatDecision view={view} answer={version.answer} />
      )}
    </Conclusion>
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

function ByLine({
  view,
  version,
  verdict: { slot, mark },
}: VersionProps & { readonly verdict: ChosenVerdict }) {
  const { t } = useTranslation()
  if (version.answer?.tier === 'deep')
    return <p className="note">{synthesisLine(t, view, version, version.answer)}</p>
  const owner = templateSeatName(view, version, slot)
  const reviewer = templateSeatName(view, version, otherSlot(slot), 'check')
  const status = mark === 'one_sided' ? t('chat.tpl.unjudged') : markLabel(t, mark, owner)
  return (
    <p className={classNames('note', isWarnMark(mark) && 'is-warn')}>
      {t('chat.tpl.verdictBy', { owner, reviewer, status })}
    </p>
  )
}

/** What the other seat holds against the shown conclusion. */
function Objection({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  const check = version.conclusionChecks?.[slot]
  if (!check?.finding || check.mark === 'agreed') return null
  const { checkableReason, proposedCorrection } = check.finding
  return (
    <p className="note">
      {templateSeatName(view, version, otherSlot(slot), 'check') + t('chat.colon') + checkableReason}
      {proposedCorrection && <br />}
      {proposedCorrection && t('chat.quick.correction', { text: proposedCorrection })}
    </p>
  )
}

function Preliminary({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  const betweenSentences = useLanguage() === 'zh' ? '' : ' '
  const from = t('chat.tpl.preliminary', { seat: templateSeatName(view, version, slot) })
  return <Notice>{t('chat.prelim.label') + betweenSentences + from}</Notice>
}

/** The conclusion that was not chosen, when the check found it wrong or without a basis. */
function RejectedConclusion({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  const check = version.conclusionChecks?.[slot]
  if (!isWarnMark(check?.mark)) return null
  return (
    <Notice tone="warn">
      {templateSeatName(view, version, slot) + t('chat.colon')}
      <bdi className="chat-verdict__rejected">{inline(version.initial[slot]?.conclusion ?? '')}</bdi>
      <br />
      {templateSeatName(view, version, otherSlot(slot), 'check') + t('chat.colon')}
      {check?.finding?.checkableReason}
    </Notice>
  )
}
