/**
 * The composer's field keeps its text itself, and is written to only when the draft says otherwise: after a send, and
 * when another draft is shown. If React set the text at each key, undo would take back one letter at a time.
 */
import { type RefObject, useLayoutEffect } from 'react'
import type { StoreApi } from 'zustand'
import { forgetUndoSteps } from '../../controls/behaviour/undo-steps'

export function useFieldText(ref: RefObject<HTMLTextAreaElement | null>, text: StoreApi<string>): void {
  useLayoutEffect(() => {
    const field = ref.current
    if (field === null) return
    renew(field, text.getState())

    let isComposing = false
    /** The length of what a send took off while a letter was being composed. A new text would break the letter off. */
    let late = 0
    const unsubscribe = text.subscribe((typed) => {
      if (field.value === typed) return
      if (isComposing) late = field.value.length - typed.length
      else renew(field, typed)
    })
    const listening = new AbortController()
    const { signal } = listening
    field.addEventListener('compositionstart', () => (isComposing = true), { signal })
    field.addEventListener(
      'compositionend',
      () => {
        isComposing = false
        if (late === 0) return
        renew(field, field.value.slice(late))
        late = 0
        text.setState(field.value)
      },
      { signal },
    )
    return () => {
      unsubscribe()
      listening.abort()
    }
  }, [ref, text])
}

/** Undo and redo would mix what was typed before into the new text. */
function renew(field: HTMLTextAreaElement, text: string): void {
  // The caret stays where the user is correcting the text that is left.
  if (field.value.endsWith(text)) field.setRangeText('', 0, field.value.length - text.length, 'preserve')
  // React hears only of texts that differ from the one set here, and setting the same one leaves the caret alone.
  field.value = text
  forgetUndoSteps(field)
}
