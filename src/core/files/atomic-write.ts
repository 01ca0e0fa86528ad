/**
 * The one writer of small files: a reader, or the next start after a crash, finds the complete old file or
 * the complete new one, never a mixture.
 */
import { randomUUID } from 'node:crypto'
import {
  closeSync,
  fchmodSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname } from 'node:path'

/** A long text may come in pieces: to join them would take longer than to write them. */
export type FileText = string | readonly string[]

/** The steps of a write, apart so that each can be made to fail. */
export type FileOperations = {
  /** Creates the file, which must not exist. */
  readonly writeFlushed: (path: string, content: FileText, mode: number) => void
  readonly rename: (from: string, to: string) => void
  readonly flushFolder: (folder: string) => void
}

export const fileOperations: FileOperations = {
  writeFlushed,
  rename: (from, to) => renameSync(from, to),
  flushFolder,
}

type AtomicWriteOptions = {
  /** Whether a folder that cannot be flushed fails the write, although the new file already stands. */
  readonly folderFlushRequired?: boolean
}

/**
 * Replaces the whole content of `path`. Creates missing folders. Throws the file system's own error; the
 * file is then as it was.
 */
export function writeFileAtomicSync(
  path: string,
  content: FileText,
  mode = 0o600,
  options: AtomicWriteOptions = {},
): void {
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true })
  replaceFileSync(path, content, mode)

  try {
    flushFolder(folder)
  } catch (error) {
    if (options.folderFlushRequired === true) throw error
  }
}

/** Puts the new file in place. It survives a loss of power only once its folder has been flushed as well. */
export function replaceFileSync(path: string, content: FileText, mode: number, files = fileOperations): void {
  // Beside the target, so that the rename stays on one file system. The clearing of all data finds what a
  // crash leaves behind by the prefix "NAME.".
  const temporary = `${path}.${process.pid}.${randomUUID()}.tmp`
  try {
    files.writeFlushed(temporary, content, mode)
    files.rename(temporary, path)
  } catch (error) {
    try {
      rmSync(temporary, { force: true })
    } catch {
      // The first error is the one that tells what went wrong.
    }
    throw error
  }
}

function writeFlushed(path: string, content: FileText, mode: number): void {
  const file = openSync(path, 'wx', mode)
  try {
    for (const piece of typeof content === 'string' ? [content] : content) writeFileSync(file, piece, 'utf8')
    // The process's file-creation mask has taken bits from the mode that the file was opened with.
    fchmodSync(file, mode)
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}

function flushFolder(folder: string): void {
  const handle = openSync(folder, 'r')
  try {
    fsyncSync(handle)
  } finally {
    closeSync(handle)
  }
}
