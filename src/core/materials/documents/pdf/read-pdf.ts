/** A PDF as a reading: its text layer, recognised text where it has none, and pictures of its pages. */
import { CHAT_MATERIAL_LIMITS } from '../../../../shared/material-limits'
import { withoutOuterLines } from '../../../html/tidy-text'
import { type MaterialReading, type ReaderOptions, withLimitations } from '../../material-reading'
import { ExtractionError } from '../../read-errors'
import { withChatFile } from '../../tools/extraction-file'
import type { ReaderTools } from '../../tools/reader-tools'
import { emptyOcrPass, type OcrPass, ocrPages, PDF_OCR_PAGES, PICTURES_MS } from './ocr-pages'
import { keepPageImages, pictureNote, picturePages } from './page-pictures'
import { type PrintedScans, readPrintedScans } from './printed-scans'

type Gathered = {
  readonly count: number
  /** False for photos without a word in them, which only a seat that sees can use. */
  readonly hasText: boolean
  /** Without empty lines around them; fewer than `count` when the text limit was reached. */
  readonly texts: readonly string[]
  /** What was filled into the pages without a text layer. */
  readonly filledIn: Readonly<Record<number, string>>
  readonly ocr: OcrPass
  readonly scans: PrintedScans
  /** The pages without a text layer that the recognition never saw. */
  readonly unread: readonly number[]
  /** In the order of the pages; null when none are to be kept. */
  readonly pictures: ReadonlyMap<number, Buffer> | null
}

/** As far as every viewer looks for the beginning. */
const HEADER_WITHIN_BYTES = 1_024

const NOTES = Object.freeze({
  scanned:
    'Scanned pages: host OCR reads text only and may misrecognize characters or miss a decimal sign ("24550" for "245,50"); visual details are not interpreted.',
  inArchive: 'Inside an archive: no page images are kept or sent; only the text of the pages is used.',
})

export async function readPdf(
  bytes: Buffer,
  deadline: number,
  tools: ReaderTools,
  options: ReaderOptions = {},
): Promise<MaterialReading> {
  const pdf = await withChatFile(fromItsStart(bytes), 'pdf', (path) => gather(path, deadline, tools, options))

  const body = pdf.texts.map((text, at) => pageBlock(at + 1, text, pdf)).join('\n\n')
  const limitations = limitationsOf(pdf, tools)
  const cutForLength = pdf.texts.length < pdf.count
  const lacksPages = pdf.unread.length > 0 || pdf.scans.unread.length > 0 || pdf.ocr.limitations.length > 0
  const pictures = [...(pdf.pictures ?? [])].map(([page, png]) => ({ label: `page ${page}`, png }))
  return {
    text: pdf.hasText ? withLimitations(body, limitations) : '',
    tool: isRecognised(pdf) ? `${tools.pdfWords.tool}+${tools.ocrTool}` : tools.pdfWords.tool,
    limitations,
    partial: cutForLength || lacksPages,
    sameNextTime: cutForLength && !lacksPages,
    ...(options.othersFollow && pdf.scans.unread.length > 0 && { scansWait: true }),
    ...(pictures.length > 0 && { pictures }),
  }
}

/** Printers, servers and old Macs put something in front, which the file's own positions do not count. */
function fromItsStart(bytes: Buffer): Buffer {
  const start = bytes.subarray(0, HEADER_WITHIN_BYTES).indexOf('%PDF-')
  if (start === -1) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return bytes.subarray(start)
}

async function gather(
  pdf: string,
  deadline: number,
  tools: ReaderTools,
  { pictures: keepPictures = true, othersFollow = false }: ReaderOptions,
): Promise<Gathered> {
  const {
    count,
    pages,
    filledIn = {},
  } = await tools.pdfPages(pdf, deadline, CHAT_MATERIAL_LIMITS.maxSnapshotChars)
  const texts = pages.map(withoutOuterLines)
  const blank = texts.flatMap((text, at) => (text === '' ? [at + 1] : []))
  const renderer = tools.pdfrender && { runner: tools.runner, rasterizer: tools.pdfrender, pdf, deadline }

  const wanted = renderer && keepPictures ? await picturePages(renderer, count, blank) : []
  const hasTextLayer = blank.length < texts.length || Object.keys(filledIn).length > 0
  const ocr = renderer ? await ocrPages(renderer, tools, blank, wanted, hasTextLayer) : emptyOcrPass()
  const hasText = hasTextLayer || ocr.texts.size > 0
  if (!hasText && !renderer) throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
  // A scanned contract must not pass for a photo because the computer was busy.
  if (!hasText && (ocr.tried.size === 0 || ocr.isLate))
    throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
  if (!hasText && !wanted.some((page) => ocr.inked.has(page))) throw new ExtractionError('ATTACHMENT_NO_TEXT')

  const missing = wanted.filter((page) => !ocr.pictures.has(page))
  // Printed scans must not cost the other members of an archive what is read of them.
  const keptBack = keepPictures ? PICTURES_MS : othersFollow ? Number.POSITIVE_INFINITY : 0
  const [images, scans] = await Promise.all([
    renderer ? keepPageImages(renderer, missing) : [],
    readPrintedScans(pdf, texts, tools, deadline, keptBack),
  ])
  const kept = [...ocr.pictures, ...images]
  const unread = blank.filter((page) => !ocr.tried.has(page))
  return {
    count,
    hasText,
    texts,
    filledIn,
    ocr,
    scans,
    unread,
    pictures: keepPictures ? new Map(kept.sort(([a], [b]) => a - b)) : null,
  }
}

function isRecognised({ ocr, scans }: Gathered): boolean {
  return ocr.texts.size > 0 || scans.texts.size > 0
}

function pageBlock(page: number, text: string, { ocr, scans, filledIn }: Gathered): string {
  const recognised = ocr.texts.get(page) ?? scans.texts.get(page)
  const filled = filledIn[page]
  const layer = text || (recognised === undefined && '[NO EXTRACTABLE TEXT: page content unread]')
  return [
    ...(layer ? [`[page ${page}]`, layer] : []),
    ...(recognised === undefined ? [] : [`[page ${page}; OCR]`, recognised]),
    ...(filled ? [`[filled in on page ${page}]`, filled] : []),
  ].join('\n')
}

function limitationsOf(pdf: Gathered, tools: ReaderTools): string[] {
  const { count, texts, ocr, scans, unread, pictures } = pdf
  const canRender = tools.pdfrender !== null
  const lines = [tools.pdfWords.limitation]
  if (texts.length < count)
    lines.push(`Truncated: pages ${texts.length + 1}-${count} were not read (text limit).`)
  lines.push(...ocr.limitations)
  if (unread.length > 0) {
    const why = canRender
      ? `OCR limit ${PDF_OCR_PAGES} pages or the reading's time budget`
      : 'page renderer unavailable'
    lines.push(`Pages ${unread.join(', ')}: no text layer and not OCR'd (${why}); their content is unread.`)
  }
  if (scans.unread.length > 0) {
    const pages = scans.unread.join(', ')
    lines.push(`Pages ${pages}: only the text layer was read; the picture that fills the page is unread.`)
  }
  if (scans.skipped.length > 0) {
    const pages = scans.skipped.join(', ')
    lines.push(
      `Pages ${pages}: the picture that fills the page was not OCR'd, since it or those before it seem to hold no further text.`,
    )
  }
  if (isRecognised(pdf)) lines.push(NOTES.scanned)
  lines.push(pictures === null ? NOTES.inArchive : pictureNote(count, canRender, [...pictures.keys()]))
  return lines
}
