/** Puts a text on the clipboard, and says so for a moment. */
import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '../texts/i18n'
import { seenText } from './behaviour/seen-text'
import { Button } from './button'
import { Icon } from './icon'

const COPIED_MS = 2000

/** A text that has more than words also goes there as rich text, for programs that can take it. */
type Copied = string | { readonly plain: string; readonly html: string }

type CopyButtonProps = {
  readonly label: string
  readonly text: () => Copied
  /** Shows the sign alone. */
  readonly bare?: boolean
}

export function CopyButton({ label, text, bare = false }: CopyButtonProps) {
  const { t } = useTranslation()
  // A count, so that each further copy starts the time anew.
  const [recentCopies, setRecentCopies] = useState(0)
  useEffect(() => {
    if (recentCopies === 0) return
    const timer = setTimeout(() => setRecentCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [recentCopies])

  const copy = () =>
    write(text()).then(
      () => setRecentCopies((count) => count + 1),
      () => setRecentCopies(0),
    )
  const copied = recentCopies > 0
  const words = copied ? t('chat.foot.copied') : label
  return (
    <Button
      look="quiet"
      small
      className="copy-button"
      title={bare ? label : undefined}
      aria-live="polite"
      onClick={copy}
    >
      <Icon of={copied ? Check : Copy} />
      {bare ? <span className="spoken">{words}</span> : words}
    </Button>
  )
}

async function write(copied: Copied): Promise<void> {
  if (typeof copied === 'string') return navigator.clipboard.writeText(seenText(copied))
  const flavour = (type: string, text: string) => new Blob([seenText(text)], { type })
  await navigator.clipboard.write([
    new ClipboardItem({
      'text/plain': flavour('text/plain', copied.plain),
      'text/html': flavour('text/html', copied.html),
    }),
  ])
}
