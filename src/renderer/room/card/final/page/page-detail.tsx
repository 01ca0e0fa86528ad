/** All that stands behind a reply: how it came about, what the other seat made of it, the claims, and the record. */
import { VerdictNotes } from '../../../../answer/conclusion/chat-verdict'
import { ChatDecision } from '../../../../answer/conclusion/decision'
import { answerCopyText } from '../../../../answer/copy/answer-text'
import { type AnswerLayout, layoutOf } from '../../../../answer/detail/layout'
import { verdictOf } from '../../../../answer/model/verdict'
import { CopyButton } from '../../../../controls/copy-button'
import { isClaimless } from '../../../../selectors/version'
import { useTranslation } from '../../../../texts/i18n'
import { partName } from '../../../../texts/labels/progress'
import { Outcome, placeOfOutcome } from '../../../stream/interjection'
import { timeText } from '../../head-time'
import { AnswerBody, type AnswerProps } from '../answer-body'
import { byLine } from '../by-line'
import { FormedToggle } from '../foot'
import { Edits, FirstViews } from './edits'
import { RevisedThesis } from './revised-thesis'

/** In these the fold of the sources says in short when the recommendation holds. */
const SUMS_UP_DECISION: ReadonlySet<AnswerLayout | null> = new Set(['deep_structured', 'quick_groups'])

export function PageDetail({ view, version, answer, detail, onCite }: AnswerProps) {
  const { t } = useTranslation()
  const of = { view, version }
  const verdict = verdictOf(view, version)
  const index = view.versions.indexOf(version)
  const time = timeText(t, view, index, 'final', Date.now(), false)
  return (
    <section className="answer-page__detail" aria-label={partName(t, t('chat.tpl.details'), version)}>
      <FirstViews {...of} />
      <div className="stack">
        <div className="answer-page__made note">
          <p>{byLine(t, view, version)}</p>
          <time>{time}</time>
        </div>
        {answer.tier === 'quick' && verdict && <VerdictNotes {...of} verdict={verdict} />}
        {/* Elsewhere it is told whether the detail is open or not. */}
        {placeOfOutcome(view, version, index) === 'card' && <Outcome {...of} />}
      </div>
      <RevisedThesis {...of} />
      <Edits {...of} />
      {!SUMS_UP_DECISION.has(layoutOf(version)) && <ChatDecision {...of} answer={answer} />}
      <AnswerBody {...of} answer={answer} detail={detail} onCite={onCite} />
      <FormedToggle {...of}>
        {answer.tier !== 'single' && !isClaimless(version) && (
          <CopyButton label={t('chat.foot.copyDetail')} text={() => answerCopyText(t, view, version)} />
        )}
      </FormedToggle>
    </section>
  )
}
