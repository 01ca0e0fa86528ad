/**
 * The browser keeps one list of undo steps for all fields of the page, and forgets the steps of a field that leaves the
 * document. So the field is taken out and put back.
 */
export function forgetUndoSteps(field: HTMLElement): void {
  const hasFocus = document.activeElement === field
  const { parentNode, nextSibling } = field
  field.remove()
  parentNode?.insertBefore(field, nextSibling)
  if (hasFocus) field.focus({ preventScroll: true })
}
