import type { ShellWindow } from '../../shell/shell'

/** Brings a window to the front; answers false, and does nothing, when there is none. */
export function focusExistingWindow(window: ShellWindow | null | undefined): window is ShellWindow {
  if (window == null || window.isDestroyed()) return false
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
  return true
}
