/** The formulas that a large sheet has told. One that fills a column would take the room of half of its rows. */
import type { CellPlace } from './cell-reference'

/** Spreadsheet programs take no longer formula. */
const MAX_CHARS = 8_192
/** The row in a reference such as "B7". That of "$B$7" stays when a formula is filled down. */
const ROW = /(?<=[A-Z])\d+(?![\w(!])/g

export class ToldFormulas {
  private readonly told = new Set<string>()

  /** Whether it is another one than those above it in its column. An empty one shares that of another cell. */
  isNew(formula: string, { column, row }: CellPlace): boolean {
    if (formula === '' || formula.length > MAX_CHARS) return formula !== ''
    const fromHere = formula.replace(ROW, (digits) => String(Number(digits) - row))
    const key = `${column} ${fromHere}`
    const isNew = !this.told.has(key)
    this.told.add(key)
    return isNew
  }
}
