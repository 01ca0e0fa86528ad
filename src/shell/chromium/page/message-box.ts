/// <reference lib="dom" />
/** Message boxes: one dialog each, the newest on top. */
import type { MessageBoxAnswer } from '../../shell'
import type { ShownBox } from './overlay-messages'
import type { Surface } from './surface'

/** Shows a box and hands its answer over once; the returned function ends it without an answer. */
export type ShowMessageBox = (box: ShownBox, onAnswer: (answer: MessageBoxAnswer) => void) => () => void

/**
 * Builds a dialog for each call. Buttons, Return and cancelling all end in `answer`, while the
 * returned function closes the dialog without reaching it. The response is a button's index in the
 * given order.
 */
export function createMessageBoxes(surface: Surface): ShowMessageBox {
  const { element } = surface
  const signs = { none: '', info: 'i', question: '?', warning: '!', error: '!' }

  return (box, onAnswer) => {
    const type = box.type ?? 'none'
    const defaultId = box.defaultId ?? 0
    // Made even without a label, when it is not shown; the answer then carries its initial state.
    const checkbox = element('input', { type: 'checkbox', checked: box.checkboxChecked === true })

    // `close` gets its value further down, so this may run only after `openDialog` has returned.
    const answer = (response: number) => {
      close()
      onAnswer({ response, checkboxChecked: checkbox.checked })
    }
    // A box without buttons gets one, whose response 0 is also the fallback of `defaultId` and
    // `cancelId`.
    const labels = box.buttons.length === 0 ? [surface.texts.ok] : box.buttons
    const buttons = labels.map((label, response) =>
      surface.button(label, () => answer(response), response === defaultId ? 'default' : undefined),
    )

    const dialog = element(
      'dialog',
      { role: 'alertdialog', ariaLabel: box.message, ariaDescription: box.detail ?? '' },
      element(
        'div',
        { className: 'heading' },
        signs[type] === ''
          ? null
          : element('div', { className: `icon ${type}`, textContent: signs[type], ariaHidden: 'true' }),
        element(
          'div',
          { className: 'words' },
          box.title ? element('p', { className: 'title', textContent: box.title }) : null,
          element('p', { className: 'message', textContent: box.message }),
          box.detail ? element('p', { className: 'detail', textContent: box.detail }) : null,
          box.checkboxLabel ? element('label', { className: 'check' }, checkbox, box.checkboxLabel) : null,
        ),
      ),
      element('div', { className: 'buttons' }, ...buttons),
    )
    // The first callback serves Return, the second cancelling: with `cancelId` 1, cancelling
    // answers 1.
    const close = surface.openDialog(
      dialog,
      () => answer(defaultId),
      () => answer(box.cancelId ?? 0),
    )
    // An index beyond the buttons moves no focus.
    buttons[defaultId]?.focus()
    return close
  }
}
