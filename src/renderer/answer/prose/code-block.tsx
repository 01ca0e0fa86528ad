/** Code as it was written, with its language and a button that copies it. */
import { CopyButton } from '../../controls/copy-button'
import { useTranslation } from '../../texts/i18n'
import './code-block.css'

export function CodeBlock({ code, language }: { readonly code: string; readonly language: string }) {
  const { t } = useTranslation()
  return (
    <figure className="code-block" dir="ltr">
      <figcaption className="note">
        {language}
        <CopyButton label={t('chat.foot.copyCode')} text={() => code} />
      </figcaption>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the arrow keys. */}
      <pre tabIndex={0}>
        <code>{code}</code>
      </pre>
    </figure>
  )
}
