/**
 * Reads a Pages, Numbers or Keynote file from a PDF of its pages: the one stored inside it, else what Quick Look
 * renders. The text that Spotlight indexes is added where it says more.
 */
import { ownValue } from '../../../../shared/basics/own-value'
import {
  bodyOf,
  type DocumentPicture,
  type MaterialReading,
  type ReaderOptions,
  withLimitations,
} from '../../material-reading'
import { ChatReadRefusal } from '../../read-errors'
import { READER_OUTPUT_BYTES } from '../../read-limits'
import { withChatFile } from '../../tools/extraction-file'
import type { SystemPreviews } from '../../tools/picture-tools'
import type { ReaderTools } from '../../tools/reader-tools'
import { Attempts } from '../legacy/attempts'
import { quickLookPdf, quickLookSections } from '../legacy/quick-look'
import { PDF_PICTURE_PAGES } from '../pdf/page-pictures'
import { readPdf } from '../pdf/read-pdf'
import { underSheetName } from '../sheets/sheet-names'
import { iworkArchive, storedPreview } from './iwork-archive'

/**
 * Keyed by file format. A format that is not listed is named by its own extension in the notes.
 */
const APP: Readonly<Record<string, string>> = Object.freeze({
  pages: 'Pages',
  numbers: 'Numbers',
  key: 'Keynote',
})

const REST_UNREAD = 'if that rendering holds fewer pages than the document, the rest is unread.'
/**
 * Keyed by where the pages came from, so each reading says what it rests on. "textless" means that
 * a PDF was rendered but none could be read, "none" that there was no PDF at all.
 */
const SOURCE_NOTES = Object.freeze({
  stored: (app: string) => `Read from the preview PDF stored inside the ${app} file; ${REST_UNREAD}`,
  rendered: (app: string) => `Read from macOS Quick Look's rendering of the ${app} document; ${REST_UNREAD}`,
  textless: (app: string) => `macOS Quick Look's rendering of the ${app} document held no readable text.`,
  none: (app: string) => `No page rendering of the ${app} document was available on this Mac.`,
})

const INDEXED_HEADING = 'TEXT INDEXED BY MACOS SPOTLIGHT'
const INDEXED_NOTE =
  'Text indexed by the macOS Spotlight iWork importer added as it is; it can include font and image names.'

/** One PDF that was read; `name` is that of its sheet. */
type Part = { readonly name: string | null; readonly reading: MaterialReading }
/**
 * With "stored" there is exactly one part, without a sheet name; with "rendered" there is at least
 * one; with the other two sources there are none.
 */
type Pages = { readonly source: keyof typeof SOURCE_NOTES; readonly parts: readonly Part[] }

/**
 * Tries the stored PDF first and has Quick Look render pages only when that gives no reading.
 * Spotlight is asked in both cases, wherever the system has previews, and iworkReading then joins
 * what was found or refuses the file.
 */
export async function readIwork(
  bytes: Buffer,
  format: string,
  deadline: number,
  tools: ReaderTools,
  options: ReaderOptions = {},
): Promise<MaterialReading> {
  // Comes before any tool is started, so a locked file or one without an iWork index is refused
  // here. A stored preview that cannot be unpacked ends the reading too, unlike one that unpacks
  // but is no readable PDF.
  const stored = await storedPreview(await iworkArchive(bytes))
  const { previews } = tools
  const attempts = new Attempts()
  // A PDF that fails to parse gives null, so the next source gets its turn; running out of time
  // still throws.
  const readPages = (pdf: Buffer) => attempts.run(() => readPdf(pdf, deadline, tools, options))

  const reading = stored === null ? null : await readPages(stored)
  const ownPages: Pages | null = reading && { source: 'stored', parts: [{ name: null, reading }] }
  const app = ownValue(APP, format) ?? format
  // Without system previews there is nothing more to ask. If the stored PDF gave nothing either,
  // iworkReading gets neither parts nor indexed text and refuses the file.
  if (previews === null) return iworkReading(ownPages ?? { source: 'none', parts: [] }, '', app, tools)

  return await withChatFile(bytes, format, async (path) => {
    const pages = ownPages ?? (await renderedPages(previews, path, deadline, readPages))
    // Spotlight only adds to the pages, so its failure counts as empty text and does not lose
    // them.
    const indexed = await attempts.run(() => previews.spotlightText(path, deadline, READER_OUTPUT_BYTES))
    return iworkReading(pages, indexed?.trim() ?? '', app, tools)
  })
}

/**
 * Reads each PDF that the rendered sections embed, in the order of the sections, and keeps the
 * sheet name with each reading.
 */
async function renderedPages(
  previews: SystemPreviews,
  path: string,
  deadline: number,
  readPages: (pdf: Buffer) => Promise<MaterialReading | null>,
): Promise<Pages> {
  const preview = await new Attempts().run(() => quickLookSections(previews, path, deadline))
  if (preview === null) return { source: 'none', parts: [] }
  const parts: Part[] = []
  // Remembers that some PDF was there even if none could be read, which decides between "textless"
  // and "none" below.
  let hasPdf = false
  for (const { name, pdfs } of preview.sections) {
    for (const file of pdfs) {
      const pdf = await quickLookPdf(preview.directory, file)
      hasPdf ||= pdf !== null
      // The name may lead to no usable file, which gives null and is passed over. A PDF that two
      // sheets embed is read once for each of them.
      const reading = pdf && (await readPages(pdf))
      if (reading !== null) parts.push({ name, reading })
    }
  }
  if (parts.length > 0) return { source: 'rendered', parts }
  return { source: hasPdf ? 'textless' : 'none', parts }
}

function iworkReading(
  { source, parts }: Pages,
  indexed: string,
  app: string,
  tools: ReaderTools,
): MaterialReading {
  const body = parts.map(({ name, reading }) => underSheetName(name, bodyOf(reading))).join('\n\n')
  // Compared with the full text of the parts, not with the body that is put out.
  const addsIndexed = hasNewLines(indexed, parts.map(({ reading }) => reading.text).join('\n'))
  const blocks = [
    ...(body.trim() === '' ? [] : [body]),
    ...(addsIndexed ? [`${INDEXED_HEADING}\n${indexed}`] : []),
  ]
  // Pages without text and an index that says nothing new leave nothing to give.
  if (blocks.length === 0) throw new ChatReadRefusal('resave_needed')

  // Sheets often share their limitations, so the set keeps each once. The source note comes after
  // them, and the note on indexed text is last.
  const limitations = [
    ...new Set(parts.flatMap(({ reading }) => reading.limitations ?? [])),
    SOURCE_NOTES[source](app),
    ...(addsIndexed ? [INDEXED_NOTE] : []),
  ]
  // The limit holds for all sheets together, so the pictures of the first ones win.
  const pictures = parts.flatMap(picturesOf).slice(0, PDF_PICTURE_PAGES)
  const pagesTool = addsIndexed ? `${tools.previewPdfTool}+spotlight` : tools.previewPdfTool
  // Partial when there is only indexed text, or when at least one PDF was itself read in part. The
  // pictures key is left out when there are none.
  return {
    text: withLimitations(blocks.join('\n\n'), limitations),
    tool: parts.length > 0 ? pagesTool : 'macos-spotlight-importer',
    limitations,
    partial: parts.length === 0 || parts.some(({ reading }) => reading.partial === true),
    ...(pictures.length > 0 && { pictures }),
  }
}

function picturesOf({ name, reading: { pictures = [] } }: Part): readonly DocumentPicture[] {
  // Each PDF counts its own pages, so two sheets can both have a "page 1"; the prefix tells them
  // apart, as in: sheet "Rent" page 1.
  return name === null
    ? pictures
    : pictures.map(({ label, png }) => ({ label: `sheet "${name}" ${label}`, png }))
}

/**
 * Compares whole trimmed lines, and blank ones count as known. If the PDF holds "Rent" and the
 * index "Rent" and "Helvetica", the second is new and the whole indexed text is added, not just
 * that line. A sentence that the PDF breaks at another place also counts as new.
 */
function hasNewLines(indexed: string, pdfText: string): boolean {
  const linesOf = (text: string) => text.split('\n').map((line) => line.trim())
  const known = new Set(['', ...linesOf(pdfText)])
  return linesOf(indexed).some((line) => !known.has(line))
}
