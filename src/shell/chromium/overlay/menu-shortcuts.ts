/** Shortcuts as the application writes them ("CmdOrCtrl+,"), and as each platform shows them. */
import type { Shortcut } from '../page/overlay-messages'

type Modifier = Exclude<keyof Shortcut, 'key'>

/**
 * "cmdorctrl" and "ctrl" stay apart here, since they differ on a Mac; `shortcutText` shows both as
 * "Ctrl" elsewhere.
 */
const MODIFIERS: ReadonlyMap<string, Modifier> = new Map([
  ['cmdorctrl', 'command'],
  ['commandorcontrol', 'command'],
  ['ctrl', 'control'],
  ['control', 'control'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['shift', 'shift'],
])

/**
 * "plus" has to be spelled out because "+" separates the parts: "Ctrl++" ends in an empty key and
 * is refused.
 */
const KEYS: ReadonlyMap<string, string> = new Map([
  ['plus', '+'],
  ['space', ' '],
  ['esc', 'escape'],
  ['return', 'enter'],
])

/** Throws when the text names a modifier that does not exist, or no key. */
export function parseShortcut(accelerator: string): Shortcut {
  const parts = accelerator.toLowerCase().split('+')
  const key = parts.pop() ?? ''
  // An unknown modifier becomes `undefined`, which the check below looks for.
  const held = parts.map((part) => MODIFIERS.get(part))
  if (key === '' || held.includes(undefined)) throw new Error(`"${accelerator}" is no shortcut`)
  return {
    key: KEYS.get(key) ?? key,
    command: held.includes('command'),
    control: held.includes('control'),
    shift: held.includes('shift'),
    alt: held.includes('alt'),
  }
}

export function shortcutText({ key, command, control, shift, alt }: Shortcut, isMac: boolean): string {
  const shown = key === ' ' ? 'Space' : key.charAt(0).toUpperCase() + key.slice(1)
  // Modifiers that are not held leave `false`, which the filter drops. The key "," with `command`
  // reads "⌘," on a Mac and "Ctrl+," elsewhere.
  return isMac
    ? [control && '⌃', alt && '⌥', shift && '⇧', command && '⌘', shown].filter(Boolean).join('')
    : [(control || command) && 'Ctrl', alt && 'Alt', shift && 'Shift', shown].filter(Boolean).join('+')
}
