/** Copies a reply as it is read, finished or not. One that has a button of its own in the text needs no other. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { copiedInPlace, pageCopy } from '../../../answer/copy/page-copy'
import { CopyButton } from '../../../controls/copy-button'
import { useTranslation } from '../../../texts/i18n'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function CopyReply({ view, version }: Props) {
  const { t } = useTranslation()
  const copied = copiedInPlace(view, version)
  if (copied === 'all') return null
  return (
    <CopyButton
      label={t(copied === 'letter' ? 'chat.foot.copyAll' : 'chat.foot.copy')}
      text={() => pageCopy(t, view, version)}
    />
  )
}
