/** The sheets of an Excel package with their cells as stored: no formula is calculated, and no digit rounded away. */
import { parseUntil } from '../../../containers/parse-until'
import type { ZipArchive } from '../../../containers/zip'
import { checkedPartText } from '../office-container'
import { relatedParts } from '../related-parts'
import { cellFormats } from './cell-formats'
import { SheetCells, type XlsxCell } from './cells'
import { PartPieces } from './part-pieces'
import { neededStrings, SharedStrings } from './strings'
import { calendarOf, isCalculated, type ListedSheet, listedSheets } from './workbook-parts'

type XlsxSheet = ListedSheet & { readonly cells: readonly XlsxCell[] }
export type XlsxWorkbook = {
  readonly sheets: readonly XlsxSheet[]
  /** Cells were left when the budget ran out. */
  readonly truncated: boolean
}

/** `maxCells` counts the cells that hold something, over the whole workbook. */
type XlsxOptions = { readonly maxCells?: number; readonly deadline?: number; readonly mainPart?: string }

const XLSX_MAX_CELLS = 200_000
const MAIN_PART = 'xl/workbook.xml'
/** How many cells are looked at for each that may be read. */
const SCANNED_PER_CELL = 20

export async function readXlsxWorkbook(
  archive: ZipArchive,
  options: XlsxOptions = {},
): Promise<XlsxWorkbook> {
  const { maxCells = XLSX_MAX_CELLS, deadline = Number.POSITIVE_INFINITY, mainPart = MAIN_PART } = options
  const workbook = await checkedPartText(archive, mainPart, deadline)
  const related = await relatedParts(archive, mainPart, deadline)
  const listed = await parseUntil(deadline, listedSheets(workbook, related))
  const stylesPart = related.ofKind('styles', 'styles.xml')
  const styles = archive.has(stylesPart) ? await checkedPartText(archive, stylesPart, deadline) : ''
  const formats = await parseUntil(deadline, cellFormats(styles))
  const calendar = await parseUntil(deadline, calendarOf(workbook))

  const sheetPieces = new PartPieces(archive, deadline)
  const read: (readonly [ListedSheet, SheetCells])[] = []
  const budget = { cells: maxCells, scanned: maxCells * SCANNED_PER_CELL }
  let truncated = false
  for (const sheet of listed) {
    const reader = new SheetCells(budget, { formats, calendar })
    if (!truncated && archive.has(sheet.part)) {
      const isWhole = await sheetPieces.read(sheet.part, 'row', (xml) => reader.read(xml))
      truncated = reader.truncated || !isWhole
    }
    read.push([sheet, reader])
  }

  const hasResults =
    read.some(([, reader]) => reader.hasResults) || (await parseUntil(deadline, isCalculated(workbook)))
  if (!hasResults) for (const [, reader] of read) reader.dropZeros()

  // The strings come last, since only the cells tell how many of them are needed.
  const stringsPart = related.ofKind('sharedStrings', 'sharedStrings.xml')
  const wanted = new Set<number>()
  for (const [, reader] of read) {
    for (const place of await parseUntil(deadline, reader.namedStrings())) wanted.add(place)
  }
  const stringPieces = new PartPieces(archive, deadline)
  const strings = archive.has(stringsPart)
    ? await neededStrings(wanted, (take) => stringPieces.read(stringsPart, 'si', take))
    : new SharedStrings()
  for (const [, reader] of read) await parseUntil(deadline, reader.fillIn(strings))
  return { sheets: read.map(([sheet, { cells }]) => ({ ...sheet, cells })), truncated }
}
