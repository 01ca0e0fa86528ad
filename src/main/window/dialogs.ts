/**
 * The modal boxes and save panels that belong to a window. Every open message box can be ended at once,
 * which the shutdown does first.
 */
import type { MessageBoxAnswer, MessageBoxOptions, ShellRequest, ShellWindow } from '../../shell/shell'
import { desktop } from '../desktop'

/** One handle for each message box that is open. */
const openSheets = new Set<AbortController>()
let cancelling = false

/** Shows a message box on the window. Once the shutdown began it answers as cancelled and shows nothing. */
export async function showWindowMessageBox(
  window: ShellWindow,
  options: MessageBoxOptions,
): Promise<MessageBoxAnswer> {
  if (cancelling) return { response: options.cancelId ?? 0, checkboxChecked: false }
  const sheet = new AbortController()
  openSheets.add(sheet)
  try {
    return await desktop().dialogs.showMessageBox(window, { ...options, signal: sheet.signal })
  } finally {
    openSheets.delete(sheet)
  }
}

/** Ends every open message box as if the user cancelled it, for good; answers how many there were. */
export function cancelPendingMessageBoxes(): number {
  cancelling = true
  const count = openSheets.size
  for (const sheet of openSheets) sheet.abort()
  return count
}

export async function showSenderMessageBox(
  options: MessageBoxOptions,
  request: ShellRequest,
): Promise<MessageBoxAnswer> {
  const window = liveWindow(request)
  if (window === null) throw new Error('ConfirmDialogUnavailable: parent window was not found')
  return await showWindowMessageBox(window, options)
}

/** The path the user chose for a new file, or null when the panel was cancelled. */
export async function pickSavePath(
  options: { readonly title: string; readonly message: string; readonly defaultPath: string },
  request: ShellRequest,
): Promise<string | null> {
  const window = liveWindow(request)
  if (window === null) throw new Error('SaveDialogUnavailable: parent window was not found')
  const answer = await desktop().dialogs.showSavePanel(window, {
    ...options,
    properties: ['createDirectory', 'showOverwriteConfirmation'],
  })
  return answer.canceled || !answer.filePath ? null : answer.filePath
}

function liveWindow(request: ShellRequest): ShellWindow | null {
  return request.window === null || request.window.isDestroyed() ? null : request.window
}
