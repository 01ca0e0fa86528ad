/** An answer whose reply stands alone: the reply, one line below it, and behind that line all the rest. */
import { FOLDED_DETAIL } from '../../../../answer/detail/detail-state'
import { useTranslation } from '../../../../texts/i18n'
import { Cautioned } from '../../../blocks/cautioned'
import type { AnswerProps } from '../answer-body'
import { TypedFirst } from '../typed-first'
import { PageDetail } from './page-detail'
import { PageFoot } from './page-foot'
import { Reply } from './reply'
import './page.css'

type Props = AnswerProps & { readonly isDraft: boolean }

/**
 * `onCite` and `isDraft` are taken out of the props, so spreading `of` passes neither on; a child
 * that needs one must be handed it by name, as `PageDetail` is with `onCite`.
 */
export function AnswerPage({ onCite, isDraft, ...of }: Props) {
  const { t } = useTranslation()
  // Read once per render so that the reply's marking, the foot and the detail agree.
  const open = of.detail.isOpen(FOLDED_DETAIL)
  // While `open` is false the detail is not mounted at all, so closing it discards any local state
  // inside.
  return (
    <>
      <section className="answer-page">
        <h3 className="spoken">{t('chat.tpl.conclusion')}</h3>
        <TypedFirst view={of.view} version={of.version} onCite={onCite}>
          <Cautioned view={of.view} version={of.version} isDraft={isDraft} onCite={onCite}>
            <Reply {...of} marked={open} />
          </Cautioned>
        </TypedFirst>
      </section>
      <PageFoot {...of} open={open} />
      {open && <PageDetail {...of} onCite={onCite} />}
    </>
  )
}
