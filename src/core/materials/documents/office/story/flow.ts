/**
 * A column of text: the body of a document, or a cell of a table. A row is one line with its cells apart by tabs, so
 * that an empty cell keeps the ones after it in their columns.
 */
import { TextBuilder } from '../../../containers/long-text'

type Paragraph = {
  readonly text: TextBuilder
  /** More than 1 inside a text box, whose paragraphs belong to the one around them. */
  depth: number
  /** Lines that follow it. */
  readonly after: string[]
}

export class Flow {
  /** All lines, in their order. */
  readonly lines: string[] = []
  /** Those that are no paragraph of its own, and so have no place in the line of a row. */
  private readonly apart: string[] = []
  private readonly texts: string[] = []
  private paragraph: Paragraph | undefined
  private cells: Flow[] | undefined
  /** How many columns it takes as a cell. */
  columns = 1

  openParagraph(): void {
    if (this.paragraph) this.paragraph.depth++
    else this.paragraph = { text: new TextBuilder(), depth: 1, after: [] }
  }

  closeParagraph(): void {
    if (!this.paragraph) return
    if (--this.paragraph.depth > 0) this.write(' ')
    else this.endParagraph()
  }

  /** Text outside a paragraph is none of the document's. */
  write(text: string): void {
    this.paragraph?.text.add(text)
  }

  /** Lines that stand by themselves, behind the paragraph that they are met in. */
  addApart(lines: readonly string[]): void {
    for (const line of lines) {
      if (this.paragraph) this.paragraph.after.push(line)
      else {
        this.lines.push(line)
        this.apart.push(line)
      }
    }
  }

  openRow(): void {
    if (this.cells) this.closeRow()
    this.cells = []
  }

  /** Columns that a row leaves free at its start. */
  skipColumns(count: number): void {
    const free = new Flow()
    free.columns = count
    this.cells?.push(free)
  }

  addCell(cell: Flow): void {
    cell.end()
    this.cells?.push(cell)
  }

  closeRow(): void {
    const cells = this.cells ?? []
    this.cells = undefined
    const [only] = cells
    // A table of one cell is a frame around paragraphs.
    if (only && cells.length === 1) this.addApart(only.lines)
    else this.addRow(cells)
  }

  /** Closes what the file left open. */
  end(): void {
    if (this.cells) this.closeRow()
    if (this.paragraph) this.endParagraph()
  }

  private addRow(cells: readonly Flow[]): void {
    const line = cells.map((cell) => cell.asCell()).join('\t')
    if (line.trim() !== '') this.addApart([line])
    for (const cell of cells) this.addApart(cell.apart)
  }

  private endParagraph(): void {
    const { text, after } = this.paragraph ?? { after: [] }
    this.paragraph = undefined
    const line = text?.text().trim()
    if (line) {
      this.lines.push(line)
      this.texts.push(line)
    }
    this.addApart(after)
  }

  private asCell(): string {
    return this.texts.join(' ').replace(/[\t\r\n]/g, ' ') + '\t'.repeat(this.columns - 1)
  }
}
