/** A reply that may still change looks like it, so that nobody acts on it, and the line above it says so. */
import type { ReactNode } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { useTranslationOf } from '../../texts/i18n'
import { verdictOf } from '../model/verdict'
import './draft.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Without it the text stands as it is, and is not drawn anew. */
  readonly isDraft: boolean
  readonly children: ReactNode
}

export function Draft({ view, version, isDraft, children }: Props) {
  const { t, lang } = useTranslationOf(verdictOf(view, version)?.summary.lead ?? version.snapshot.question)
  return (
    <div className={classNames('reply', isDraft && 'is-draft')}>
      {isDraft && (
        <p className="draft-sign" lang={lang}>
          {t('chat.reply.isDraft')}
        </p>
      )}
      {children}
    </div>
  )
}
