/** Turns a PDF or an Office package into a bounded text that ends with what was left out of it. */
import { sha256Hex } from '../../files/sha256'
import { assertBefore } from '../deadline'
import { withLimitations } from '../material-reading'
import type { OoxmlFamily } from '../office-variants'
import { ExtractionError } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import { withExtractionFile } from '../tools/extraction-file'
import type { AttachmentExtraction } from './attachment-records'
import type { BoundedExtraction, ExtractorSetting } from './extractor'
import { extractPdf } from './pdf-text'
import { extractDocx, extractPptx, extractPython, extractXlsx } from './python/run-script'
import { IDENTIFY_SCRIPT } from './python/scripts'
import { isPdf, isZip } from './signatures'

/**
 * The three Office rows share `isZip`, so the signature cannot tell a docx from an xlsx. The
 * caller must already know which one it holds, as `identifyOfficeContainer` finds out. `tool` is
 * the name that ends up in the extraction record.
 */
const EXTRACTORS = Object.freeze({
  pdf: { tool: 'pdftotext', isOfFormat: isPdf, extract: extractPdf },
  docx: { tool: 'python-docx', isOfFormat: isZip, extract: extractDocx },
  xlsx: { tool: 'openpyxl', isOfFormat: isZip, extract: extractXlsx },
  pptx: { tool: 'python-pptx', isOfFormat: isZip, extract: extractPptx },
})

/** Kept free for the line that tells of a cut. */
const NOTICE_BYTES = 200

export type DocumentFormat = keyof typeof EXTRACTORS | 'heic'

type ExtractedDocument = {
  readonly kind: 'file'
  readonly mime: 'text/plain'
  readonly bytes: Buffer
  readonly extraction: AttachmentExtraction
}

type DocumentOptions = ExtractorSetting & { readonly deadline?: number; readonly maxInputBytes?: number }

/** Null for a ZIP that is no Word, Excel or PowerPoint file. */
export async function identifyOfficeContainer(
  bytes: Buffer,
  deadline: number,
  maxInputBytes: number,
  setting?: ExtractorSetting,
): Promise<OoxmlFamily | null> {
  const identify = (path: string) => extractPython(IDENTIFY_SCRIPT, path, deadline, setting)
  // The script's verdict arrives in the same `text` field that carries a document's words. Only
  // the exact word `unsupported` becomes null; another answer, such as `odt`, is a failure.
  const { text } = await withExtractionFile(bytes, 'zip', identify, maxInputBytes)
  if (text === 'docx' || text === 'xlsx' || text === 'pptx') return text
  if (text === 'unsupported') return null
  throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
}

/**
 * The checks run from cheap to costly: time, then format, then signature, and only then a program.
 * Bytes that lack the signature of `format` are refused before a file is written for them.
 */
export async function extractDocument(
  bytes: Buffer,
  format: DocumentFormat,
  options: DocumentOptions = {},
): Promise<ExtractedDocument> {
  const deadline = fileDeadline(options.deadline)
  assertBefore(deadline)
  if (format === 'heic') return extractHeic()
  const { tool, isOfFormat, extract } = EXTRACTORS[format]
  if (!isOfFormat(bytes)) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')

  const read = await withExtractionFile(
    bytes,
    format,
    (path) => extract(path, deadline, options),
    options.maxInputBytes,
  )
  const { text, limitations } = boundExtraction(read.text, read.limitations)
  const output = Buffer.from(withLimitations(text, limitations))
  // `boundExtraction` shortens the text but not the limitations, so limitations that fill the cap
  // by themselves are caught here.
  if (output.length > EXTRACTION_LIMITS.outputBytes) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  // The status is `partial` even when nothing was cut.
  return {
    kind: 'file',
    mime: 'text/plain',
    bytes: output,
    extraction: {
      tool,
      version: read.version,
      status: 'partial',
      limitations: [...limitations],
      sourceHash: sha256Hex(bytes),
    },
  }
}

/** There is no extractor for it. */
export function extractHeic(): never {
  throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
}

/** Cuts the text to fit the output cap beside its limitations, at a line's end where one is near. */
export function boundExtraction(text: string, limitations: readonly string[]): BoundedExtraction {
  const { outputBytes } = EXTRACTION_LIMITS
  const roomBeside = (lines: readonly string[]) => outputBytes - Buffer.byteLength(withLimitations('', lines))
  const whole = Buffer.from(text)
  if (whole.length <= roomBeside(limitations)) return { text, limitations: [...limitations] }

  // The notice states the size of the cut, so it can be worded only afterwards; a line of 200
  // spaces holds its place in the sum. The lower bound of 0 covers limitations that leave no room
  // at all.
  const room = Math.max(roomBeside([...limitations, ' '.repeat(NOTICE_BYTES)]), 0)
  // A cut inside a multi-byte character decodes to a replacement character at the end, which is
  // dropped here.
  const head = whole.toString('utf8', 0, room).replace(/\ufffd$/, '')
  const lineEnd = head.lastIndexOf('\n')
  // A line's end counts only in the second half of the head. With a break at 200,000 of about
  // 262,000 characters the text ends there; with its only break at 2 it keeps the whole head,
  // since cutting there would lose nearly everything.
  const kept = lineEnd > head.length / 2 ? head.slice(0, lineEnd) : head
  const notice =
    `Truncated: only the first ${kib(Buffer.byteLength(kept))} KiB of ${kib(whole.length)} KiB of extracted text ` +
    `were pre-read (limit ${kib(outputBytes)} KiB); the rest is unread.`
  return { text: kept, limitations: [...limitations, notice] }
}

/** One file has this long in all, however many programs are run for it. */
export function fileDeadline(callersDeadline = Number.POSITIVE_INFINITY): number {
  // Applying this twice does no harm: `extractDocument` gets the deadline that
  // `processAttachmentBytes` has already bounded, and the minimum keeps the earlier one.
  return Math.min(callersDeadline, Date.now() + EXTRACTION_LIMITS.fileMs)
}

/**
 * Rounding can make both sizes in a notice equal, as in 256 KiB of 256 KiB after a small cut.
 */
function kib(bytes: number): number {
  return Math.round(bytes / 1024)
}
