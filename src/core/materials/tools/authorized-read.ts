/** Reads an attached file, and proves that the bytes are those of the very file that was looked at before. */
import { constants, type Stats } from 'node:fs'
import { type FileHandle, lstat, open, realpath } from 'node:fs/promises'
import { errorCode } from '../../../shared/basics/error-code'
import { AttachmentValidationError } from '../attachment-errors'

/** The two moments at which a file can be swapped. */
export type ReadHooks = { readonly beforeOpen?: () => unknown; readonly afterRead?: () => unknown }

const CODES: Readonly<Record<string, string>> = Object.freeze({
  ENOENT: 'ATTACHMENT_NOT_FOUND',
  ENOTDIR: 'ATTACHMENT_KIND_MISMATCH',
  EACCES: 'ATTACHMENT_PERMISSION_DENIED',
  EPERM: 'ATTACHMENT_PERMISSION_DENIED',
  ELOOP: 'ATTACHMENT_SYMLINK',
})
/** Where a regular file was seen a moment ago, these mean that it has been replaced. */
const SIGNS_OF_CHANGE = ['ATTACHMENT_NOT_FOUND', 'ATTACHMENT_SYMLINK', 'ATTACHMENT_KIND_MISMATCH']
/** Without O_NONBLOCK, a named pipe put in the file's place would hold the open for ever. */
const OPEN_FLAGS = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK

export function attachmentFsError(error: unknown, path: string): AttachmentValidationError {
  return new AttachmentValidationError(CODES[errorCode(error) ?? ''] ?? 'ATTACHMENT_UNREADABLE', path)
}

/** `canonical` and `inspected`: the real path and the no-follow status that the caller found for `requested`. */
export async function readAuthorizedAttachment(
  requested: string,
  canonical: string,
  inspected: Stats,
  limit: number,
  hooks: ReadHooks = {},
): Promise<Buffer> {
  if (!inspected.isFile()) throw new AttachmentValidationError('ATTACHMENT_KIND_MISMATCH', requested)
  if (inspected.size > limit) throw new AttachmentValidationError('ATTACHMENT_SIZE_LIMIT', requested)
  const changed = () => new AttachmentValidationError('ATTACHMENT_CHANGED', requested)
  let expected = inspected
  const isExpected = async (status: Stats) =>
    status.isFile() && sameFile(status, expected) && (await realpath(requested)) === canonical

  let file: FileHandle | undefined
  try {
    await hooks.beforeOpen?.()
    file = await open(requested, OPEN_FLAGS)
    if (liesInCloud(inspected)) {
      if (!agree(await file.stat(), inspected, IDENTITY)) throw changed()
      // The download changes the file's times, which would pass for a change by somebody else.
      await file.read(Buffer.alloc(1), 0, 1, 0)
      expected = await file.stat()
    }
    if (!(await isExpected(await file.stat()))) throw changed()
    // One byte more shows a file that has grown.
    const bytes = await readUpTo(file, inspected.size + 1)
    await hooks.afterRead?.()
    const intact = bytes.length === inspected.size && sameFile(await file.stat(), expected)
    if (!intact || !(await isExpected(await lstat(requested)))) throw changed()
    return bytes
  } catch (error) {
    if (error instanceof AttachmentValidationError) throw error
    const failure = attachmentFsError(error, requested)
    throw SIGNS_OF_CHANGE.includes(failure.code) ? changed() : failure
  } finally {
    await file?.close()
  }
}

/** Some cloud folders hold a file's size here and its content only elsewhere, until somebody reads it. */
function liesInCloud({ size, blocks }: Stats): boolean {
  return size > 0 && blocks === 0
}

async function readUpTo(file: FileHandle, size: number): Promise<Buffer> {
  // Filling a large one with zeros first would hold the event loop. Nothing past the read bytes is handed out.
  const buffer = Buffer.allocUnsafeSlow(size)
  let filled = 0
  while (filled < size) {
    const { bytesRead } = await file.read(buffer, filled, size - filled, filled)
    if (bytesRead === 0) break
    filled += bytesRead
  }
  return buffer.subarray(0, filled)
}

const IDENTITY = ['dev', 'ino', 'size'] as const

function sameFile(a: Stats, b: Stats): boolean {
  return agree(a, b, [...IDENTITY, 'mtimeMs', 'ctimeMs'])
}

function agree(a: Stats, b: Stats, fields: readonly (keyof Stats)[]): boolean {
  return fields.every((field) => a[field] === b[field])
}
