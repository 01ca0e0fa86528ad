/** Our own reader of Word, Excel and PowerPoint files: the text straight out of the checked container. */
import { BoundedLines } from '../../containers/bounded-lines'
import { parseUntil } from '../../containers/parse-until'
import { rootElement } from '../../containers/xml-start-tag'
import { assertBefore } from '../../deadline'
import { type MaterialReading, withLimitations } from '../../material-reading'
import { MACRO_NOTE } from '../../office-variants'
import { ExtractionError } from '../../read-errors'
import { EXTRACTION_LIMITS } from '../../read-limits'
import { MAX_CELLS, sheetsText } from '../sheets/sheets-text'
import { checkedPartText, type OfficePackage, officeError, openOfficePackage } from './office-container'
import { storyLines } from './story'
import { hasPlusBullet } from './story/bullets'
import { isOn } from './story/tag-scan'
import { BUILDING_BLOCKS, changesNote, wordBody, wordGlossaryText } from './word-text'
import { readXlsxWorkbook } from './workbook'

/** `body` is empty when the file holds no text. */
type Content = { readonly body: string; readonly notes: readonly string[]; readonly truncated?: boolean }

const NOTES = Object.freeze({
  docx: 'Partial: paragraph and table text only, with each header and footer once; images and comments are not interpreted.',
  xlsx: 'Partial: stored cell values and formulas only; formulas are never calculated and charts/images are not interpreted.',
  pptx: 'Partial: slide text only; speaker notes, images, charts, SmartArt and animations are not interpreted.',
})
const SLIDE_PART = /^ppt\/slides\/slide(\d+)\.xml$/i

export async function officeText(
  bytes: Uint8Array,
  format: string,
  deadline: number,
): Promise<MaterialReading> {
  const file = await openOfficePackage(bytes, format, deadline)
  const {
    body,
    notes,
    truncated = false,
  } = await readContent(file, deadline).catch((error: unknown) => {
    throw officeError(error)
  })
  assertBefore(deadline)
  if (!body) throw new ExtractionError('ATTACHMENT_NO_TEXT')
  const limitations = file.variant.macros ? [...notes, MACRO_NOTE] : notes
  return {
    text: withLimitations(body, limitations),
    tool: 'bundled-ooxml',
    limitations,
    partial: truncated,
    sameNextTime: truncated,
  }
}

function readContent(file: OfficePackage, deadline: number): Promise<Content> {
  switch (file.variant.family) {
    case 'docx':
      return wordContent(file, deadline)
    case 'xlsx':
      return workbookContent(file, deadline)
    case 'pptx':
      return slidesContent(file, deadline)
  }
}

async function wordContent(
  { archive, mainPart, variant }: OfficePackage,
  deadline: number,
): Promise<Content> {
  const paragraphs = await wordBody(archive, mainPart, deadline)
  const blocks = variant.template ? await wordGlossaryText(archive, deadline) : ''
  const notes = [NOTES.docx, ...(await changesNote(archive, mainPart, deadline))]
  if (!blocks) return { body: paragraphs, notes }
  const body = [paragraphs, BUILDING_BLOCKS.heading, blocks].filter(Boolean).join('\n')
  return { body, notes: [...notes, BUILDING_BLOCKS.note] }
}

async function workbookContent({ archive, mainPart }: OfficePackage, deadline: number): Promise<Content> {
  const workbook = await readXlsxWorkbook(archive, { maxCells: MAX_CELLS, deadline, mainPart })
  const { body, notes, truncated } = await parseUntil(deadline, sheetsText(workbook, 'scanned cells'))
  return { body, notes: [NOTES.xlsx, ...notes], truncated }
}

async function slidesContent({ archive }: OfficePackage, deadline: number): Promise<Content> {
  const numberOf = (name: string) => Number(SLIDE_PART.exec(name)?.[1])
  const slides = [...archive.names()].filter((name) => SLIDE_PART.test(name))
  slides.sort((one, other) => numberOf(one) - numberOf(other))
  const most = EXTRACTION_LIMITS.slides
  const blocks = new BoundedLines()
  for (const [index, slide] of slides.slice(0, most).entries()) {
    const xml = await checkedPartText(archive, slide, deadline)
    const bullets = { hasPlusBullet: await parseUntil(deadline, hasPlusBullet(xml)) }
    const text = await parseUntil(deadline, storyLines(xml, bullets))
    const root = await parseUntil(deadline, rootElement(xml))
    const hidden = isOn(root?.attributes.get('show')) ? '' : ', hidden'
    if (text) blocks.add(`[slide ${index + 1}${hidden}]\n${text}`)
  }
  const truncated = slides.length > most
  const notes = truncated
    ? [NOTES.pptx, `Truncated: slides ${most + 1}-${slides.length} unread.`]
    : [NOTES.pptx]
  return { body: blocks.text(), notes, truncated }
}
