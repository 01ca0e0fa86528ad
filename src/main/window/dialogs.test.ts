/*
 * Checks how boxes and save panels end: by an answer, by a failure, by the shutdown or for want of
 * a window. The shutdown flag of the module is never reset, so each test loads the module through
 * `loadFrame` and counts on starting with fresh state.
 */
import { expect, test } from 'vitest'
import { loadFrame } from '../../../test/support/shell/frame'
import type { MessageBoxOptions, ShellWindow } from '../../shell/shell'

/**
 * The cancel button is 1 and not the fallback 0, so an answer of 1 proves that `cancelId` was
 * used.
 */
const OPTIONS: MessageBoxOptions = { message: 'Sure?', buttons: ['Clear', 'Keep'], cancelId: 1 }
const WINDOW = { isDestroyed: () => false } as ShellWindow

test('the shutdown ends every open box as cancelled, and no box opens after that', async () => {
  const { stand, showWindowMessageBox, cancelPendingMessageBoxes } = await loadFrame(
    () => import('./dialogs'),
  )
  // This box stays open until its signal aborts, as nobody is there to press a button.
  stand.answers.messageBox = ({ signal, cancelId = 0 }) =>
    new Promise((resolve) => {
      signal?.addEventListener('abort', () => resolve({ response: cancelId, checkboxChecked: false }))
    })
  const boxes = [showWindowMessageBox(WINDOW, OPTIONS), showWindowMessageBox(WINDOW, OPTIONS)]

  expect(cancelPendingMessageBoxes()).toBe(2)
  const cancelled = { response: 1, checkboxChecked: false }
  await expect(Promise.all(boxes)).resolves.toEqual([cancelled, cancelled])
  await expect(showWindowMessageBox(WINDOW, OPTIONS)).resolves.toEqual(cancelled)
  // The third call was answered without reaching the shell, so the count stays at 2.
  expect(stand.calls.messageBoxes).toHaveLength(2)
})

test('a box that failed is no longer counted as open', async () => {
  const { stand, showWindowMessageBox, cancelPendingMessageBoxes } = await loadFrame(
    () => import('./dialogs'),
  )
  stand.answers.messageBox = () => Promise.reject(new Error('no display'))
  await expect(showWindowMessageBox(WINDOW, OPTIONS)).rejects.toThrow('no display')
  // The handle is removed in a `finally`, so a rejection clears it too.
  expect(cancelPendingMessageBoxes()).toBe(0)
})

test('boxes and panels need the window that asked', async () => {
  const { stand, showSenderMessageBox, pickSavePath } = await loadFrame(() => import('./dialogs'))
  const panel = { title: 'Export', message: '', defaultPath: '/a.json' }
  // A destroyed window is treated like no window.
  const closed = { window: { isDestroyed: () => true } as ShellWindow }
  await expect(showSenderMessageBox(OPTIONS, { window: null })).rejects.toThrow(/^ConfirmDialogUnavailable: /)
  await expect(pickSavePath(panel, closed)).rejects.toThrow(/^SaveDialogUnavailable: /)

  await expect(pickSavePath(panel, { window: WINDOW })).resolves.toBeNull()
  stand.answers.savePanel = { canceled: false, filePath: '/b.json' }
  await expect(pickSavePath(panel, { window: WINDOW })).resolves.toBe('/b.json')
})
