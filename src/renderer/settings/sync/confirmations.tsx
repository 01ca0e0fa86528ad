/** The two questions that the sync settings ask before they act. They stand in the page, beside what they concern. */
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { Button } from '../../controls/button'
import { useWindowEvent } from '../../state/use-window-event'
import { useSyncCopy } from './sync-copy'

/**
 * `disabled` blocks confirming only; cancelling stays possible while a request runs.
 */
type Choice = { readonly disabled: boolean; readonly onConfirm: () => void; readonly onCancel: () => void }

/**
 * The listener sits on the window and lives as long as the question is mounted, so Escape cancels
 * wherever the focus is.
 */
export function EnableConfirmation(choice: Choice) {
  const text = useSyncCopy()
  useWindowEvent('keydown', ({ key }) => key === 'Escape' && choice.onCancel())
  return (
    <Confirmation name="enable" look="primary" {...choice}>
      <p>{`${text('sync.switch.hint')} ${text('sync.scope.kept')}`}</p>
    </Confirmation>
  )
}

/**
 * `pending` is taken out for the text, and the rest is handed on. With 4 pending, the first
 * paragraph reads "4 item(s) read just now".
 */
export function AcceptConfirmation({ pending, ...choice }: Choice & { readonly pending: number }) {
  const text = useSyncCopy()
  return (
    <Confirmation name="accept" look="danger" {...choice}>
      <p>{text('sync.accept.disclosure', { n: pending })}</p>
      <p>{text('sync.accept.noUpload')}</p>
    </Confirmation>
  )
}

type ConfirmationProps = Choice & {
  /**
   * Selects the texts: `enable` leads to `sync.enable.title`, `sync.enable.confirm` and
   * `sync.enable.cancel`. A further name needs all three in the table.
   */
  readonly name: 'enable' | 'accept'
  readonly look: 'primary' | 'danger'
  readonly children: ReactNode
}

function Confirmation({ name, look, disabled, onConfirm, onCancel, children }: ConfirmationProps) {
  const text = useSyncCopy()
  const titleId = useId()
  const box = useRef<HTMLElement>(null)
  const cancel = useRef<HTMLButtonElement>(null)

  // The focus goes to the harmless button, and afterwards back to the control that asked.
  useLayoutEffect(() => {
    // Both are read before the focus moves: afterwards `activeElement` would be the cancel button,
    // and the ref may be empty by the time of the cleanup.
    const [opener, shown] = [document.activeElement, box.current]
    cancel.current?.focus()
    return () => {
      // A layout effect's cleanup runs before the section leaves the document, so `activeElement`
      // can still be inside it. If the user has meanwhile moved the focus elsewhere, it is left
      // there.
      if (opener instanceof HTMLElement && shown?.contains(document.activeElement)) opener.focus()
    }
  }, [])

  return (
    <section ref={box} className="sync-confirm stack" aria-labelledby={titleId}>
      <h3 id={titleId}>{text(`sync.${name}.title`)}</h3>
      {children}
      <div className="row">
        <Button look={look} disabled={disabled} onClick={onConfirm}>
          {text(`sync.${name}.confirm`)}
        </Button>
        <Button ref={cancel} onClick={onCancel}>
          {text(`sync.${name}.cancel`)}
        </Button>
      </div>
    </section>
  )
}
