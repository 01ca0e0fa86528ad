/**
 * The open panel for attachments. It only names files: no content is read here, and a path counts for nothing
 * until it is sent, when it is checked again.
 */
import { lstat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { PickedFile } from '../../shared/ipc/answer-types'
import type { IpcInputs } from '../../shared/ipc/inputs'
import type { OpenPanelOptions, ShellDialogs } from '../../shell/shell'
import type { HandleRequest } from './answer-channel'

export type ShowOpenDialog = ShellDialogs['showOpenPanel']

export function registerAttachmentsIpc(handle: HandleRequest, showOpenDialog: ShowOpenDialog): void {
  handle('attachments.pick', async ({ kind, previewSizes = false }, { window }) => {
    // The window may have been closed between the request and this point. The word before the
    // colon is the one that `ipcErrorCode` lets into the log, so it has to stay in its list.
    if (window === null || window.isDestroyed()) {
      throw new Error('AttachmentPickerUnavailable: parent window was not found')
    }
    const { canceled, filePaths } = await showOpenDialog(window, pickerOptions(kind))
    const paths = canceled ? [] : filePaths
    // `fileDetails` is left out, not empty, unless sizes were asked for, and the disk is not
    // touched.
    if (!previewSizes) return { canceled, paths }
    return { canceled, paths, fileDetails: await Promise.all(paths.map(pickedFile)) }
  })
}

/**
 * Any kind other than `folder` and `file` gets the file panel with the image filter.
 */
export function pickerOptions(kind: IpcInputs['attachments.pick']['kind']): OpenPanelOptions {
  if (kind === 'folder') return { properties: ['openDirectory', 'multiSelections'] }
  const files: OpenPanelOptions = { properties: ['openFile', 'multiSelections'] }
  if (kind === 'file') return files
  const extensions = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'heic', 'heif']
  return { ...files, filters: [{ name: 'Images', extensions }] }
}

/**
 * Never rejects, so one vanished file does not spoil the `Promise.all` over the whole choice.
 */
async function pickedFile(path: string): Promise<PickedFile> {
  const name = basename(path)
  try {
    const found = await lstat(path)
    // `directory` means anything but a regular file. `lstat` does not follow links, so a symbolic
    // link to a file counts as one too.
    return { name, path, size: found.size, directory: !found.isFile() }
  } catch {
    return { name, path, size: 0, directory: true }
  }
}
