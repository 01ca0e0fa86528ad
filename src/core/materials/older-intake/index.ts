/**
 * The older intake: one attachment's bytes become a picture that decodes, strict text, or a document's text.
 * The content decides before the name. The application does not call this room; it reads through `intake/`.
 */
import { ATTACHMENT_BYTE_LIMITS } from '../../../shared/attachment-kinds'
import { runInSlices } from '../../tasks/steps'
import { checkPictureAttachment, fail } from '../pictures/decode-check'
import { detectedImage } from '../pictures/detected-image'
import { ExtractionError } from '../read-errors'
import { decodeTextSteps } from '../strict-text'
import { chatReaderTools } from '../tools'
import type { AttachmentExtraction } from './attachment-records'
import { type DocumentFormat, extractDocument, fileDeadline, identifyOfficeContainer } from './documents'
import type { ExtractorSetting } from './extractor'
import { isHeic, isPdf, isZip } from './signatures'

/**
 * Names are consulted only after the content has matched no picture or readable document. They
 * stop plain words called `report.docx` from passing as text. The dot is required, so a file named
 * just `pdf` may still be text.
 */
const DOCUMENT_NAME = /\.(pdf|docx|xlsx|pptx|heic|heif|zip)$/i
const PICTURE_NAME = /\.(png|jpg|jpeg|webp|gif)$/i

const DOCUMENT_MIMES: Readonly<Record<DocumentFormat, string>> = Object.freeze({
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  heic: 'image/heic',
})

/**
 * For a document the two types differ: a workbook has the spreadsheet type in `detectedMime`,
 * while `mime`, `extension` and `bytes` describe the plain text taken from it.
 */
export type ProcessedAttachment = {
  readonly kind: 'image' | 'file'
  /** The type of what was handed in, by its content. */
  readonly detectedMime: string
  /** The type of `bytes`, as is `extension`. */
  readonly mime: string
  readonly extension: string
  readonly bytes: Buffer
  readonly extraction?: AttachmentExtraction
}

/** Every refusal is an `AttachmentValidationError` that names the file. */
export async function processAttachmentBytes(
  bytes: Buffer,
  displayName: string,
  options: ExtractorSetting & { readonly deadline?: number } = {},
): Promise<ProcessedAttachment> {
  const deadline = fileDeadline(options.deadline)
  if (Date.now() >= deadline) fail('ATTACHMENT_EXTRACTION_TIMEOUT', displayName)

  // Pictures come first and return their original bytes once the check has passed, so the file
  // size limit below applies to documents and text only.
  const picture = detectedImage(bytes)
  if (picture) {
    await checkPictureAttachment(
      bytes,
      picture,
      displayName,
      deadline,
      chatReaderTools(options.resourcesFolder),
    )
    return {
      kind: 'image',
      detectedMime: picture.mime,
      mime: picture.mime,
      extension: picture.extension,
      bytes,
    }
  }
  if (bytes.length > ATTACHMENT_BYTE_LIMITS.file) fail('ATTACHMENT_SIZE_LIMIT', displayName)

  // An `ExtractionError` keeps its code and gains the file's name; any other error becomes a
  // general extraction failure. `fail` does not return, so a failed document cannot fall through
  // and be tried as text.
  const document = await asDocument(bytes, deadline, options).catch((error: unknown) =>
    fail(error instanceof ExtractionError ? error.code : 'ATTACHMENT_EXTRACTION_FAILED', displayName),
  )
  if (document) return document

  // A ZIP that gets this far was identified as none of the three Office formats, and it is refused
  // under any name.
  if (isZip(bytes) || DOCUMENT_NAME.test(displayName)) fail('ATTACHMENT_UNSUPPORTED_FORMAT', displayName)
  if (PICTURE_NAME.test(displayName)) fail('ATTACHMENT_INVALID_CONTENT', displayName)
  // The decoded string is dropped, since only the check matters here. The bytes go back unchanged,
  // including a leading byte order mark.
  await strictAttachmentText(bytes, displayName)
  return { kind: 'file', detectedMime: 'text/plain', mime: 'text/plain', extension: 'txt', bytes }
}

export async function strictAttachmentText(bytes: Uint8Array, displayName: string): Promise<string> {
  // `??` refuses only a missing result, so a text that decodes to an empty string would pass.
  return (await runInSlices(decodeTextSteps(bytes))) ?? fail('ATTACHMENT_UNSUPPORTED_FORMAT', displayName)
}

/** Null for bytes that are no document. */
async function asDocument(
  bytes: Buffer,
  deadline: number,
  setting: ExtractorSetting,
): Promise<ProcessedAttachment | null> {
  const format = await documentFormat(bytes, deadline, setting)
  if (format === null) return null
  const maxInputBytes = ATTACHMENT_BYTE_LIMITS.file
  const extracted = await extractDocument(bytes, format, { ...setting, deadline, maxInputBytes })
  // The spread supplies the kind, the plain-text `mime`, the bytes and the extraction record; only
  // the source type and the extension are added.
  return { ...extracted, detectedMime: DOCUMENT_MIMES[format], extension: 'txt' }
}

/**
 * HEIC and PDF are settled from the bytes alone, and only a ZIP costs a program run. HEIC is still
 * reported as a format although nothing reads it, so that the refusal says the extractor is
 * unavailable instead of calling the format unsupported.
 */
async function documentFormat(
  bytes: Buffer,
  deadline: number,
  setting: ExtractorSetting,
): Promise<DocumentFormat | null> {
  if (isHeic(bytes)) return 'heic'
  if (isPdf(bytes)) return 'pdf'
  return isZip(bytes) ? identifyOfficeContainer(bytes, deadline, ATTACHMENT_BYTE_LIMITS.file, setting) : null
}
