/** The few words that depend on the system under the window. */

export function isMac(): boolean {
  return globalThis.navigator?.platform.startsWith('Mac') === true
}

/** Shortcuts are written for a Mac. Elsewhere Control does the Command key's work, as in the application menu. */
export function shortcutHint(onMac: string): string {
  return isMac() ? onMac : onMac.replace('⌘', 'Ctrl+')
}
