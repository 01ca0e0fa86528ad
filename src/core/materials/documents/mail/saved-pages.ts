/** The web pages that a file holds which was saved as one: by itself or in a mail, and in a workbook one for each sheet. */
import { decodeText, detectCharset } from '../../../html/charset'
import { decodeEntities } from '../../../html/entities'
import { type MailPart, mailParts } from './mail-parts'

export type SavedPage = {
  /** The sheet that it shows; null for a page that is no sheet. */
  readonly sheet: string | null
  readonly contentType: string | null
  readonly bytes: Buffer
}

const MARKUP = /^\s*</
const SHEET = '<x:ExcelWorksheet>'
/** Looked at after the tag above. */
const SHEET_CHARS = 4_096
const SHEET_NAME = /<x:Name>([^<]*)</i
const SHEET_ADDRESS = /<x:WorksheetSource\s[^<>]*?HRef=["']?([^"'>]+)/i

export function savedPages(bytes: Buffer): readonly SavedPage[] {
  const file = bytes.toString('latin1')
  const parts = MARKUP.test(file) ? [] : mailParts(file.trimStart()).filter(isPage)
  const [main] = parts
  if (!main) return [{ sheet: null, contentType: null, bytes }]
  const page = pageOf(main, null)
  const sheets = sheetsOf(decodeText(page.bytes, detectCharset(page.contentType, page.bytes)), parts)
  return sheets.length > 0 ? sheets : [page]
}

/** The first page of a workbook only names the others. */
function sheetsOf(main: string, parts: readonly MailPart[]): readonly SavedPage[] {
  const byName = new Map(parts.map((part) => [fileName(part.field('Content-Location')), part]))
  const sheets: SavedPage[] = []
  for (const listed of main.split(SHEET).slice(1)) {
    const start = listed.slice(0, SHEET_CHARS)
    const name = fileName(SHEET_ADDRESS.exec(start)?.[1])
    const part = byName.get(name)
    if (name === '' || !part) continue
    // Listed a thousand times, it would still be read once.
    byName.delete(name)
    sheets.push(pageOf(part, decodeEntities(SHEET_NAME.exec(start)?.[1] ?? '')))
  }
  return sheets
}

function pageOf(part: MailPart, sheet: string | null): SavedPage {
  return { sheet, contentType: part.field('Content-Type'), bytes: part.bytes() }
}

function isPage(part: MailPart): boolean {
  return /^text\/html\b/i.test(part.field('Content-Type') ?? '')
}

/** The rest of an address is a folder that was there when the file was saved. */
function fileName(address: string | null | undefined): string {
  return address?.split(/[/\\]/).at(-1)?.toLowerCase() ?? ''
}
