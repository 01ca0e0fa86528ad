/**
 * A reply below what its reader has to know first: that it may still change, and what was wrong with the draft that stood there
 * before.
 */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { faultsReadLive, hadSecondDraft } from '../../answer/model/draft-faults'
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
  readonly children: ReactNode
}

export function Cautioned({ view, version, isDraft, children }: Props) {
  const { t, lang } = useTranslationOf(verdictOf(view, version)?.summary.lead ?? version.snapshot.question)
  const isFirst = hadSecondDraft(view, version)
  // What is held against a draft that still stands there follows it.
  const faults = isDraft && !isFirst ? [] : faultsReadLive(view, version)
  return (
    <div className={classNames('reply', isDraft && 'is-draft')}>
      {isDraft && (
        <p className="draft-sign" lang={lang}>
          {t('chat.reply.isDraft')}
        </p>
      )}
      {faults.length > 0 && <DraftFaults view={view} version={version} faults={faults} isFirst={isFirst} />}
      {children}
    </div>
  )
}
