/** The two actions under an answer: show how it was reached, and copy it. */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { answerCopyText } from '../../../answer/copy/answer-text'
import { Button } from '../../../controls/button'
import { Icon } from '../../../controls/icon'
import { Formed } from './formed'

const COPIED_MS = 2000

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function Foot({ view, version }: Props) {
  const { t } = useTranslation()
  const [formed, setFormed] = useState(false)
  return (
    <>
      <footer className="chat-answer__foot">
        <Button look="quiet" small aria-expanded={formed} onClick={() => setFormed(!formed)}>
          {t(formed ? 'chat.foot.formedHide' : 'chat.foot.formed')}
        </Button>
        <CopyButton view={view} version={version} />
      </footer>
      {formed && <Formed view={view} version={version} />}
    </>
  )
}

function CopyButton({ view, version }: Props) {
  const { t } = useTranslation()
  // A count, so that each further copy starts the time anew.
  const [recentCopies, setRecentCopies] = useState(0)
  useEffect(() => {
    if (recentCopies === 0) return
    const timer = setTimeout(() => setRecentCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [recentCopies])

  const copy = () =>
    navigator.clipboard?.writeText(answerCopyText(t, view, version)).then(
      () => setRecentCopies((count) => count + 1),
      () => setRecentCopies(0),
    )
  const copied = recentCopies > 0
  return (
    <Button look="quiet" small aria-live="polite" onClick={copy}>
      <Icon of={copied ? Check : Copy} />
      {t(copied ? 'chat.foot.copied' : 'chat.foot.copy')}
    </Button>
  )
}
