/** Reads an attached picture: the text that can be recognised in it, and a small copy for the seats that see. */
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { TaskSlots } from '../../../shared/basics/task-slots'
import { AttachmentValidationError } from '../attachment-errors'
import { assertBefore, timeLeft } from '../deadline'
import { type DocumentPicture, type MaterialReading, withLimitations } from '../material-reading'
import { type ExtractionCode, ExtractionError, unavailableOr } from '../read-errors'
import { withChatFile } from '../tools/extraction-file'
import type { OcrFailure, OcrOutcome, PictureCopies, PictureSize, PictureTools } from '../tools/picture-tools'
import { checkPictureAttachment } from './decode-check'
import { detectedImage, invalidImage } from './detected-image'
import { readExifOrientation } from './exif-orientation'
import { fitPicture } from './fit-picture'
import { IMAGE_LIMITS } from './image-limits'
import { beginsLikeRaster } from './picture-bytes'
import { hasSeveralTiffPages } from './tiff-pages'

export const OCR_NOTE =
  'OCR reads visible text only; non-text visual details are not interpreted and recognition can make mistakes. A decimal sign may be missing ("24550" for "245,50").'
const FIRST_FRAME_NOTE = 'Animated images: only the first frame is read.'
const FIRST_PAGE_NOTE = 'Multi-page TIFF: only the first page is read; the other pages are unread.'
const SEAT_COPY = 'seat.png'
/** Each is read by a program of its own. */
const PARTS_AT_ONCE = 3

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
    const size = await uprightSize(source, bytes, deadline, tools)
    const whole = await makeCopies(source, size, deadline, tools)
    const image = await seatPicture(whole.seat, deadline, tools)
    // A Mac decodes kinds of pictures that our own child does not.
    const parts = isTall(size) ? await tools.cutPicture(source, deadline).catch(() => [whole]) : [whole]
    const texts = await textsOf(parts, deadline, tools, mayLackText)
    const text = texts.filter(Boolean).join('\n')
    const hasMorePages = hasSeveralTiffPages(bytes)
    const late = texts.flatMap((each, index) => (each === null ? [index + 1] : []))
    const partial = late.length > 0 || hasMorePages
    const limitations = [
      OCR_NOTE,
      ...(extension === 'gif' ? [FIRST_FRAME_NOTE] : []),
      ...(hasMorePages ? [FIRST_PAGE_NOTE] : []),
      ...(late.length > 0 ? [lateNote(late, parts.length)] : []),
    ]
    return {
      text: text === '' ? '' : withLimitations(text, limitations),
      tool: tools.ocrTool,
      limitations,
      ...(partial && { partial, sameNextTime: late.length === 0 }),
      ...(image !== null && { image }),
      // A tall photo is best seen whole.
      ...(parts.length > 1 && text !== '' && { pictures: await partPictures(parts) }),
    }
  })
}

async function uprightSize(
  source: string,
  bytes: Uint8Array,
  deadline: number,
  tools: PictureTools,
): Promise<PictureSize> {
  const { width, height } = await tools.pictureSize(source, deadline).catch(failConversion)
  if (width * height > IMAGE_LIMITS.maxPixels) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  const lies = (readExifOrientation(bytes) ?? 1) >= 5
  return lies ? { width: height, height: width } : { width, height }
}

/** Shrunk as a whole, a long screenshot or receipt could no longer be read. */
function isTall({ width, height }: PictureSize): boolean {
  return height > IMAGE_LIMITS.seatEdge && height > 3 * width
}

async function makeCopies(
  source: string,
  { width, height }: PictureSize,
  deadline: number,
  tools: PictureTools,
): Promise<PictureCopies> {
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

function partPictures(parts: readonly PictureCopies[]): Promise<DocumentPicture[]> {
  return Promise.all(
    parts.map(async ({ seat }, index) => ({
      label: `part ${index + 1} of ${parts.length}`,
      png: await readFile(seat),
    })),
  )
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

/** Null for a part that there was no time to read. Without any text, only `mayLackText` allows for that. */
async function textsOf(
  parts: readonly PictureCopies[],
  deadline: number,
  tools: PictureTools,
  mayLackText: boolean,
): Promise<readonly (string | null)[]> {
  const slots = new TaskSlots(PARTS_AT_ONCE)
  const outcomes = await Promise.all(
    parts.map(({ ocr }) => slots.run(() => tools.recognizeText(ocr, timeLeft(deadline)))),
  )
  const mayBeLate = mayLackText || outcomes.some(({ status }) => status === 'complete')
  return outcomes.map((outcome) => {
    const isLate = outcome.status === 'unavailable' && outcome.reason === 'timeout'
    return isLate && mayBeLate ? null : textOf(outcome)
  })
}

function lateNote(late: readonly number[], parts: number): string {
  const where = late.length === parts ? 'this picture' : `part ${late.join(', ')} of ${parts}`
  return `There was no time to recognise the text in ${where}.`
}

function textOf(outcome: OcrOutcome): string {
  if (outcome.status === 'complete') return outcome.text
  if (outcome.reason === 'recognition_failed') return ''
  throw new ExtractionError(OCR_FAILURE_CODES[outcome.reason])
}
