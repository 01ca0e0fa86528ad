/**
 * The composer's field keeps its text itself, and is written to only when the draft says otherwise: after a send, and
 * when another draft is shown. If React set the text at each key, undo would take back one letter at a time.
 */
import { type RefObject, useLayoutEffect } from 'react'
import type { StoreApi } from 'zustand'

export function useFieldText(ref: RefObject<HTMLTextAreaElement | null>, text: StoreApi<string>): void {
  useLayoutEffect(() => {
    const field = ref.current
    if (field === null) return
    renew(field, text.getState())
    return text.subscribe((typed) => {
      if (field.value !== typed) renew(field, typed)
    })
  }, [ref, text])
}

/**
 * Undo and redo would mix what was typed before into the new text. The browser forgets the steps of a field that leaves
 * the document, so the field is taken out and put back.
 */
function renew(field: HTMLTextAreaElement, text: string): void {
  const hasFocus = document.activeElement === field
  const { parentNode, nextSibling } = field
  field.value = text
  field.remove()
  parentNode?.insertBefore(field, nextSibling)
  if (hasFocus) field.focus({ preventScroll: true })
}
