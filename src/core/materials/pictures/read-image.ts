/** Reads an attached picture: the text that can be recognised in it, and a small copy for the seats that see. */
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { AttachmentValidationError } from '../attachment-errors'
import { assertBefore, timeLeft } from '../deadline'
import { type MaterialReading, withLimitations } from '../material-reading'
import { type ExtractionCode, ExtractionError, unavailableOr } from '../read-errors'
import { withChatFile } from '../tools/extraction-file'
import type { OcrFailure, OcrOutcome, PictureTools } from '../tools/picture-tools'
import { checkPictureAttachment } from './decode-check'
import { detectedImage, invalidImage } from './detected-image'
import { fitPicture } from './fit-picture'
import { IMAGE_LIMITS } from './image-limits'
import { beginsLikeRaster } from './picture-bytes'
import { hasSeveralTiffPages } from './tiff-pages'

export const OCR_NOTE =
  'OCR reads visible text only; non-text visual details are not interpreted and recognition can make mistakes.'
const FIRST_FRAME_NOTE = 'Animated images: only the first frame is read.'
const FIRST_PAGE_NOTE = 'Multi-page TIFF: only the first page is read; the other pages are unread.'
const LATE_NOTE = 'There was no time to recognise the text in this picture.'
const SEAT_COPY = 'seat.png'

const OCR_FAILURE_CODES: Readonly<Record<Exclude<OcrFailure, 'recognition_failed'>, ExtractionCode>> =
  Object.freeze({
    timeout: 'ATTACHMENT_EXTRACTION_TIMEOUT',
    spawn_failed: 'ATTACHMENT_EXTRACTOR_UNAVAILABLE',
    file_missing: 'ATTACHMENT_EXTRACTION_FAILED',
    unreadable_output: 'ATTACHMENT_EXTRACTION_FAILED',
  })

/**
 * A picture without text is no failure: its reading has the empty text. With `mayLackText` that goes for one that
 * there was no time to read, too. Rejects with an `ExtractionError`.
 */
export async function readChatImage(
  bytes: Uint8Array,
  extension: string,
  deadline: number,
  tools: PictureTools,
  { mayLackText = false } = {},
): Promise<MaterialReading> {
  assertBefore(deadline)
  // Converters go by the bytes: an SVG under another name would be drawn without having been sanitised.
  if (!beginsLikeRaster(bytes)) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return await withChatFile(bytes, extension, async (source) => {
    const copies = await makeCopies(source, deadline, tools)
    const image = await seatPicture(copies.seat, deadline, tools)
    const outcome = await tools.recognizeText(copies.ocr, timeLeft(deadline))
    const isLate = mayLackText && outcome.status === 'unavailable' && outcome.reason === 'timeout'
    const text = isLate ? '' : textOf(outcome)
    const hasMorePages = hasSeveralTiffPages(bytes)
    const partial = isLate || hasMorePages
    const limitations = [
      OCR_NOTE,
      ...(extension === 'gif' ? [FIRST_FRAME_NOTE] : []),
      ...(hasMorePages ? [FIRST_PAGE_NOTE] : []),
      ...(isLate ? [LATE_NOTE] : []),
    ]
    return {
      text: text === '' ? '' : withLimitations(text, limitations),
      tool: tools.ocrTool,
      limitations,
      ...(partial && { partial }),
      ...(image !== null && { image }),
    }
  })
}

async function makeCopies(source: string, deadline: number, tools: PictureTools) {
  const { width, height } = await tools.pictureSize(source, deadline).catch(failConversion)
  if (width * height > IMAGE_LIMITS.maxPixels) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')

  const [ocr, seat] = [join(dirname(source), 'ocr.png'), join(dirname(source), SEAT_COPY)]
  const atMost = (edge: number) =>
    ({ format: 'png', longEdge: Math.min(edge, Math.max(width, height)) }) as const
  const conversions = [
    { source, output: ocr, ...atMost(IMAGE_LIMITS.ocrEdge) },
    { source: ocr, output: seat, ...atMost(IMAGE_LIMITS.seatEdge) },
  ]
  await tools.convertPictures(conversions, deadline).catch(failConversion)
  return { ocr, seat }
}

function failConversion(error: unknown): never {
  throw unavailableOr(error, 'ATTACHMENT_EXTRACTION_FAILED')
}

/** The small copy, made fit to be sent while its check runs; each is a program of its own. Null if it cannot be. */
async function seatPicture(path: string, deadline: number, tools: PictureTools): Promise<Uint8Array | null> {
  try {
    const bytes = await readFile(path)
    const fitting = fitPicture(bytes, tools, deadline)
    await checkPictureAttachment(
      bytes,
      detectedImage(bytes) ?? invalidImage('png'),
      SEAT_COPY,
      deadline,
      tools,
    )
    return await fitting
  } catch (cause) {
    const timeout = 'ATTACHMENT_EXTRACTION_TIMEOUT'
    const isLate = cause instanceof AttachmentValidationError && cause.code === timeout
    throw new ExtractionError(isLate ? timeout : 'ATTACHMENT_EXTRACTION_FAILED', { cause })
  }
}

function textOf(outcome: OcrOutcome): string {
  if (outcome.status === 'complete') return outcome.text
  if (outcome.reason === 'recognition_failed') return ''
  throw new ExtractionError(OCR_FAILURE_CODES[outcome.reason])
}
