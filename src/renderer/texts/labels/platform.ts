/** The few words that depend on the system under the window. */
import { inDeviceWords } from '../../../shared/basics/device-words'

export function isMac(): boolean {
  return globalThis.navigator?.platform.startsWith('Mac') === true
}

/** A text that speaks of "this Mac", in the words of the system at hand. */
export function onThisDevice(text: string): string {
  return inDeviceWords(text, isMac())
}

/** Shortcuts are written for a Mac. Elsewhere Control does the Command key's work, as in the application menu. */
export function shortcutHint(onMac: string): string {
  return isMac() ? onMac : onMac.replace('⌘', 'Ctrl+')
}
