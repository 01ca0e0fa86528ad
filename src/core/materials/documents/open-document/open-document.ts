/** Reads OpenDocument spreadsheets and presentations, and their templates, in this process. */
import { type MaterialReading, withLimitations } from '../../material-reading'
import { ExtractionError } from '../../read-errors'
import { ODF_KINDS, odfArchive } from './odf-archive'
import { presentation } from './presentation'
import { spreadsheet } from './spreadsheet'

const NOTES = Object.freeze({
  spreadsheet:
    'Read from the OpenDocument content: stored cell values and formulas only; formulas are never calculated and charts/images are not interpreted.',
  presentation:
    'Read from the OpenDocument content: slide text and speaker notes in slide order; images, charts and animations are not interpreted.',
})

export async function readOdf(bytes: Uint8Array, format: string, deadline: number): Promise<MaterialReading> {
  const { content } = await odfArchive(bytes, format)
  if (ODF_KINDS.get(format) === 'spreadsheet') {
    const { body, notes, truncated } = await spreadsheet(content, deadline)
    if (!body) throw new ExtractionError('ATTACHMENT_NO_TEXT')
    const reading = readingOf(body, [NOTES.spreadsheet, ...notes])
    // The cut comes from a count of cells, not from the clock, so another reading would end at the
    // same place. A missed deadline throws instead.
    return { ...reading, partial: truncated, sameNextTime: truncated }
  }
  const { lines, hasText } = await presentation(content, deadline)
  // Each slide adds its "[slide 1]" kind of line even without words, so the lines cannot be tested
  // for being empty as the body is above.
  if (!hasText) throw new ExtractionError('ATTACHMENT_NO_TEXT')
  return readingOf(lines.text(), [NOTES.presentation])
}

/**
 * The limitations go into the text and also stand beside it as a field, so both come from the same
 * list.
 */
function readingOf(body: string, limitations: readonly string[]): MaterialReading {
  return { text: withLimitations(body, limitations), tool: 'bundled-odf', limitations }
}
