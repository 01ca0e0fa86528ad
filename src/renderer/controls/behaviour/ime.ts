/** Keys that belong to an input method, such as the Enter that picks a Chinese word, are not commands. */

/** What browsers report as the key code while an input method has the key. */
const IME_KEY_CODE = 229

type KeyPress = {
  readonly keyCode: number
  readonly isComposing?: boolean
  readonly nativeEvent?: { readonly isComposing: boolean }
}

export function isImeKey(event: KeyPress): boolean {
  return (
    event.isComposing === true || event.nativeEvent?.isComposing === true || event.keyCode === IME_KEY_CODE
  )
}
