/** The stored cells of an OpenDocument spreadsheet. */
import type { Steps } from '../../../tasks/steps'
import { parseUntil } from '../../containers/parse-until'
import { elements } from '../../containers/xml-elements'
import { type XmlToken, xmlTokens } from '../../containers/xml-tokens'
import { PLAIN } from '../office/workbook/cell-formats'
import { numberText } from '../office/workbook/number-text'
import { cellReference } from '../sheets/cell-reference'
import { HiddenColumns } from '../sheets/hidden-columns'
import { MAX_CELLS, type StoredCell, type StoredSheets, sheetsText } from '../sheets/sheets-text'
import { countIn, TextCollector } from './text-collector'

/** A cell of the open row, which stands in `copies` columns from `column` on. */
type RowCell = Omit<StoredCell, 'ref' | 'mergedTo'> & {
  /**
   * Counted from 0, whereas the row that `writeCell` is given counts from 1.
   */
  readonly column: number
  readonly copies: number
  /** How many columns and rows each of them takes. */
  readonly columns: number
  readonly rows: number
}
type OpenSheet = { readonly name: string; readonly cells: StoredCell[]; readonly isHidden: boolean }

/** The most lines for one cell that repeats across columns. */
const MAX_REPEAT = 1_000
/** Beyond any real sheet. It keeps rows and columns countable where a file says "Infinity". */
const LONGEST_RUN = 2 ** 31

/**
 * The fraction is dropped only where it is all zeros: "PT12H30M05.000S" becomes "12:30:05", but
 * "PT12H30M05.500S" becomes "12:30:05.500". A duration of another shape does not match, so
 * `replace` leaves it as it is.
 */
const DURATION = /^(-?)PT(\d+)H(\d+)M(\d+)(?:[.,]0*|([.,]\d+))?S$/

/**
 * The walk and the writing of its result share one deadline; the second gets what the first has
 * left.
 */
export async function spreadsheet(content: string, deadline: number) {
  const stored = await parseUntil(deadline, new SheetWalk().through(content))
  return await parseUntil(deadline, sheetsText(stored, 'cells'))
}

class SheetWalk {
  private readonly sheets: OpenSheet[] = []
  private readonly collector = new TextCollector()
  /**
   * Counted over all sheets together, since `MAX_CELLS` bounds the whole file.
   */
  private cells = 0
  private truncated = false
  /**
   * How many rows of the sheet are finished, repeats included.
   */
  private row = 0
  private rowRepeat = 1
  private isRowHidden = false
  private column = 0
  private hiddenColumns = new HiddenColumns()
  private rowCells: RowCell[] = []
  /**
   * Kept from the opening tag, which has the attributes, until the closing one, when the text is
   * complete. While it is set, `through` hands the tags and text inside to the collector.
   */
  private openCell: XmlToken | undefined
  private style = ''
  private readonly hiddenStyles = new Set<string>()

  private meetTable(token: XmlToken): void {
    if (token.close) return
    const name = token.attrs.get('table:name') ?? `Sheet${this.sheets.length + this.cells + 1}`
    const isHidden = this.hiddenStyles.has(token.attrs.get('table:style-name') ?? '')
    this.sheets.push({ name, cells: [], isHidden })
    this.row = 0
    this.column = 0
    this.hiddenColumns = new HiddenColumns()
  }

  private meetColumn(token: XmlToken): void {
    if (token.close) return
    const repeat = countIn(token, 'table:number-columns-repeated', LONGEST_RUN)
    if (isHiding(token)) this.hiddenColumns.add(this.column, repeat)
    // Only a counter here, which each row sets back to 0. After three visible columns, a hidden
    // one repeated twice hides columns 3 and 4 and leaves the counter at 5.
    this.column += repeat
  }

  /**
   * An opening tag sets the row up and a closing one writes it; a self-closed tag does both.
   */
  private *meetRow(token: XmlToken): Steps<void> {
    if (!token.close) {
      this.column = 0
      this.rowRepeat = countIn(token, 'table:number-rows-repeated', LONGEST_RUN)
      this.isRowHidden = isHiding(token)
    }
    if (!token.close && !token.self) return
    yield* this.writeRow()
    // Advanced even where nothing was written, so that the rows after an empty run keep their true
    // numbers.
    this.row += this.rowRepeat
  }

  private *meetCell(token: XmlToken): Steps<void> {
    if (!token.close) this.openCell = token
    if (!this.openCell || !(token.close || token.self)) return
    yield* this.addCell(this.openCell, yield* this.collector.take())
    this.openCell = undefined
  }

  private *addCell(cell: XmlToken, shown: string): Steps<void> {
    const value = (storedValue(cell) ?? shown) || undefined
    const formula = cell.attrs.get('table:formula')
    const repeat = countIn(cell, 'table:number-columns-repeated', LONGEST_RUN)
    const comment = this.collector.comments.take() || undefined
    if (value || formula || comment) {
      this.rowCells.push({
        column: this.column,
        copies: Math.min(repeat, MAX_REPEAT),
        columns: countIn(cell, 'table:number-columns-spanned', LONGEST_RUN),
        rows: countIn(cell, 'table:number-rows-spanned', LONGEST_RUN),
        formula,
        value,
        comment,
      })
    }
    // By the full repeat and not by the capped `copies`: a cell repeated 5,000 times is written at
    // most 1,000 times, yet its neighbour stands 5,000 columns further on.
    this.column += repeat
    // No more of them can be written, so a row of millions need not be kept.
    if (this.rowCells.length > MAX_CELLS) yield* this.writeRow()
  }

  /** Equal neighbouring rows are stored once. Those without a value, with which sheets are padded, write nothing. */
  private *writeRow(): Steps<void> {
    const cells = this.rowCells
    this.rowCells = []
    if (cells.length === 0) return
    // With four rows finished and a repeat of 3, these are rows 5, 6 and 7. Each round counts at
    // least one cell or sets `truncated`, so even a run of `LONGEST_RUN` rows ends at the limit.
    for (let row = this.row + 1; row <= this.row + this.rowRepeat && !this.truncated; row++) {
      for (const cell of cells) this.writeCell(cell, row)
      yield
    }
  }

  /**
   * With room for 10 cells and 25 copies due, 10 are written and `truncated` is set. Copies that
   * fit exactly do not set it; the next cell does.
   */
  private writeCell({ column, copies, columns, rows, ...content }: RowCell, row: number): void {
    const left = MAX_CELLS - this.cells
    for (let copy = 0; copy < Math.min(copies, left); copy++) {
      const place = { column: column + copy, row }
      const isHidden = this.isRowHidden || this.hiddenColumns.has(place.column)
      // The far corner of a merged area, itself included: from column 2, a span of 3 ends at
      // column 4.
      const last = { column: place.column + columns - 1, row: row + rows - 1 }
      const mergedTo = columns * rows > 1 ? cellReference(last) : undefined
      this.sheets.at(-1)?.cells.push({ ref: cellReference(place), ...content, mergedTo, isHidden })
    }
    this.cells += Math.min(copies, left)
    this.truncated ||= copies > left
  }

  /**
   * The collector meets each token before it is acted on, so the looks are up to date when text is
   * added. Hidden styles are gathered on the way, hence a table is marked hidden only if its style
   * came before it.
   */
  *through(content: string): Steps<StoredSheets> {
    for (const token of xmlTokens(content)) {
      this.collector.meet(token)
      if (token.name === 'table:table') this.meetTable(token)
      else if (token.name === 'table:table-column') this.meetColumn(token)
      else if (token.name === 'table:table-row') yield* this.meetRow(token)
      else if (token.name === 'table:table-cell' || token.name === 'table:covered-table-cell')
        yield* this.meetCell(token)
      else if (this.openCell) this.collector.add(token)
      else if (token.name === 'style:style') this.style = token.attrs.get('style:name') ?? ''
      else if (token.name === 'style:table-properties' && token.attrs.get('table:display') === 'false')
        this.hiddenStyles.add(this.style)
      if (this.truncated) break
      yield
    }
    // The content is read again just for the names, so that sheets which were not reached are
    // still listed, without cells. With five sheets and a stop in the second, the slice leaves the
    // last three.
    const unread = this.truncated ? (yield* namesOfSheets(content)).slice(this.sheets.length) : []
    return {
      sheets: [...this.sheets, ...unread.map((name) => ({ name, cells: [] }))],
      truncated: this.truncated,
    }
  }
}

function isHiding({ attrs }: XmlToken): boolean {
  return /^(?:filter|collapse)$/.test(attrs.get('table:visibility') ?? '')
}

function* namesOfSheets(content: string): Steps<string[]> {
  const sheets = yield* elements(content, 'table')
  return sheets.map(({ attributes }) => attributes.get('table:name') ?? '')
}

/** The value as stored and not as shown, written as in a workbook of Excel; undefined for a text. */
function storedValue({ attrs }: XmlToken): string | undefined {
  // Where the attribute is absent, the numeric kinds give undefined and `addCell` takes the shown
  // text instead.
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
