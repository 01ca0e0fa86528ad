/** A modal box over the dimmed window. It is open for as long as it is drawn. */
import { type ReactNode, useEffectEvent, useId, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { isImeKey } from './behaviour/ime'
import { dialogOf, lockPageFor } from './behaviour/page-lock'
import { classNames } from './class-names'
import './dialog.css'

type DialogProps = {
  readonly title: string
  /** The buttons as they are read, the confirming one last: a user who hurries comes to the way out first, by Tab too. */
  readonly actions: ReactNode
  /** Notices that stay in view with the buttons, however far the text is scrolled. */
  readonly failures?: ReactNode
  /** Without it, only the buttons close the dialog. */
  readonly onEscape?: () => void
  /** An alert dialog asks for a decision that cannot wait. */
  readonly role?: 'dialog' | 'alertdialog'
  /** What was decided is being carried out. */
  readonly busy?: boolean
  /** As wide as the reading column, for a text that is to be read through. */
  readonly wide?: boolean
  readonly children: ReactNode
}

const CONTROLS = 'a[href], :is(button, input, select, textarea):not(:disabled)'

export function Dialog(props: DialogProps) {
  const { title, actions, failures, onEscape, role = 'dialog', busy, wide = false, children } = props
  const titleId = useId()
  const boxRef = useRef<HTMLDivElement>(null)

  const onKey = useEffectEvent((event: KeyboardEvent, box: HTMLElement) => {
    // A press that closed one dialog must not go on to close the next.
    if (event.defaultPrevented || dialogOf(event) !== box) return
    if (event.key === 'Tab') keepFocusInside(box, event)
    if (event.key === 'Escape' && !isImeKey(event)) {
      event.preventDefault()
      event.stopPropagation()
      onEscape?.()
    }
  })

  useLayoutEffect(() => {
    const box = boxRef.current
    if (box === null) return
    const unlock = lockPageFor(box)
    const listener = (event: KeyboardEvent) => onKey(event, box)
    document.addEventListener('keydown', listener, true)
    return () => {
      document.removeEventListener('keydown', listener, true)
      unlock()
    }
  }, [])

  return createPortal(
    <div className="backdrop">
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles support them; the rule reads only literals. */}
      <div
        ref={boxRef}
        className={classNames('dialog', wide && 'dialog--wide')}
        role={role}
        aria-modal
        aria-busy={busy}
        aria-labelledby={titleId}
        tabIndex={-1}
      >
        <h2 id={titleId}>{title}</h2>
        {children}
        <div className="dialog__foot">
          {failures}
          <div className="dialog__actions">{actions}</div>
        </div>
      </div>
    </div>,
    document.body,
  )
}

function keepFocusInside(box: HTMLElement, event: KeyboardEvent): void {
  const controls = [...box.querySelectorAll<HTMLElement>(CONTROLS)]
  const [first, last] = [controls[0], controls.at(-1)]
  const focused = document.activeElement
  const leaves = event.shiftKey ? focused === first || focused === box : focused === last
  if (!leaves && first !== undefined && box.contains(focused)) return
  event.preventDefault()
  const next = event.shiftKey ? last : first
  next?.focus()
}
