/** Keeps the cells of a table under their headings, though a merged cell is written only where it begins. */
import type { ScannedTag } from './tag-scanner'

const LIMITS = Object.freeze({
  /** The most columns that one cell may take, as in a Word file. */
  span: 63,
  /** Merged cells further to the right do not reach into the rows below. */
  columns: 1_000,
  /** Empty cells of one page. With more of them it is longer than what a seat is shown. */
  empty: 100_000,
})
const EMPTY_CELL = ' |'

type Table = {
  row: number
  /** Where the next cell of the row stands, if none from above is in its way. */
  column: number
  /** The columns of the row that are written. */
  written: number
  /** For each column, the first row that no cell from above reaches. */
  free: number[]
}

const newTable = (): Table => ({ row: 0, column: 0, written: 0, free: [] })

export class MergedCells {
  /** Rows may stand outside any table. */
  #table = newTable()
  /** The tables around it, the innermost last. */
  readonly #outer: Table[] = []
  #left = LIMITS.empty

  /** What stands in front of a cell: an empty one for each column that merged cells take between the last cell and it. */
  meet({ name, closing, attributes }: ScannedTag): string {
    switch (name) {
      case 'table':
        if (closing) this.#table = this.#outer.pop() ?? newTable()
        else {
          this.#outer.push(this.#table)
          this.#table = newTable()
        }
        break
      case 'thead':
      case 'tbody':
      case 'tfoot':
        // No cell reaches out of its group of rows.
        this.#table.free = []
        break
      case 'tr':
        if (!closing) Object.assign(this.#table, { row: this.#table.row + 1, column: 0, written: 0 })
        break
      case 'td':
      case 'th':
        if (!closing) return this.#openCell(this.#table, attributes)
    }
    return ''
  }

  #openCell(table: Table, attributes: ScannedTag['attributes']): string {
    if (this.#left <= 0) return ''
    let { column } = table
    while ((table.free[column] ?? 0) > table.row) column += 1
    const empty = Math.min(column - table.written, this.#left)
    this.#left -= empty

    const columns = Math.min(spanIn(attributes, 'colspan') || 1, LIMITS.span)
    // Zero means all rows that are left.
    const rows = spanIn(attributes, 'rowspan') || Number.POSITIVE_INFINITY
    table.written = column + 1
    table.column = column + columns
    const reach = rows > 1 ? Math.min(table.column, LIMITS.columns) : 0
    for (let at = column; at < reach; at += 1) table.free[at] = table.row + rows
    return EMPTY_CELL.repeat(empty)
  }
}

function spanIn(attributes: ScannedTag['attributes'], name: string): number {
  const count = Number.parseInt(attributes.get(name) ?? '1', 10)
  return count >= 0 ? count : 1
}
