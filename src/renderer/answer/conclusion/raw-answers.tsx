/** What each seat answered by itself, side by side, and how the other marked its claims. */
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { presentMark } from '../../../shared/rules/quick-groups'
import { summaryOf } from '../../../shared/rules/summaries'
import { Disclosure } from '../../controls/fold'
import { checkedById, settledClaims } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { standText } from '../../texts/labels/checks'
import { NoteLines } from '../bodies/note-lines'
import { Section } from '../marks/section'
import { claimExtras } from '../model/claim-notes'
import { seatKeyOf, slotsByLanding, templateSeatName } from '../model/seats'
import { ChatProse } from '../prose/chat-prose'
import { inline } from '../prose/inline'
import { SummaryText } from '../prose/summary-text'
import '../marks/voices.css'

type VersionProps = { readonly view: QuestionView; readonly version: VersionState }

type SeatProps = VersionProps & { readonly slot: SeatSlot }

export function ChatRawAnswers({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const slots = slotsByLanding(view, version)
  if (version.snapshot.tier === 'single' || slots.length === 0) return null
  return (
    <Section name="raw" title={t('chat.tpl.raw')}>
      <p className="note">{t('chat.answer.backToBack')}</p>
      <div className="sides">
        {slots.map((slot) => (
          <RawAnswer key={slot} view={view} version={version} slot={slot} />
        ))}
      </div>
    </Section>
  )
}

function RawAnswer({ view, version, slot }: SeatProps) {
  const { t } = useTranslation()
  const answer = version.initial[slot]
  if (answer === undefined) return null
  return (
    <div className="voice" data-seat={seatKeyOf(view, version, slot)}>
      <b>{templateSeatName(view, version, slot)}</b>
      <SummaryText summary={summaryOf(answer)} />
      {answer.analysis && (
        <Disclosure label={t('chat.detail.raw.full')}>
          <ChatProse text={answer.analysis} />
        </Disclosure>
      )}
      {answer.claims.length > 0 && (
        <Disclosure label={t('chat.tpl.claims', { n: answer.claims.length })}>
          <RawClaims view={view} version={version} slot={slot} claims={answer.claims} />
        </Disclosure>
      )}
    </div>
  )
}

function RawClaims({ view, version, slot, claims }: SeatProps & { readonly claims: readonly AnswerClaim[] }) {
  const { t } = useTranslation()
  const checked = checkedById(version)
  const settled = settledClaims(version)
  const owner = templateSeatName(view, version, slot)
  const reviewer = templateSeatName(view, version, otherSlot(slot), 'check')
  return (
    <ul className="stack">
      {claims.map((claim) => {
        const entry = checked.get(claim.claimId)
        const mark = entry && presentMark({ claimId: claim.claimId, mark: entry.mark }, settled)
        return (
          <li key={claim.claimId}>
            <p dir="auto">{inline(claim.text)}</p>
            {mark && (
              <p className="note">
                {t('chat.tpl.verdictBy', { owner, reviewer, status: standText(t, mark) })}
              </p>
            )}
            <NoteLines lines={claimExtras(claim)} />
          </li>
        )
      })}
    </ul>
  )
}
