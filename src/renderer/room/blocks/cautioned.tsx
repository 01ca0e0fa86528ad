/**
 * A reply below what its reader has to know first: that it may still change, and what was wrong with the draft that stood there
 * before.
 */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { ShowSource } from '../../answer/detail/detail-state'
import { faultsAbove, hadSecondDraft } from '../../answer/model/draft-faults'
import { verdictOf } from '../../answer/model/verdict'
import { classNames } from '../../controls/class-names'
import { useTranslationOf } from '../../texts/i18n'
import { DraftFaults } from './draft-faults'
import './cautioned.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Nobody is to act on it yet: it looks like a draft. */
  readonly isDraft: boolean
  readonly onCite: ShowSource
  readonly children: ReactNode
}

export function Cautioned({ view, version, isDraft, onCite, children }: Props) {
  const { t, lang } = useTranslationOf(verdictOf(view, version)?.summary.lead ?? version.snapshot.question)
  // What is held against a draft that still stands there follows it.
  const faults = isDraft && !hadSecondDraft(view, version) ? [] : faultsAbove(t, view, version)
  return (
    <div className="cautioned">
      {isDraft && (
        <p className="draft-sign" lang={lang}>
          {t('chat.reply.isDraft')}
        </p>
      )}
      {faults.length > 0 && <DraftFaults view={view} version={version} faults={faults} onCite={onCite} />}
      {/* Drawn anew with the box above it, or the browser would hold it in place as well. */}
      <div key={Number(faults.length > 0)} className={classNames('reply', isDraft && 'is-draft')}>
        {children}
      </div>
    </div>
  )
}
