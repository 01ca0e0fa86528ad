/** Whose reply stands there once both checks are in, and what they left open in it. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { doubtsOf } from '../../answer/model/doubts'
import { replyLine } from '../../answer/model/reply-line'
import { inline } from '../../answer/prose/inline'
import { classNames } from '../../controls/class-names'
import { inOrder } from '../../controls/in-order'
import { useTranslation } from '../../texts/i18n'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function CheckedNote({ view, version }: Props) {
  const { t } = useTranslation()
  const line = replyLine(t, view, version)
  return (
    <div className="stack">
      {inOrder([...doubtsOf(t, view, version), line], ({ text, warn }) => (
        <p dir="auto" className={classNames('note', warn && 'is-warn')}>
          {inline(text)}
        </p>
      ))}
    </div>
  )
}
