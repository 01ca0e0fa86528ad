/** While any dialog is open, the page behind it can be neither clicked nor focused. */

/** The open dialogs' boxes, the newest last. */
const screenStack: HTMLElement[] = []
let locked: { readonly root: HTMLElement; readonly inertBefore: boolean } | undefined

/** Locks the page for a dialog and moves the focus into it. The returned function undoes both. */
export function lockPageFor(box: HTMLElement): () => void {
  const focusedBefore = document.activeElement
  const root = document.getElementById('root')
  if (screenStack.length === 0 && root !== null) {
    locked = { root, inertBefore: root.inert }
    root.inert = true
  }
  screenStack.push(box)
  box.focus()

  return () => {
    screenStack.splice(screenStack.indexOf(box), 1)
    if (screenStack.length === 0 && locked !== undefined) {
      locked.root.inert = locked.inertBefore
      locked = undefined
    }
    // What was decided in the dialog may have scrolled the page, and that is to stand.
    if (focusedBefore instanceof HTMLElement && focusedBefore.isConnected) {
      focusedBefore.focus({ preventScroll: true })
    }
  }
}

/** A dialog is open, and nothing behind it may answer to the keyboard. */
export function isPageLocked(): boolean {
  return screenStack.length > 0
}

/** The dialog that a key press is meant for: the one it happened in, else the newest. */
export function dialogOf({ target }: KeyboardEvent): HTMLElement | undefined {
  return screenStack.find((box) => target instanceof Node && box.contains(target)) ?? screenStack.at(-1)
}
