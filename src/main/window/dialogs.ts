/**
 * The modal boxes and save panels that belong to a window. Every open one can be ended at once, which the shutdown does
 * first.
 */
import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  SavePanelAnswer,
  ShellRequest,
  ShellWindow,
} from '../../shell/shell'
import { desktop } from '../desktop'

/** One handle for each box or panel that is open. */
const openSheets = new Set<AbortController>()
let cancelling = false

/** Once the shutdown began, it answers as cancelled and shows nothing. */
async function runSheet<Answer>(
  cancelled: Answer,
  show: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  if (cancelling) return cancelled
  const sheet = new AbortController()
  openSheets.add(sheet)
  try {
    return await show(sheet.signal)
  } finally {
    openSheets.delete(sheet)
  }
}

export function showWindowMessageBox(
  window: ShellWindow,
  options: MessageBoxOptions,
): Promise<MessageBoxAnswer> {
  return runSheet({ response: options.cancelId ?? 0, checkboxChecked: false }, (signal) =>
    desktop().dialogs.showMessageBox(window, { ...options, signal }),
  )
}

/** Ends every open box and save panel as if the user cancelled it, for good; answers how many there were. */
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
  const properties = ['createDirectory', 'showOverwriteConfirmation'] as const
  const answer = await runSheet<SavePanelAnswer>({ canceled: true }, (signal) =>
    desktop().dialogs.showSavePanel(window, { ...options, properties, signal }),
  )
  return answer.canceled || !answer.filePath ? null : answer.filePath
}

function liveWindow(request: ShellRequest): ShellWindow | null {
  return request.window === null || request.window.isDestroyed() ? null : request.window
}
