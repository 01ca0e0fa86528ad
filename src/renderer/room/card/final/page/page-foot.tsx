/** What is unsettled about the reply, the line that opens all the rest, and the copy. */
import { Fragment, useRef } from 'react'
import type { VersionAnswer, VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { Reservations } from '../../../../answer/bodies/reservations'
import { JumpLink } from '../../../../answer/detail/deep/jump-link'
import { type DetailState, disputeKey, FOLDED_DETAIL } from '../../../../answer/detail/detail-state'
import { showBelow } from '../../../../answer/detail/stream-scroll'
import { doubtsOf } from '../../../../answer/model/doubts'
import { replyLine } from '../../../../answer/model/reply-line'
import { inline } from '../../../../answer/prose/inline'
import { UserUrlNotice } from '../../../../answer/sources/user-url-notice'
import { LinkButton } from '../../../../controls/button'
import { classNames } from '../../../../controls/class-names'
import { inOrder } from '../../../../controls/in-order'
import { StateText } from '../../../../controls/signs'
import { keepOpen } from '../../../../state/appearance'
import { useTranslation } from '../../../../texts/i18n'
import { CopyReply } from '../copy-reply'

/**
 * Whether the detail is open is decided by the caller. The foot only asks for a change through
 * `detail`, and shows the new state once `open` comes back changed.
 */
type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly answer: VersionAnswer
  readonly detail: DetailState
  readonly open: boolean
}

export function PageFoot({ view, version, answer, detail, open }: Props) {
  const { t } = useTranslation()
  // The element is null until the footer is mounted, hence the test before it is scrolled to.
  const foot = useRef<HTMLElement>(null)
  // The beginning is the button that opens the detail. Each site behind it is a button of its own,
  // so a click on a name leads to the source without opening or folding anything. The first site
  // follows a dot, the later ones a joiner.
  const { beginning, warn, sites, more } = replyLine(t, view, version)
  const toggle = () => {
    detail.setOpen(FOLDED_DETAIL, !open)
    // Folding does two things: it closes this answer, and it ends the lasting choice to keep
    // details open. Opening touches no setting, and only brings what now stands under the foot
    // into sight.
    if (open) keepOpen('answerDetail', false)
    else if (foot.current) showBelow(foot.current)
  }
  return (
    <>
      <Doubts view={view} version={version} answer={answer} detail={detail} />
      <footer className="answer-page__foot" ref={foot}>
        <p className={classNames('answer-page__line', warn && 'is-warn')}>
          <button type="button" aria-expanded={open} onClick={toggle}>
            {beginning}
          </button>
          {sites.map(({ host, sourceId }, place) => (
            <Fragment key={host}>
              {t(place === 0 ? 'chat.dot' : 'chat.joiner')}
              <LinkButton onClick={() => detail.panel?.(sourceId)}>{host}</LinkButton>
            </Fragment>
          ))}
          {more && t('chat.dot') + more}&nbsp;<i aria-hidden>›</i>
        </p>
        <CopyReply view={view} version={version} />
      </footer>
    </>
  )
}

/**
 * The order is fixed: reservations of a deep reply that has open items, the notice on pages the
 * user named, the doubts, and last the disagreements. A doubt about a rival answer leads to the
 * raw originals, a disagreement to its own place in the detail.
 */
function Doubts({ view, version, answer, detail }: Omit<Props, 'open'>) {
  const { t } = useTranslation()
  const doubts = doubtsOf(t, view, version)
  // Other tiers, and a deep answer without a structure, give an empty list, so the loop below
  // needs no test of its own.
  const disagreements = answer.tier === 'deep' ? (answer.structure?.disagreements ?? []) : []
  return (
    <div className="answer-page__doubts">
      {answer.tier === 'deep' && answer.review === 'open_items' && (
        <Reservations view={view} version={version} answer={answer} />
      )}
      <UserUrlNotice view={view} version={version} />
      {inOrder(doubts, ({ text, warn, isRival }) => (
        <p dir="auto">
          <StateText state={warn ? 'warn' : 'none'}>
            {isRival ? (
              <JumpLink detail={detail} to="raw" className="answer-page__disagreement">
                {inline(text, false)}&nbsp;›
              </JumpLink>
            ) : (
              inline(text)
            )}
          </StateText>
        </p>
      ))}
      {disagreements.map(({ id, question, settledBy }) => (
        <p key={id} dir="auto">
          <StateText state="none">
            <JumpLink detail={detail} to={disputeKey(id)} className="answer-page__disagreement">
              {inline(t('chat.reply.disagree', { question, settledBy }), false)}&nbsp;›
            </JumpLink>
          </StateText>
        </p>
      ))}
    </div>
  )
}
