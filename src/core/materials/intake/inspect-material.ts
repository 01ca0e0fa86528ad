/** One attached file, from its path to a reading that can be used, or to the reason why there is none. */
import { lstat, realpath } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import {
  CHAT_MATERIAL_LEGACY_EXTENSIONS,
  CHAT_MATERIAL_LIMITS,
  CHAT_MATERIAL_PACKAGE_EXTENSIONS,
  type ChatMaterialKind,
  chatMaterialKind,
} from '../../../shared/material-limits'
import { isDiskFull } from '../../files/disk-full'
import { runInSlices } from '../../tasks/steps'
import { nameByContent } from '../documents/magic'
import { hasText, type MaterialReading, textPieces } from '../material-reading'
import { ChatReadRefusal, type ExtractionCode, ExtractionError } from '../read-errors'
import { CHAT_READ_LIMITS } from '../read-limits'
import { extension } from '../readers/dispatch'
import { stateOfFiles } from '../readers/html-pictures'
import { readAuthorizedAttachment } from '../tools/authorized-read'
import { type AttachedFile, keyOfFile, readAttachedFile } from './file-reading'
import type { MaterialInput, MaterialInspection, MaterialInspectOptions } from './reading'
import { codePointSteps } from './snapshot-cut'

type MaterialRefusalReason =
  | ChatReadRefusal['reason']
  | (typeof REASONS)[ExtractionCode]
  | 'too_many'
  | 'path_invalid'
  | 'unsupported_type'
  | 'too_large'
  | 'unreadable'
  | 'empty'
  | 'legacy_unreadable'
  | 'picture_strip_failed'
  | 'disk_full'

type Refused = { readonly reason: MaterialRefusalReason; readonly size?: number }

/**
 * The literal values feed MaterialRefusalReason, which indexes this table by ExtractionCode, so a
 * code without an entry here does not compile.
 */
const REASONS = Object.freeze({
  ATTACHMENT_EXTRACTOR_UNAVAILABLE: 'extractor_unavailable',
  ATTACHMENT_EXTRACTION_LIMIT: 'extraction_limit',
  ATTACHMENT_EXTRACTION_TIMEOUT: 'extraction_timeout',
  ATTACHMENT_EXTRACTION_FAILED: 'extraction_failed',
  ATTACHMENT_NO_TEXT: 'extraction_no_text',
} as const)

/**
 * Turns every failure it meets while opening or reading into a rejected view, so one bad file does
 * not reject the batch's Promise.all. The cheap checks on position, path and ending come first,
 * before the disk is touched.
 */
export async function inspectMaterial(
  { path }: MaterialInput,
  position: number,
  batchDeadline: number,
  options: MaterialInspectOptions,
): Promise<MaterialInspection> {
  const fileName = isAbsolute(path) ? basename(path) : path
  const facts = { fileName, extension: extension(fileName), addedAt: options.now() }
  const rejected = ({ reason, size = 0 }: Refused): MaterialInspection => ({
    status: 'rejected',
    view: {
      id: null,
      title: fileName,
      fileName,
      extension: facts.extension,
      bytes: size,
      chars: 0,
      status: 'rejected',
      reason,
      questionVersion: options.questionVersion,
      addedAt: facts.addedAt,
      truncated: false,
      extraction: null,
    },
  })

  // Positions count from zero: with a limit of 15, position 14 is still read and 15 is refused.
  if (position >= CHAT_MATERIAL_LIMITS.maxFiles) return rejected({ reason: 'too_many' })
  if (!isAbsolute(path)) return rejected({ reason: 'path_invalid' })
  const kind = chatMaterialKind(fileName)
  if (kind === null) return rejected({ reason: 'unsupported_type' })
  const file = await openFile(path, kind).catch((): Refused => ({ reason: 'unreadable' }))
  if ('reason' in file) return rejected(file)

  const size = file.bytes.length
  // The ending handed to reasonOf is the one found from the content, while the view keeps the
  // ending that the user sees.
  const reading = await usableReading(file, batchDeadline, options).catch(
    (error: unknown): Refused => ({ reason: reasonOf(error, extension(file.name)) }),
  )
  // Refusals from usableReading carry no size, so the number of bytes read is added here.
  if ('reason' in reading) return rejected({ ...reading, size })
  const chars = await runInSlices(codePointSteps(textPieces(reading)))
  return { status: 'read', ...facts, bytes: size, chars, reading }
}

/**
 * Uses lstat, which does not follow links: a symbolic link is neither a directory nor a file here
 * and ends as path_invalid. The size is checked before any byte is read, and a file of exactly
 * maxFileBytes passes.
 */
async function openFile(path: string, kind: ChatMaterialKind): Promise<AttachedFile | Refused> {
  const { maxFileBytes } = CHAT_MATERIAL_LIMITS
  const status = await lstat(path)
  // Some document formats can be folders on disk: a folder named a.pages gets the advice to save
  // it again, one named a.txt is just an invalid path.
  if (status.isDirectory() && CHAT_MATERIAL_PACKAGE_EXTENSIONS.includes(extension(path))) {
    return { reason: 'resave_needed' }
  }
  if (!status.isFile()) return { reason: 'path_invalid' }
  if (status.size > maxFileBytes) return { reason: 'too_large', size: status.size }
  const canonical = await realpath(path)
  const bytes = await readAuthorizedAttachment(path, canonical, status, maxFileBytes)
  const name = await nameByContent(basename(path), bytes)
  // The kind follows the content: a web page named a.xls is read as a page. The kind from the
  // given name remains where the new name yields none.
  return { name, kind: chatMaterialKind(name) ?? kind, canonical, modifiedAt: status.mtimeMs, bytes }
}

async function usableReading(
  file: AttachedFile,
  batchDeadline: number,
  options: MaterialInspectOptions,
): Promise<MaterialReading | Refused> {
  // The key holds a hash of the content, so an edited file misses its old reading.
  const key = await keyOfFile(file)
  // Taken after hashing, so that the file's own time starts with the reading, yet never runs past
  // the end of the batch.
  const deadline = Math.min(batchDeadline, Date.now() + CHAT_READ_LIMITS.fileMs)
  const cached = options.cache?.get(key)
  const reading =
    cached && (await isUpToDate(cached)) ? cached : await readAttachedFile(file, deadline, options)
  if (reading === null) return { reason: 'unreadable' }
  // Also for a cached reading: it may have been accepted for seats that read pictures.
  const reason = flawOf(reading, file, options.seesImages)
  // Returns before the cache is written, so a fresh reading with a flaw is not remembered and the
  // next attempt reads the file anew.
  if (reason !== null) return { reason }
  if (reading !== cached) options.cache?.set(key, reading)
  return reading
}

/**
 * The key covers only the file itself. A page's pictures lie in other files, so their present
 * state is compared with the one noted at reading.
 */
async function isUpToDate({ otherFiles }: MaterialReading): Promise<boolean> {
  return otherFiles === undefined || (await stateOfFiles(otherFiles.paths)) === otherFiles.state
}

/**
 * Text is enough for any seat, so seesImages matters only for a reading that has pictures and no
 * text. An image must also yield a picture, except an SVG whose text was kept.
 */
function flawOf(
  reading: MaterialReading,
  { kind, name }: AttachedFile,
  seesImages: boolean,
): MaterialRefusalReason | null {
  const { image, pictures = [] } = reading
  const isWritten = hasText(reading)
  const isShown = image !== undefined || pictures.length > 0
  const svgKeptAsText = isWritten && extension(name) === 'svg'
  if (kind === 'image' && !isShown && !svgKeptAsText) return 'picture_strip_failed'
  if (isWritten) return null
  // Of a page that is all pictures, none may have been read in time.
  if (!isShown) return reading.partial === true ? 'extraction_timeout' : 'empty'
  return seesImages ? null : 'extraction_no_text'
}

/**
 * The order matters: a full disk must be recognised before the catch-all, or it would be reported
 * as extraction_failed. A missing text becomes legacy_unreadable only for endings in the legacy
 * list, such as xls; a doc gets extraction_no_text.
 */
function reasonOf(error: unknown, format: string): MaterialRefusalReason {
  if (error instanceof ChatReadRefusal) return error.reason
  // The programs that read it are handed a copy.
  if (isDiskFull(error)) return 'disk_full'
  if (!(error instanceof ExtractionError)) return 'extraction_failed'
  const isLegacy = CHAT_MATERIAL_LEGACY_EXTENSIONS.includes(format)
  return error.code === 'ATTACHMENT_NO_TEXT' && isLegacy ? 'legacy_unreadable' : REASONS[error.code]
}
