/**
 * A reply, below what the user has to know first: that it may still change or that a check of it is missing, and what is
 * wrong in a draft that they read.
 */
import { type ReactNode, useRef } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { ShowSource } from '../../answer/detail/detail-state'
import { hasSeenDraft, revealKey } from '../../answer/draft/frame-store'
import { standingAbove } from '../../answer/model/reply-line'
import {
  draftsTold,
  faultsAbove,
  faultsSoFar,
  hadSecondDraft,
  isReadRefuted,
} from '../../answer/model/told-of-drafts'
import { isCheckedBeside, isDraftRead, verdictOf } from '../../answer/model/verdict'
import { classNames } from '../../controls/class-names'
import { useTranslationOf } from '../../texts/i18n'
import { DraftBox } from './draft-box'
import { useSteadyText } from './use-steady-text'
import './cautioned.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Nobody is to act on it yet: it looks like a draft. */
  readonly isDraft: boolean
  readonly onCite: ShowSource
  readonly children: ReactNode
}

export function Cautioned({ view, version, onCite, children, ...given }: Props) {
  const { t, lang } = useTranslationOf(verdictOf(view, version)?.summary.lead ?? version.snapshot.question)
  const isDraft = given.isDraft || isCheckedBeside(view, version)
  const isUndecided = given.isDraft && version.answer === null
  const faults = isUndecided ? faultsSoFar(t, view, version) : faultsAbove(t, view, version)
  const drafts = draftsTold(view, version).filter(
    (slot) => hasSeenDraft(view, version, slot) && !isDraftRead(view, version, slot),
  )
  // What stands above a text may also be about a draft that it has replaced.
  const isWarned = isReadRefuted(view, version)
  // A user who has to act on a draft's mistakes now is not asked to wait.
  const isToAct = isWarned || (faults.length > 0 && !hadSecondDraft(view, version))
  const toWait = isToAct ? null : t('chat.reply.isDraft')
  const standing = isDraft ? toWait : standingAbove(t, view, version, isWarned)
  const sign = standing && (
    <p className="draft-sign" lang={lang}>
      {standing}
    </p>
  )
  const frame = useRef<HTMLDivElement>(null)
  useSteadyText(frame, revealKey(view.questionId, version.snapshot.questionVersion), faults.length > 0)
  return (
    <div className="cautioned" ref={frame}>
      {isWarned && sign}
      {faults.length > 0 && (
        <DraftBox view={view} version={version} faults={faults} drafts={drafts} onCite={onCite} />
      )}
      {!isWarned && sign}
      {/* Drawn anew with the box above it, or the browser would hold it in place as well. */}
      <div key={Number(faults.length > 0)} className={classNames('reply', isDraft && 'is-draft')}>
        {children}
      </div>
    </div>
  )
}
