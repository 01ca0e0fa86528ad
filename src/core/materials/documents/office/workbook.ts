/** The sheets of an Excel package with their cells as stored: no formula is calculated, no format applied. */
import { runInSlices, type Steps } from '../../../tasks/steps'
import { ElementScan, firstInner, textRuns } from '../../containers/xml-elements'
import type { XmlStartTag } from '../../containers/xml-start-tag'
import { decodeXml, partText, XmlDeadlineError } from '../../containers/xml-text'
import type { ZipArchive } from '../../containers/zip'
import type { StoredCell } from '../sheet-lines'
import { partPath } from './part-path'

/** `formula` is empty in a cell that shares the formula of another. */
export type XlsxCell = StoredCell & { readonly type: string }
export type XlsxSheet = { readonly name: string; readonly part: string; readonly cells: readonly XlsxCell[] }
export type XlsxWorkbook = {
  readonly sheets: readonly XlsxSheet[]
  /** Cells were left when the budget ran out. */
  readonly truncated: boolean
}

/** `maxCells` counts the cells that have a reference, empty ones too, over the whole workbook. */
type XlsxLimits = { readonly maxCells?: number; readonly deadline?: number }
type OpenSheet = XlsxSheet & { cells: readonly XlsxCell[] }

const XLSX_MAX_CELLS = 200_000
const WORKSHEET_RELATIONSHIP = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/worksheet'

export async function readXlsxWorkbook(archive: ZipArchive, limits: XlsxLimits = {}): Promise<XlsxWorkbook> {
  const { maxCells = XLSX_MAX_CELLS, deadline } = limits
  const optionalPart = async (name: string) => (archive.has(name) ? partText(archive, name) : '')
  const workbook = await partText(archive, 'xl/workbook.xml')
  const parts = await runInSlices(worksheetParts(await optionalPart('xl/_rels/workbook.xml.rels'), deadline))
  const strings = await runInSlices(sharedStrings(await optionalPart('xl/sharedStrings.xml'), deadline))
  const sheets = await runInSlices(listedSheets(workbook, parts, deadline))

  let budget = maxCells
  for (const sheet of sheets) {
    if (!archive.has(sheet.part)) continue
    // Any number of sheets may name the same large part, in which a scan finds too little to look at the clock.
    if (deadline !== undefined && Date.now() >= deadline) throw new XmlDeadlineError()
    const xml = await partText(archive, sheet.part)
    const { cells, truncated } = await runInSlices(sheetCells(xml, strings, budget, deadline))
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
    strings.push(yield* textRuns(item.inner ?? '', deadline))
  }
  return strings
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

function partOfSheet({ attributes }: XmlStartTag, parts: ReadonlyMap<string, string>): string {
  const id = [...attributes].find(([name]) => name.endsWith(':id'))?.[1]
  const related = id === undefined ? undefined : parts.get(id)
  return related ?? `xl/worksheets/sheet${attributes.get('sheetId') ?? ''}.xml`
}

function* sheetCells(xml: string, strings: readonly string[], budget: number, deadline?: number) {
  const cells: XlsxCell[] = []
  const scan = new ElementScan(xml, 'c', { withInner: true, deadline })
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const ref = tag.attributes.get('r')
    if (!ref) continue
    if (cells.length >= budget) return { cells, truncated: true }
    cells.push(yield* readCell(ref, tag.attributes.get('t') ?? 'n', tag.inner ?? '', strings))
  }
  return { cells, truncated: false }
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
      ? yield* textRuns((yield* firstInner(inner, 'is')) ?? '')
      : yield* decodeXml((yield* firstInner(inner, 'v')) ?? '')
  if (stored === '') return { ref, type, formula }
  const shared = type === 's' ? sharedStrings[Number.parseInt(stored, 10)] : undefined
  return { ref, type, formula, value: shared ?? stored }
}
