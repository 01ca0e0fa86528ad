/** Naming a folder, confirming that one goes, and choosing where questions go. They hold no folder state. */
import { Folder as FolderSign, Inbox } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { isFolderName } from '../../../shared/library'
import { isImeKey } from '../../controls/behaviour/ime'
import { Button } from '../../controls/button'
import { Dialog } from '../../controls/dialog'
import { Field, FieldError } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { DecidingDialog, type DecisionState } from './deciding-dialog'
import type { FolderCopy } from './folder-copy'
import type { Folder } from './folder-state'
import './folder-dialogs.css'

/**
 * `\p{…}` needs the `u` flag. There is no `g` flag, so `test` remembers no position between calls.
 */
const CONTROL_CHARACTER = /\p{Cc}/u

/** The trimmed name, or null when a folder cannot be called so. */
export function validateFolderName(text: string): string | null {
  // Trimming comes first, so a tab or line break at either end is dropped, while one inside the
  // name makes it invalid: "a\tb" gives null.
  const name = text.trim()
  return isFolderName(name) && !CONTROL_CHARACTER.test(name) ? name : null
}

type FolderNameDialogProps = DecisionState & {
  readonly mode: 'create' | 'rename'
  readonly initial?: string
  readonly copy: FolderCopy
  readonly onSubmit: (name: string) => void
}

/**
 * `initial` is read at the first render alone; another folder's name needs a fresh mount. `state`
 * holds `pending`, `error` and `onCancel`. Escape gets no handler while pending, in step with the
 * disabled cancel button.
 */
export function FolderNameDialog({ mode, initial = '', copy, onSubmit, ...state }: FolderNameDialogProps) {
  const [text, setText] = useState(initial)
  const [invalid, setInvalid] = useState(false)
  const fieldRef = useRef<HTMLInputElement>(null)
  // Handed to the field just while the error line is drawn, so the field never refers to an
  // element that is absent.
  const errorId = useId()

  // After the dialog has noted where the focus came from, which `autoFocus` would be too early for.
  useEffect(() => {
    fieldRef.current?.focus()
    // With the old name selected, typing replaces it at once when renaming.
    fieldRef.current?.select()
  }, [])

  // Reached from both the confirm button and Enter, so neither can skip the check. `onSubmit` gets
  // the trimmed name; the text in the field stays as typed.
  function submit(): void {
    const name = validateFolderName(text)
    setInvalid(name === null)
    if (name !== null) onSubmit(name)
  }

  function onKeyDown(event: KeyboardEvent): void {
    // While an input method is composing, Enter confirms the characters and must not send the
    // name. Pending needs no check here, because the field is disabled then and takes no keys.
    if (event.key !== 'Enter' || isImeKey(event)) return
    event.preventDefault()
    submit()
  }

  return (
    <DecidingDialog
      {...state}
      title={mode === 'create' ? copy.createTitle : copy.renameTitle}
      look="primary"
      confirmLabel={mode === 'create' ? copy.newFolder : copy.rename}
      cancelLabel={copy.cancel}
      onConfirm={submit}
      onEscape={state.pending ? undefined : state.onCancel}
    >
      <Field
        ref={fieldRef}
        aria-label={copy.nameLabel}
        placeholder={copy.nameLabel}
        errorId={invalid ? errorId : undefined}
        disabled={state.pending}
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          // The complaint goes at the first change and returns at the earliest with the next
          // submit, as typing itself is not checked.
          setInvalid(false)
        }}
        onKeyDown={onKeyDown}
      />
      {invalid && <FieldError id={errorId}>{copy.nameInvalid}</FieldError>}
    </DecidingDialog>
  )
}

type FolderDeleteConfirmProps = DecisionState & {
  readonly name: string
  readonly count: number
  readonly copy: FolderCopy
  readonly onConfirm: () => void
}

/**
 * `rest` carries `onConfirm` along with the decision state. Unlike the naming dialog, this one
 * passes no `onEscape`.
 */
export function FolderDeleteConfirm({ name, count, copy, ...rest }: FolderDeleteConfirmProps) {
  return (
    <DecidingDialog
      {...rest}
      title={copy.deleteTitle(name)}
      look="danger"
      confirmLabel={copy.deleteFolder}
      cancelLabel={copy.cancel}
    >
      <p>{copy.deleteBody(count)}</p>
    </DecidingDialog>
  )
}

type MovePickerProps = {
  readonly folders: readonly Folder[]
  readonly copy: FolderCopy
  /** Null takes the questions out of every folder. */
  readonly onPick: (folderId: string | null) => void
  readonly onCancel: () => void
}

/**
 * Unfiled is appended as a row with a null id, so it comes last, is there even without folders,
 * and a click on it calls `onPick(null)`. Picking does not close the dialog by itself; that is up
 * to the caller.
 */
export function MovePicker({ folders, copy, onPick, onCancel }: MovePickerProps) {
  return (
    <Dialog title={copy.moveTo} actions={<Button onClick={onCancel}>{copy.cancel}</Button>}>
      <div className="move-picker">
        {[...folders, { id: null, name: copy.unfiled }].map(({ id, name }) => (
          <button key={id ?? ''} type="button" title={name} onClick={() => onPick(id)}>
            <Icon of={id === null ? Inbox : FolderSign} />
            <span className="truncate">{name}</span>
          </button>
        ))}
      </div>
    </Dialog>
  )
}
