/**
 * How a spreadsheet is written out, whatever its format. Nothing is ever calculated. A small one gets a line for each
 * cell, with its formula. A large one gets a line for each row, so that more of it fits into what a seat is shown.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { EXTRACTION_LIMITS } from '../../read-limits'
import { type CellPlace, cellReference, placeOf } from './cell-reference'
import { withoutMereWidth } from './merged-reach'
import { listedNames, sheetsNote } from './sheet-names'
import { ToldFormulas } from './told-formulas'

export type StoredCell = {
  readonly ref: string
  readonly formula?: string
  readonly value?: string
  readonly comment?: string
  /** The last cell that a merged one takes, such as "D2". */
  readonly mergedTo?: string
  /** Its row is hidden, mostly by a filter, or its column: what the sheet counts may leave it out. */
  readonly isHidden?: boolean
}
type StoredSheet = {
  readonly name: string
  readonly cells: readonly StoredCell[]
  readonly isHidden?: boolean
}
export type StoredSheets = {
  readonly sheets: readonly StoredSheet[]
  /** Cells were left when the reader stopped. It did not reach the sheets behind the last cell. */
  readonly truncated: boolean
}

type SheetsText = {
  /** Empty when no cell holds anything: the names of the sheets alone are no text. */
  readonly body: string
  readonly notes: readonly string[]
  readonly truncated: boolean
}

type PlacedCell = { readonly cell: StoredCell; readonly place: CellPlace }
/** Cells of one row from left to right. */
type Row = readonly PlacedCell[]

/** The most cells that are read of a spreadsheet. */
export const MAX_CELLS = 50_000

/** Eight times what a cell can hold. A longer text stays as written: to look through it at once would hold the event loop. */
export const MAX_CELL_CHARS = 262_144

const ROWS_NOTE =
  'Large spreadsheet: written row by row, with tabs between the cells; a formula only where no value is stored, and once where it fills a column.'
const NO_VALUE = 'UNCALCULATED'
/** More than a line has beside the name of its sheet and what the cell holds. */
const FRAME_CHARS = 100
/** Of a cell whose place cannot be told. It stands in no row with another. */
const NOWHERE: CellPlace = Object.freeze({ column: Number.POSITIVE_INFINITY, row: Number.NaN })

/** `counted` is the word for what the limit counts. */
export function* sheetsText({ sheets, truncated }: StoredSheets, counted: string): Steps<SheetsText> {
  const filled = sheets.map(({ name, cells, isHidden }) => {
    const shown = cells.filter(holdsSomething)
    return { name, cells: isHidden ? shown.map((cell) => ({ ...cell, isHidden })) : shown }
  })
  const isLarge = sumOf(filled, ({ cells }) => cells.length) > EXTRACTION_LIMITS.cells
  const reached = truncated ? filled.findLastIndex(({ cells }) => cells.length > 0) + 1 : filled.length
  const read: string[] = []
  const unread: string[] = []
  const lines = new BoundedLines()
  let written = 0
  let met = 0
  for (const [index, sheet] of filled.entries()) {
    // Also where there was no room for all of the sheet before it.
    if (index >= reached || written < met) {
      unread.push(sheet.name)
      continue
    }
    lines.add(`[sheet] ${sheet.name}`)
    if (sheet.cells.length > 0) read.push(sheet.name)
    const shown = { ...sheet, cells: yield* withoutMereWidth(sheet.cells) }
    written += yield* isLarge ? addRows(lines, shown) : addCells(lines, shown)
    met += sheet.cells.length
  }
  const isCut = truncated || written < met
  const notes = [
    ...(isLarge ? [ROWS_NOTE] : []),
    ...(isCut ? [`Truncated: remaining cells unread after ${written} ${counted}.`] : []),
    ...sheetsNote(read),
    ...(unread.length > 0 ? [`Unread sheets: ${listedNames(unread)}.`] : []),
  ]
  return { body: written > 0 ? lines.text() : '', notes, truncated: isCut }
}

/** Gives the number of cells that were added, as `addRows` does. */
function* addCells(lines: BoundedLines, { name, cells }: StoredSheet): Steps<number> {
  for (const cell of cells) {
    lines.add(cellLine(name, cell))
    yield
  }
  return cells.length
}

/** Ends before the first row for which there is no room. */
function* addRows(lines: BoundedLines, { name, cells }: StoredSheet): Steps<number> {
  const rows = yield* rowsOf(cells)
  let left = Number.POSITIVE_INFINITY
  for (const [first] of rows) left = Math.min(left, first?.place.column ?? left)
  const formulas = new ToldFormulas()
  let added = 0
  for (const stored of rows) {
    const row = yield* withFormulasOnce(stored, formulas)
    const most = sumOf(row, ({ cell }) => name.length + FRAME_CHARS + contentOf(cell).length)
    if (!lines.hasRoomFor(most)) break
    for (const part of [row.filter(({ cell }) => !cell.isHidden), row.filter(({ cell }) => cell.isHidden)])
      for (const line of yield* linesOfRow(name, part, left)) lines.add(line)
    added += row.length
    yield
  }
  return added
}

/** Of a formula that fills a column only the first stands there whole. */
function* withFormulasOnce(row: Row, formulas: ToldFormulas): Steps<Row> {
  const short: PlacedCell[] = []
  for (const placed of row) {
    const { cell, place } = placed
    const { formula, value } = cell
    const isRepeated = formula !== undefined && value === undefined && !formulas.isNew(formula, place)
    short.push(isRepeated ? { place, cell: { ...cell, formula: undefined, value: NO_VALUE } } : placed)
    yield
  }
  return short
}

function* rowsOf(cells: readonly StoredCell[]): Steps<readonly Row[]> {
  const rows: PlacedCell[][] = []
  let open: PlacedCell[] = []
  let last = NOWHERE
  for (const cell of cells) {
    const place = placeOf(cell.ref) ?? NOWHERE
    if (last.row !== place.row || last.column >= place.column) {
      open = []
      rows.push(open)
    }
    open.push({ cell, place })
    last = place
    yield
  }
  return rows
}

/**
 * One line, which begins at the first column of the sheet, so that the tabs of all rows line up. A row that would be
 * mostly tabs begins at its own first cell, and one that is mostly empty even then has a line for each cell.
 */
function* linesOfRow(sheet: string, row: Row, left: number): Steps<readonly string[]> {
  const [first] = row
  const last = row.at(-1)?.place
  if (!first || !last) return []
  const start = [left, first.place.column].find((column) => last.column - column < 2 * row.length)
  if (start === undefined) return row.map(({ cell }) => cellLine(sheet, cell))
  const from = start === last.column ? '' : `${cellReference({ ...last, column: start })}:`
  let column = start
  const values: string[] = []
  for (const { cell, place } of row) {
    const shown = cell.value === undefined ? cell : { ...cell, formula: undefined }
    values.push('\t'.repeat(place.column - column) + onOneLine(contentOf(shown)) + mergedNote(cell))
    column = place.column
    yield
  }
  return [`${placeLabel(sheet, from + cellReference(last), first.cell)} ${values.join('')}`]
}

function onOneLine(text: string): string {
  return text.length > MAX_CELL_CHARS ? text : text.replace(/[\t\r\n]+/g, ' ')
}

function cellLine(sheet: string, cell: StoredCell): string {
  const place = cell.mergedTo ? `${cell.ref}:${cell.mergedTo}, merged` : cell.ref
  return `${placeLabel(sheet, place, cell)} ${contentOf(cell)}`
}

/** In a row, where the cells that it covers are empty ones. */
function mergedNote({ mergedTo }: StoredCell): string {
  return mergedTo ? ` [merged to ${mergedTo}]` : ''
}

function placeLabel(sheet: string, place: string, { isHidden }: StoredCell): string {
  return `[${sheet}!${place}${isHidden ? ', hidden' : ''}]`
}

function contentOf({ formula, value, comment }: StoredCell): string {
  const content = formula === undefined ? value : `formula=${formula}; cached=${value ?? NO_VALUE}`
  // No join: that would copy a long comment for each of the cells that repeat it.
  return content && comment ? `${content} ${comment}` : content || comment || ''
}

function holdsSomething({ formula, value, comment }: StoredCell): boolean {
  return Boolean(value || comment) || formula !== undefined
}
