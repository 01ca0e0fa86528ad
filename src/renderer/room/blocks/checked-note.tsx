/**
 * Whose reply stands there, and what the checks left open in it. Once the user has written on, that line opens all the
 * rest, as below a finished answer.
 */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { ChatRawAnswers } from '../../answer/conclusion/raw-answers'
import { doubtsOf } from '../../answer/model/doubts'
import { replyLine } from '../../answer/model/reply-line'
import { inline } from '../../answer/prose/inline'
import { classNames } from '../../controls/class-names'
import { Disclosure } from '../../controls/fold'
import { inOrder } from '../../controls/in-order'
import { currentVersion, landedSlots } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { Outcome } from '../stream/interjection'
import './blocks.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Stands beside the line. */
  readonly children: ReactNode
}

/**
 * Stacks the doubts above one line on the reply. The children come before that line whether it
 * folds or not, and its warning colours the row around both.
 */
export function CheckedNote({ view, version, children }: Props) {
  const { t } = useTranslation()
  // Both are worked out on every render from the view and the version; nothing is kept between
  // renders, so the note follows a check as soon as it comes in.
  const [doubts, line] = [doubtsOf(t, view, version), replyLine(t, view, version)]
  // Both conditions are needed: the version is not the current one, compared by identity, and at
  // least one seat has landed. Otherwise the same text stands as a plain paragraph, so there is no
  // fold for a version in which no seat has landed.
  const hasFold = version !== currentVersion(view) && landedSlots(version).length > 0
  return (
    <div className="stack">
      {inOrder(doubts, ({ text, warn }) => (
        <p dir="auto" className={classNames('note', warn && 'is-warn')}>
          {inline(text)}
        </p>
      ))}
      <div className={classNames('chat-behind', line.warn && 'is-warn')}>
        {children}
        {hasFold ? (
          <Disclosure label={`${line.text} ›`}>
            <ChatRawAnswers view={view} version={version} />
            <Outcome view={view} version={version} />
          </Disclosure>
        ) : (
          <p dir="auto" className={classNames('note', line.warn && 'is-warn')}>
            {inline(line.text)}
          </p>
        )}
      </div>
    </div>
  )
}
