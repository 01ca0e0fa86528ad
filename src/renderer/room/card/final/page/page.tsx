/** An answer whose reply stands alone: the reply, one line below it, and behind that line all the rest. */
import type { VersionAnswer, VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { type DetailState, FOLDED_DETAIL } from '../../../../answer/detail/detail-state'
import { useTranslation } from '../../../../texts/i18n'
import { TypedFirst } from '../typed-first'
import { PageDetail } from './page-detail'
import { PageFoot } from './page-foot'
import { Reply } from './reply'
import './page.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly answer: VersionAnswer
  readonly detail: DetailState
  readonly onCite: (sourceId: string) => void
}

export function AnswerPage({ onCite, ...of }: Props) {
  const { t } = useTranslation()
  const open = of.detail.isOpen(FOLDED_DETAIL)
  return (
    <>
      <section className="answer-page">
        <h3 className="spoken">{t('chat.tpl.conclusion')}</h3>
        <TypedFirst view={of.view} version={of.version}>
          <Reply {...of} marked={open} />
        </TypedFirst>
      </section>
      <PageFoot {...of} open={open} />
      {open && <PageDetail {...of} onCite={onCite} />}
    </>
  )
}
