/** The stored cells of an OpenDocument spreadsheet, one line each. */
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { parseUntil } from '../../containers/parse-until'
import { type XmlToken, xmlTokens } from '../../containers/xml-tokens'
import { EXTRACTION_LIMITS } from '../../read-limits'
import { cellReference } from '../cell-reference'
import { PLAIN } from '../office/workbook/cell-formats'
import { numberText } from '../office/workbook/number-text'
import { cellLine, type StoredCell, sheetLine } from '../sheet-lines'
import { countIn, TextCollector } from './text-collector'

/** A cell of the open row, which stands in `copies` columns from `column` on. */
type RowCell = Omit<StoredCell, 'ref'> & { readonly column: number; readonly copies: number }
type Spreadsheet = { readonly lines: BoundedLines; readonly cells: number; readonly truncated: boolean }

/** The most lines for one cell that repeats across columns. */
const MAX_REPEAT = 1_000
/** Beyond any real sheet. It keeps rows and columns countable where a file says "Infinity". */
const LONGEST_RUN = 2 ** 31

const DURATION = /^(-?)PT(\d+)H(\d+)M(\d+)(?:[.,]0*|([.,]\d+))?S$/

export function spreadsheet(content: string, deadline: number): Promise<Spreadsheet> {
  return parseUntil(deadline, new SheetWalk().through(content))
}

class SheetWalk {
  private readonly lines = new BoundedLines()
  private readonly collector = new TextCollector()
  private cells = 0
  private truncated = false
  private sheet = ''
  private row = 0
  private rowRepeat = 1
  private column = 0
  private rowCells: RowCell[] = []
  private openCell: XmlToken | undefined

  private meetTable(token: XmlToken): void {
    if (token.close) return
    this.sheet = token.attrs.get('table:name') ?? `Sheet${this.lines.count + 1}`
    this.row = 0
    this.lines.add(sheetLine(this.sheet))
  }

  private meetRow(token: XmlToken): void {
    if (!token.close) {
      this.column = 0
      this.rowRepeat = countIn(token, 'table:number-rows-repeated', LONGEST_RUN)
    }
    if (!token.close && !token.self) return
    this.writeRow()
    this.row += this.rowRepeat
  }

  private *meetCell(token: XmlToken): Steps<void> {
    if (!token.close) this.openCell = token
    if (!this.openCell || !(token.close || token.self)) return
    this.addCell(this.openCell, yield* this.collector.take())
    this.openCell = undefined
  }

  private addCell(cell: XmlToken, shown: string): void {
    const value = (storedValue(cell) ?? shown) || undefined
    const formula = cell.attrs.get('table:formula')
    const repeat = countIn(cell, 'table:number-columns-repeated', LONGEST_RUN)
    if (value || formula) {
      this.rowCells.push({ column: this.column, copies: Math.min(repeat, MAX_REPEAT), formula, value })
    }
    this.column += repeat
    // No more of them can be written, so a row of millions need not be kept.
    if (this.rowCells.length > EXTRACTION_LIMITS.cells) this.writeRow()
  }

  /** Equal neighbouring rows are stored once. Those without a value, with which sheets are padded, write nothing. */
  private writeRow(): void {
    const cells = this.rowCells
    this.rowCells = []
    if (cells.length === 0) return
    for (let row = this.row + 1; row <= this.row + this.rowRepeat && !this.truncated; row++) {
      for (const cell of cells) this.writeCell(cell, row)
    }
  }

  private writeCell({ column, copies, ...content }: RowCell, row: number): void {
    const left = EXTRACTION_LIMITS.cells - this.cells
    for (let copy = 0; copy < Math.min(copies, left); copy++) {
      this.lines.add(cellLine(this.sheet, { ref: cellReference({ column: column + copy, row }), ...content }))
    }
    this.cells += Math.min(copies, left)
    this.truncated ||= copies > left
  }

  *through(content: string): Steps<Spreadsheet> {
    for (const token of xmlTokens(content)) {
      this.collector.meet(token)
      if (token.name === 'table:table') this.meetTable(token)
      else if (token.name === 'table:table-row') this.meetRow(token)
      else if (token.name === 'table:table-cell' || token.name === 'table:covered-table-cell')
        yield* this.meetCell(token)
      else if (this.openCell) this.collector.add(token)
      if (this.truncated) break
      yield
    }
    return { lines: this.lines, cells: this.cells, truncated: this.truncated }
  }
}

/** The value as stored and not as shown, written as in a workbook of Excel; undefined for a text. */
function storedValue({ attrs }: XmlToken): string | undefined {
  const value = attrs.get('office:value')
  switch (attrs.get('office:value-type')) {
    case 'float':
      return value && numberText(value, PLAIN, 1900)
    case 'percentage':
      return value && numberText(value, { kind: 'percentage' }, 1900)
    case 'currency':
      return value && [numberText(value, PLAIN, 1900), attrs.get('office:currency')].filter(Boolean).join(' ')
    case 'date':
      return attrs.get('office:date-value')
    case 'time':
      return attrs.get('office:time-value')?.replace(DURATION, '$1$2:$3:$4$5')
    case 'boolean':
      return attrs.get('office:boolean-value')?.toUpperCase()
    default:
      return undefined
  }
}
