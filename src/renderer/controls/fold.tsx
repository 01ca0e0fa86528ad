/** Rows that open. A closed one holds nothing of its body, which keeps a long answer light. */
import { ChevronRight } from 'lucide-react'
import { type MouseEvent, type ReactNode, useState } from 'react'
import { classNames } from './class-names'
import { Icon } from './icon'
import './fold.css'

type FoldProps = {
  readonly id?: string
  readonly open: boolean
  readonly onOpen: (open: boolean) => void
  readonly row: ReactNode
  /** A second line of the row that may hold links: inside the summary, a screen reader would not offer them. */
  readonly subline?: ReactNode
  readonly className?: string
  readonly data?: Readonly<Record<`data-${string}`, string>>
  readonly children: ReactNode
}

export function Chevron() {
  return <Icon of={ChevronRight} className="chevron" />
}

/** The caller keeps whether it is open. */
export function Fold({ id, open, onOpen, row, subline, className, data, children }: FoldProps) {
  const toggle = (event: MouseEvent) => {
    if (event.target instanceof Element && event.target.closest('a, button')) return
    event.preventDefault()
    onOpen(!open)
  }
  const secondLine = subline !== undefined && (
    // biome-ignore lint/a11y: the click only widens the summary's target; the keyboard has the summary itself.
    <div className="fold__subline" onClick={toggle}>
      {subline}
    </div>
  )
  return (
    <>
      <details id={id} className={classNames('fold', className)} open={open} {...data}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is a control, and its keys click it. */}
        <summary className="fold__row" onClick={toggle}>
          {row}
        </summary>
        {open && secondLine}
        {open && <div className="fold__body">{children}</div>}
      </details>
      {/* A closed element would hide the line, so it then follows it. */}
      {!open && secondLine && <div className="fold__after">{secondLine}</div>}
    </>
  )
}

type FoldRowProps = { readonly title: ReactNode; readonly meta?: ReactNode; readonly mark?: ReactNode }

export function FoldRow({ title, meta, mark }: FoldRowProps) {
  return (
    <>
      <Chevron />
      <span className="fold__title">
        {title}
        {meta && (
          <>
            {' '}
            <span className="fold__meta note">{meta}</span>
          </>
        )}
      </span>
      {mark && <span className="fold__mark">{mark}</span>}
    </>
  )
}

/** A fold that is one small line, keeps its own state and starts closed. */
export function Disclosure({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  const [open, setOpen] = useState(false)
  return (
    <Fold
      className="fold--line"
      open={open}
      onOpen={setOpen}
      row={<span className="chat-link">{label}</span>}
    >
      {children}
    </Fold>
  )
}
