/** Puts a text on the clipboard, and says so for a moment. */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '../texts/i18n'
import { Button } from './button'
import { Icon } from './icon'

const COPIED_MS = 2000

type CopyButtonProps = { readonly label: string; readonly text: () => string }

export function CopyButton({ label, text }: CopyButtonProps) {
  const { t } = useTranslation()
  // A count, so that each further copy starts the time anew.
  const [recentCopies, setRecentCopies] = useState(0)
  useEffect(() => {
    if (recentCopies === 0) return
    const timer = setTimeout(() => setRecentCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [recentCopies])

  const copy = () =>
    navigator.clipboard?.writeText(text()).then(
      () => setRecentCopies((count) => count + 1),
      () => setRecentCopies(0),
    )
  const copied = recentCopies > 0
  return (
    <Button look="quiet" small aria-live="polite" onClick={copy}>
      <Icon of={copied ? Check : Copy} />
      {copied ? t('chat.foot.copied') : label}
    </Button>
  )
}
