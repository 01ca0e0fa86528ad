/** The cells of such a workbook as stored. They are written out like those of a newer one. */
import { ownValue } from '../../../../shared/basics/own-value'
import { withStrikes } from '../../../html/struck-words'
import type { Steps } from '../../../tasks/steps'
import { TextBuilder } from '../../containers/long-text'
import { elements } from '../../containers/xml-elements'
import { type XmlToken, xmlTokens } from '../../containers/xml-tokens'
import { inLook } from '../look'
import { type CellFormat, kindOfFormat, type NumberKind, PLAIN } from '../office/workbook/cell-formats'
import { dayCount, numberText } from '../office/workbook/number-text'
import { cellReference } from '../sheets/cell-reference'
import { HiddenColumns } from '../sheets/hidden-columns'
import { MAX_CELLS, type StoredCell, type StoredSheets } from '../sheets/sheets-text'
import { symbolFont } from '../symbol-font'
import { withReferences } from './formula'

/**
 * Writable, because the value is known only when the `Data` inside the cell closes. The format
 * travels along until then and is taken off before the cell is stored.
 */
type OpenCell = { -readonly [Key in keyof StoredCell]: StoredCell[Key] } & { readonly format: CellFormat }
type OpenData = { readonly type: string; readonly text: TextBuilder }

/**
 * How many tokens are read before `storedSheets` yields to whoever drives its steps.
 */
const TOKENS_PER_STEP = 32
/** Beyond any real sheet. */
const FARTHEST = 2 ** 24
/** Formats that go by a name, whose letters would pass for those of a date. */
// biome-ignore format: a table
const NAMED_FORMATS: Readonly<Record<string, string>> = Object.freeze({
  Percent: '0%', 'Euro Currency': '€0', Currency: '0', Fixed: '0', Standard: '0', Scientific: '0',
  'General Number': '0', 'Yes/No': '0', 'True/False': '0',
})

/**
 * Shared by every cell and style without a format of its own, hence frozen; `setFormat` copies it
 * instead of changing it.
 */
const PLAIN_CELL: CellFormat = Object.freeze({ number: PLAIN, look: undefined })

/**
 * Feeds the tokens to one `SheetWalk` until they end or the cells run out. In the second case the
 * names of the later sheets are still wanted, so the `Worksheet` elements are listed again and
 * those already begun are skipped: if the room ends in the second of four sheets, the third and
 * fourth are added without cells.
 */
export function* storedSheets(xml: string): Steps<StoredSheets> {
  const walk = new SheetWalk()
  let tokens = 0
  for (const token of xmlTokens(xml)) {
    walk.meet(token)
    if (walk.truncated) break
    if (++tokens % TOKENS_PER_STEP === 0) yield
  }
  const { sheets, truncated } = walk
  const unread = truncated ? (yield* elements(xml, 'Worksheet')).slice(sheets.length) : []
  const unreadSheets = unread.map(({ attributes }) => ({
    name: attributeIn(attributes, 'Name') ?? '',
    cells: [],
  }))
  return { sheets: [...sheets, ...unreadSheets], truncated }
}

/**
 * Turns the flat run of tokens into sheets by remembering what is open. Order matters: a style is
 * looked up when a cell opens, and hidden columns and rows are asked for at the same moment, so
 * all of them must have been met before the cell. Positions are running counters, since rows,
 * columns and cells state an index only where they leave a gap.
 */
class SheetWalk {
  readonly sheets: { readonly name: string; readonly cells: StoredCell[]; isHidden: boolean }[] = []
  truncated = false
  private readonly formats = new Map<string, CellFormat>()
  /**
   * The style opened last, to which `NumberFormat` and `Font` apply.
   */
  private style = ''
  /**
   * Counts the stored cells of all sheets together, so it is not reset with a new one.
   */
  private cells = 0
  private row = 0
  /**
   * Rows count from 1, as they are shown. `column` is the zero-based place of the next cell, or of
   * the next `Column` element.
   */
  private nextRow = 1
  private column = 0
  private isRowHidden = false
  private hiddenColumns = new HiddenColumns()
  private cell: OpenCell | undefined
  private data: OpenData | undefined
  private inComment = false
  /** Of the words that are being read. */
  private readonly look = { raised: false, struck: false }

  /**
   * Prefixes are dropped, so "ss:Data" and "Data" are the same. Text counts only while `data` is
   * open, which leaves out the blanks between elements. A self-closing element is opened and
   * closed in one go.
   */
  meet(token: XmlToken): void {
    const name = token.name.slice(token.name.indexOf(':') + 1)
    if (name === '#text') this.data?.text.add(inLook(token.text, this.look))
    else if (name === 'Comment') this.inComment = !token.close && !token.self
    else if (name === 'Sup') this.look.raised = !token.close
    else if (name === 'S') this.look.struck = !token.close
    else {
      if (!token.close) this.open(name, token)
      if (token.close || token.self) this.close(name)
    }
  }

  private open(name: string, token: XmlToken): void {
    const attribute = (key: string) => attributeIn(token.attrs, key)
    // A missing, negative or unreadable number becomes 0, which the callers take as "not given"
    // and replace with `||` where they need a place. Fractions are cut off, and huge values end at
    // `FARTHEST`.
    const count = (key: string) => Math.min(Math.max(Math.trunc(Number(attribute(key))) || 0, 0), FARTHEST)
    switch (name) {
      case 'Style':
        this.style = attribute('ID') ?? ''
        // Starts from the parent's format as it is now; a `NumberFormat` or `Font` that follows
        // replaces only its own part.
        this.formats.set(this.style, this.formats.get(attribute('Parent') ?? '') ?? PLAIN_CELL)
        break
      case 'NumberFormat': {
        const format = attribute('Format') ?? ''
        this.setFormat({ number: kindOfFormat(ownValue(NAMED_FORMATS, format) ?? format) })
        break
      }
      case 'Font':
        this.setFormat({
          look: { struck: attribute('StrikeThrough') === '1', font: symbolFont(attribute('FontName')) },
        })
        break
      case 'Worksheet':
        this.sheets.push({ name: attribute('Name') ?? '', cells: [], isHidden: false })
        this.nextRow = 1
        this.column = 0
        this.hiddenColumns = new HiddenColumns()
        break
      case 'Column': {
        // After one plain column, a hidden one with a `Span` of 1 gives first = 1 and column = 3,
        // so two columns from B on are hidden: B and C.
        const first = (count('Index') || this.column + 1) - 1
        this.column = first + 1 + count('Span')
        if (attribute('Hidden') === '1') this.hiddenColumns.add(first, this.column - first)
        break
      }
      case 'Row':
        // A row with `Index` 3 and `Span` 2 stands for rows 3 to 5, so the next one without an
        // index is 6.
        this.row = count('Index') || this.nextRow
        this.nextRow = this.row + 1 + count('Span')
        this.column = 0
        this.isRowHidden = attribute('Hidden') === '1'
        break
      case 'Cell': {
        // With `Index` 2 and `MergeAcross` 1 the cell starts at column 1 (B) and ends at 2 (C),
        // and the next cell goes to 3 (D). The counter moves before empty cells are passed over,
        // so they keep their place.
        const place = { row: this.row, column: (count('Index') || this.column + 1) - 1 }
        const last = { row: place.row + count('MergeDown'), column: place.column + count('MergeAcross') }
        this.column = last.column + 1
        const formula = attribute('Formula')
        // Sheets are padded with hundreds of thousands of these.
        if (token.self && formula === undefined) break
        const format = this.formats.get(attribute('StyleID') ?? '') ?? PLAIN_CELL
        this.cell = {
          ref: cellReference(place),
          mergedTo: last.row > place.row || last.column > place.column ? cellReference(last) : undefined,
          formula: formula && withReferences(formula, place),
          format,
          isHidden: this.isRowHidden || this.hiddenColumns.has(place.column),
        }
        break
      }
      case 'Data':
        // A comment has data of its own.
        if (!this.inComment) this.data = { type: attribute('Type') ?? '', text: new TextBuilder() }
        break
      // The word for the visibility of a sheet is collected in the same way as the text of a cell.
      case 'Visible':
        this.data = { type: '', text: new TextBuilder() }
    }
  }

  private setFormat(part: Partial<CellFormat>): void {
    // Puts a new object in the map, because the present one may be the parent's own or
    // `PLAIN_CELL`.
    this.formats.set(this.style, { ...(this.formats.get(this.style) ?? PLAIN_CELL), ...part })
  }

  private close(name: string): void {
    if (name === 'Data' && this.data) {
      // An empty text counts as no value, so that such a cell is dropped below unless it has a
      // formula.
      if (this.cell) this.cell.value = shownValue(this.data, this.cell.format) || undefined
      this.data = undefined
    } else if (name === 'Visible' && this.data) {
      const sheet = this.sheets.at(-1)
      // Matches "SheetHidden" as well as "SheetVeryHidden". The options may follow the table, so
      // the flag is set on the sheet and not on its cells.
      if (sheet) sheet.isHidden = this.data.text.text().endsWith('Hidden')
      this.data = undefined
    } else if (name === 'Cell' && this.cell) {
      const { format: _, ...cell } = this.cell
      this.cell = undefined
      if (cell.value === undefined && cell.formula === undefined) return
      // Compares before counting: with room for 50,000 cells, the 50,001st sets the flag and is
      // not stored. `storedSheets` then stops at once.
      this.truncated = this.cells++ >= MAX_CELLS
      if (!this.truncated) this.sheets.at(-1)?.cells.push(cell)
    }
  }
}

function shownValue(data: OpenData, { number, look }: CellFormat): string {
  // The look of the whole cell goes around its words, some of which may be struck already; strikes
  // are written out last, over both.
  return withStrikes(inLook(textOf(data, number), look))
}

function textOf({ type, text }: OpenData, format: NumberKind): string {
  const stored = text.text()
  switch (type) {
    case 'Number':
      return numberText(stored, format, 1900)
    case 'DateTime':
      // The type already says that it is a date, so the cell's format matters only when it is a
      // duration: 1900-01-01T02:00 is day 1 and two hours, which "[h]:mm:ss" shows as 26:00:00.
      return numberText(dayCount(stored), format.kind === 'duration' ? format : { kind: 'moment' }, 1900)
    case 'Boolean':
      return stored.trim() === '0' ? 'FALSE' : 'TRUE'
    default:
      return stored
  }
}

function attributeIn(attributes: ReadonlyMap<string, string>, name: string): string | undefined {
  // Attributes mostly carry the prefix, but some files leave it out; the prefixed one wins when
  // both are there.
  return attributes.get(`ss:${name}`) ?? attributes.get(name)
}
