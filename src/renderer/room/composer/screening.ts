/**
 * What the window can tell about an offered file before it is attached. The main process reads and judges it
 * again; this only spares the user a refusal that is plain already.
 */
import type { PickedFile } from '../../../shared/ipc/answer-types'
import {
  CHAT_MATERIAL_LIMITS,
  CHAT_MATERIAL_PACKAGE_EXTENSIONS,
  chatMaterialKind,
} from '../../../shared/material-limits'

/** A file offered by a drop or by the picker. Its path is empty when the window cannot tell it. */
export type DroppedFile = PickedFile & {
  /** Only a drop can tell. */
  readonly isFolder?: boolean
}

export type RefusedFile = { readonly name: string; readonly reason: string; readonly bytes?: number }

/** Only accepted files take one of the places. */
export function screenDrop(
  files: readonly DroppedFile[],
  alreadyPending: number,
): { readonly accepted: readonly DroppedFile[]; readonly rejected: readonly RefusedFile[] } {
  const accepted: DroppedFile[] = []
  const rejected: RefusedFile[] = []
  for (const file of files) {
    const full = alreadyPending + accepted.length >= CHAT_MATERIAL_LIMITS.maxFiles
    const refusal = full ? { reason: 'too_many' } : faultOf(file)
    if (refusal === null) accepted.push(file)
    else rejected.push({ name: file.name, ...refusal })
  }
  return { accepted, rejected }
}

function faultOf({ name, path, size, directory, isFolder }: DroppedFile): Omit<RefusedFile, 'name'> | null {
  if (isFolder && !isPackage(name)) return { reason: 'folder' }
  if (path === '') return { reason: 'path_invalid' }
  if (chatMaterialKind(name) === null) return { reason: 'unsupported_type' }
  if (directory) return { reason: isPackage(name) ? 'resave_needed' : 'path_invalid' }
  if (size > CHAT_MATERIAL_LIMITS.maxFileBytes) return { reason: 'too_large', bytes: size }
  return size === 0 ? { reason: 'empty' } : null
}

function isPackage(name: string): boolean {
  return CHAT_MATERIAL_PACKAGE_EXTENSIONS.some((extension) => name.toLowerCase().endsWith(`.${extension}`))
}

export function droppedFiles(transfer: DataTransfer, pathOf: (file: File) => string): DroppedFile[] {
  const items = Array.from(transfer.items).filter((item) => item.kind === 'file')
  return Array.from(transfer.files, (file, place) => {
    const isFolder = items[place]?.webkitGetAsEntry()?.isDirectory === true
    return { name: file.name, path: pathOf(file), size: file.size, directory: isFolder, isFolder }
  })
}

export function fileName(path: string): string {
  return path.split(/[/\\]/).at(-1) || path
}
