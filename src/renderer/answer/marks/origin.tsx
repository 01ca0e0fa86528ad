/** The quiet signs beside an item: who proposed it, and that it is a view and no checked fact. */
import { classNames } from '../../controls/class-names'
import { inOrder } from '../../controls/in-order'
import { useTranslation } from '../../texts/i18n'
import type { OriginMark } from './origin-mark'
import '../../controls/signs.css'
import './marks.css'

export function OriginDots({ mark }: { readonly mark: OriginMark }) {
  if (mark.kind === 'text') return null
  return (
    <span className="origin__dots" aria-hidden>
      {inOrder<string>(mark.kind === 'merge' ? ['merge'] : mark.seats, (seat) => (
        <i className="seat-dot" data-seat={seat} />
      ))}
    </span>
  )
}

type OriginProps = {
  readonly mark: OriginMark
  /** It follows running text. */
  readonly tail?: boolean
  readonly expanded?: boolean
  /** Makes it the button of an explanation. */
  readonly onToggle?: () => void
}

export function Origin({ mark, tail = false, expanded = false, onToggle }: OriginProps) {
  const className = classNames('origin', tail && 'origin--tail', mark.warn && 'is-warn')
  const content = (
    <>
      <OriginDots mark={mark} />
      {mark.label}
    </>
  )
  if (!onToggle) return <span className={className}>{content}</span>
  return (
    <button type="button" className={className} aria-expanded={expanded} onClick={onToggle}>
      {content}
    </button>
  )
}

export function ViewTag() {
  const { t } = useTranslation()
  return <span className="tag">{t('chat.detail.view')}</span>
}
