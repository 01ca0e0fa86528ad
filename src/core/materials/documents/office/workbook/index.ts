/** The sheets of an Excel package with their cells as stored: no formula is calculated, and no digit rounded away. */
import { runInSlices, type Steps } from '../../../../tasks/steps'
import { ElementScan, firstInner, textRuns, withoutElements } from '../../../containers/xml-elements'
import type { XmlStartTag } from '../../../containers/xml-start-tag'
import { decodeXml, partText, XmlDeadlineError } from '../../../containers/xml-text'
import type { ZipArchive } from '../../../containers/zip'
import { raisedDigits } from '../../raised-digits'
import type { StoredCell } from '../../sheet-lines'
import { partPath } from '../part-path'
import { cellFormats, type NumberKind } from './cell-formats'
import { CellPlaces } from './cell-places'
import { type Calendar, numberText } from './number-text'

/** `formula` is empty in a cell that shares the formula of another. */
export type XlsxCell = StoredCell & { readonly type: string }
export type XlsxSheet = { readonly name: string; readonly part: string; readonly cells: readonly XlsxCell[] }
export type XlsxWorkbook = {
  readonly sheets: readonly XlsxSheet[]
  /** Cells were left when the budget ran out. */
  readonly truncated: boolean
}

/** `maxCells` counts all stored cells, empty ones too, over the whole workbook. */
type XlsxLimits = { readonly maxCells?: number; readonly deadline?: number }
type OpenSheet = XlsxSheet & { cells: readonly XlsxCell[] }

/** What the cells of all sheets refer to. */
type Shared = {
  readonly strings: readonly string[]
  readonly formats: readonly NumberKind[]
  readonly calendar: Calendar
}

const XLSX_MAX_CELLS = 200_000
const RAISED = /vertAlign\s[^<>]*superscript/
const WORKSHEET_RELATIONSHIP = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet'

export async function readXlsxWorkbook(archive: ZipArchive, limits: XlsxLimits = {}): Promise<XlsxWorkbook> {
  const { maxCells = XLSX_MAX_CELLS, deadline } = limits
  const optionalPart = async (name: string) => (archive.has(name) ? partText(archive, name) : '')
  const workbook = await partText(archive, 'xl/workbook.xml')
  const parts = await runInSlices(worksheetParts(await optionalPart('xl/_rels/workbook.xml.rels'), deadline))
  const strings = await runInSlices(sharedStrings(await optionalPart('xl/sharedStrings.xml'), deadline))
  const formats = await runInSlices(cellFormats(await optionalPart('xl/styles.xml'), deadline))
  const calendar = await runInSlices(calendarOf(workbook))
  const sheets = await runInSlices(listedSheets(workbook, parts, deadline))

  let budget = maxCells
  for (const sheet of sheets) {
    if (!archive.has(sheet.part)) continue
    // Any number of sheets may name the same large part, in which a scan finds too little to look at the clock.
    if (deadline !== undefined && Date.now() >= deadline) throw new XmlDeadlineError()
    const xml = await partText(archive, sheet.part)
    const { cells, truncated } = await runInSlices(
      sheetCells(xml, { strings, formats, calendar }, budget, deadline),
    )
    sheet.cells = cells
    if (truncated) return { sheets, truncated }
    budget -= cells.length
  }
  return { sheets, truncated: false }
}

/** The paths of the worksheets by the id of their relationship. */
function* worksheetParts(xml: string, deadline?: number): Steps<Map<string, string>> {
  const parts = new Map<string, string>()
  const scan = new ElementScan(xml, 'Relationship', { deadline })
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const id = tag.attributes.get('Id')
    if (id === undefined || tag.attributes.get('Type') !== WORKSHEET_RELATIONSHIP) continue
    parts.set(id, partPath('xl', tag.attributes.get('Target') ?? ''))
  }
  return parts
}

function* sharedStrings(xml: string, deadline?: number): Steps<string[]> {
  const strings: string[] = []
  const scan = new ElementScan(xml, 'si', { withInner: true, deadline })
  for (let item = yield* scan.next(); item; item = yield* scan.next()) {
    strings.push(yield* stringText(item.inner ?? '', deadline))
  }
  return strings
}

/** How a word is spoken, which Japanese workbooks tell beside it, is left out. */
function* stringText(xml: string, deadline?: number): Steps<string> {
  const shown = yield* withoutElements(xml, 'rPh')
  if (!RAISED.test(shown)) return unescaped(yield* textRuns(shown, deadline))
  const pieces: string[] = []
  const runs = new ElementScan(shown, 'r', { withInner: true, deadline })
  for (let run = yield* runs.next(); run; run = yield* runs.next()) {
    const inner = run.inner ?? ''
    const text = unescaped(yield* textRuns(inner, deadline))
    pieces.push(RAISED.test(inner) ? raisedDigits(text) : text)
  }
  return pieces.join('')
}

/** Characters that XML cannot hold. Those that control something say nothing, and mostly precede a line feed. */
function unescaped(text: string): string {
  return text.replace(/_x([\dA-F]{4})_/gi, (_, code: string) => {
    const character = String.fromCharCode(Number.parseInt(code, 16))
    return character >= ' ' || character === '\n' || character === '\t' ? character : ''
  })
}

function* listedSheets(
  xml: string,
  parts: ReadonlyMap<string, string>,
  deadline?: number,
): Steps<OpenSheet[]> {
  const sheets: OpenSheet[] = []
  const scan = new ElementScan(xml, 'sheet', { deadline })
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    sheets.push({ name: tag.attributes.get('name') ?? '', part: partOfSheet(tag, parts), cells: [] })
  }
  return sheets
}

/** Workbooks from old Macs count their days from 1904. */
function* calendarOf(workbook: string): Steps<Calendar> {
  const properties = yield* new ElementScan(workbook, 'workbookPr').next()
  return /^(?:1|true)$/.test(properties?.attributes.get('date1904') ?? '') ? 1904 : 1900
}

function partOfSheet({ attributes }: XmlStartTag, parts: ReadonlyMap<string, string>): string {
  const id = [...attributes].find(([name]) => name.endsWith(':id'))?.[1]
  const related = id === undefined ? undefined : parts.get(id)
  return related ?? `xl/worksheets/sheet${attributes.get('sheetId') ?? ''}.xml`
}

function* sheetCells(xml: string, shared: Shared, budget: number, deadline?: number) {
  const cells: XlsxCell[] = []
  const places = new CellPlaces()
  const scan = new ElementScan(xml, 'c', { withInner: true, deadline })
  let passed = 0
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    if (cells.length >= budget) return { cells, truncated: true }
    const { attributes, inner = '' } = tag
    yield* places.pass(xml.slice(passed, tag.start))
    passed = tag.end + inner.length
    const ref = places.take(attributes.get('r'))
    const cell = yield* readCell(ref, attributes.get('t') ?? 'n', inner, shared.strings)
    cells.push(
      cell.value ? { ...cell, value: valueText(cell.type, cell.value, attributes.get('s'), shared) } : cell,
    )
  }
  return { cells, truncated: false }
}

function valueText(type: string, value: string, style = '0', { formats, calendar }: Shared): string {
  if (type !== 'n') return type === 'str' ? unescaped(value) : value
  const format = formats[Number(style)]
  return format ? numberText(value, format, calendar) : value
}

export function* readCell(
  ref: string,
  type: string,
  inner: string,
  sharedStrings: readonly string[],
): Steps<XlsxCell> {
  // Most cells have no formula, and a scan for each of them is a large part of the whole reading.
  const rawFormula = inner.includes('f') ? yield* firstInner(inner, 'f') : undefined
  const formula = rawFormula === undefined ? undefined : yield* decodeXml(rawFormula)
  const stored =
    type === 'inlineStr'
      ? yield* stringText((yield* firstInner(inner, 'is')) ?? '')
      : yield* decodeXml((yield* firstInner(inner, 'v')) ?? '')
  if (stored === '') return { ref, type, formula }
  const shared = type === 's' ? sharedStrings[Number.parseInt(stored, 10)] : undefined
  return { ref, type, formula, value: shared ?? stored }
}
