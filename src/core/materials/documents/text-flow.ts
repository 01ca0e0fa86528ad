/**
 * Running text in the making: a line for each paragraph and for each row of a table. The cells of a row stand apart
 * by tabs, so that an empty one keeps those after it in their columns.
 */
import { withStrikes } from '../../html/struck-words'
import { TextBuilder } from '../containers/long-text'

/** Tables inside tables go no deeper; what is further down counts as text of the cell around it. */
const MAX_NESTING = 20
/** More than any table has. A longer row goes on in a new line. */
const MAX_CELLS = 1_000

/** Those of an inner table stand together, since copying them outwards would take long. */
type Lines = readonly (string | Lines)[]

export class TextFlow {
  /** The innermost open cell, or the body. */
  private column = new Column()
  private readonly outer: Column[] = []
  private nesting = 0

  /** Text outside a paragraph is none of the document's. */
  write(text: string): void {
    this.column.write(text)
  }

  /** A paragraph inside another is a footnote or stands in a text box. It belongs to the one around it. */
  openParagraph(): void {
    this.column.openParagraph()
  }

  /** `goesOn`: the next paragraph of the same column continues this one. */
  closeParagraph({ goesOn = false } = {}): void {
    this.column.closeParagraph(goesOn)
  }

  openRow(): void {
    if (this.nesting <= MAX_NESTING) this.column.openRow()
  }

  closeRow(): void {
    if (this.nesting <= MAX_NESTING) this.column.closeRow()
  }

  openCell(): void {
    if (++this.nesting > MAX_NESTING) return
    this.outer.push(this.column)
    this.column = new Column()
  }

  closeCell(): void {
    if (this.nesting === 0 || this.nesting-- > MAX_NESTING) return
    const row = this.outer.pop()
    if (!row) return
    row.addCell(this.column)
    this.column = row
  }

  /** How many columns the open cell takes. */
  spanColumns(count: number): void {
    this.column.span = count
  }

  /** Columns of the open row that hold nothing. */
  skipColumns(count: number): void {
    const free = new Column()
    free.span = count
    this.column.addCell(free)
  }

  /** Lines that follow the paragraph or the row which is being written. */
  addAfter(line: string): void {
    this.column.addApart(line)
  }

  /** All lines, once whatever was left open is closed. */
  *end(): Generator<string> {
    while (this.outer.length > 0) this.closeCell()
    this.column.end()
    yield* eachOf(this.column.lines)
  }
}

function* eachOf(lines: Lines): Generator<string> {
  for (const line of lines) {
    if (typeof line === 'string') yield line
    else yield* eachOf(line)
  }
}

type Paragraph = {
  readonly text: TextBuilder
  depth: number
  endsInBlank: boolean
  /** Lines that follow it. */
  readonly after: Lines[number][]
}

class Column {
  /** All lines, in their order. */
  readonly lines: Lines[number][] = []
  /** Those that are no paragraph of its own, and so have no place in the line of a row. */
  private readonly apart: Lines[number][] = []
  private readonly texts: string[] = []
  private paragraph: Paragraph | undefined
  private cells: Column[] | undefined
  span = 1

  write(text: string): void {
    if (!this.paragraph || text === '') return
    this.paragraph.text.add(text)
    this.paragraph.endsInBlank = /\s$/.test(text.slice(-1))
  }

  openParagraph(): void {
    if (this.paragraph) {
      if (this.paragraph.depth > 0) this.separate(this.paragraph)
      this.paragraph.depth++
    } else this.paragraph = { text: new TextBuilder(), depth: 1, endsInBlank: true, after: [] }
  }

  closeParagraph(goesOn: boolean): void {
    if (!this.paragraph) return
    if (--this.paragraph.depth > 0) this.separate(this.paragraph)
    else if (!goesOn) this.endParagraph(this.paragraph)
  }

  addApart(lines: string | Lines): void {
    if (this.paragraph) this.paragraph.after.push(lines)
    else {
      this.lines.push(lines)
      this.apart.push(lines)
    }
  }

  openRow(): void {
    if (this.cells) this.closeRow()
    this.cells = []
  }

  addCell(cell: Column): void {
    cell.end()
    if (this.cells && this.cells.push(cell) >= MAX_CELLS) this.openRow()
  }

  closeRow(): void {
    const cells = this.cells ?? []
    this.cells = undefined
    const [only] = cells
    // A table of one cell is a frame around paragraphs.
    if (only && cells.length === 1) this.addApart(only.lines)
    else this.addRow(cells)
  }

  end(): void {
    if (this.cells) this.closeRow()
    if (this.paragraph) this.endParagraph(this.paragraph)
  }

  private separate({ endsInBlank }: Paragraph): void {
    if (!endsInBlank) this.write(' ')
  }

  private addRow(cells: readonly Column[]): void {
    const line = cells.map((cell) => cell.asCell()).join('\t')
    if (line.trim() !== '') this.addApart(line)
    for (const { apart } of cells) if (apart.length > 0) this.addApart(apart)
  }

  private endParagraph({ text, after }: Paragraph): void {
    this.paragraph = undefined
    const line = withStrikes(text.text().trim())
    if (line) {
      this.lines.push(line)
      this.texts.push(line)
    }
    if (after.length > 0) this.addApart(after)
  }

  private asCell(): string {
    return this.texts.join(' ').replace(/[\t\r\n]/g, ' ') + '\t'.repeat(this.span - 1)
  }
}
