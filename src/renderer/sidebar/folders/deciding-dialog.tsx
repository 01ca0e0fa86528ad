/** A dialog with one thing to confirm. It stays open while that is carried out, and says so when it failed. */
import type { ReactNode } from 'react'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button } from '../../controls/button'
import { Dialog } from '../../controls/dialog'
import { Notice } from '../../controls/notice'

/**
 * The part a caller supplies about the running action; the dialogs built on this one take it in
 * and hand it on unchanged.
 */
export type DecisionState = {
  readonly pending: boolean
  /**
   * Compared with undefined, so an empty string would still draw a notice.
   */
  readonly error?: string
  readonly onCancel: () => void
}

type DecidingDialogProps = DecisionState & {
  readonly title: string
  readonly look: 'primary' | 'danger'
  readonly confirmLabel: string
  readonly cancelLabel: string
  readonly onConfirm: () => void
  readonly onEscape?: () => void
  readonly children: ReactNode
}

export function DecidingDialog(props: DecidingDialogProps) {
  // Whatever is not picked out here, namely `title`, `onEscape` and `children`, goes straight to
  // `Dialog`. The role, busy flag, failures and actions come after that spread and so win over it.
  const { pending, error, look, confirmLabel, cancelLabel, onConfirm, onCancel, ...dialog } = props
  useFocusKept(pending)
  return (
    <Dialog
      {...dialog}
      role="alertdialog"
      busy={pending}
      failures={error !== undefined && <Notice tone="bad">{error}</Notice>}
      actions={
        <>
          <Button disabled={pending} onClick={onCancel}>
            {cancelLabel}
          </Button>
          <Button look={look} disabled={pending} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
