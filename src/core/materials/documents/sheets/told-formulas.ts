/** The formulas that a large sheet has told. One that fills a column would take the room of half of its rows. */
import type { CellPlace } from './cell-reference'

/** Spreadsheet programs take no longer formula. */
const MAX_CHARS = 8_192
/** A text or the name of a sheet, or the row in a reference such as "B7". That of "$B$7" stays when a formula is filled down. */
const QUOTED_OR_ROW = /"[^"]*"|'[^']*'|(?<=[A-Z])\d+(?![\w(!])/g

export class ToldFormulas {
  /** By the number of a column the one above, as seen from its cell. */
  private readonly above = new Map<number, string>()

  /** Whether it is another one than that above it in its column. An empty one shares that of another cell. */
  isNew(formula: string, { column, row }: CellPlace): boolean {
    if (formula === '' || formula.length > MAX_CHARS) return formula !== ''
    const fromHere = formula.replace(QUOTED_OR_ROW, (part) =>
      /^\d/.test(part) ? String(Number(part) - row) : part,
    )
    const isNew = this.above.get(column) !== fromHere
    this.above.set(column, fromHere)
    return isNew
  }
}
