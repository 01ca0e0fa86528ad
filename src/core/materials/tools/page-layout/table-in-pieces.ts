/**
 * Tells a table whose rows are stored in pieces: column by column, the wrapped cells last, or the empty form first and
 * then what was printed into it. Columns of text are stored one after the other too, and are read that way.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import { isRow, type Line } from './lines'
import { height, middle, type Placed, rowsByHeight } from './places'

/** In heights of a line. A wider text is no date, name or amount. */
const WIDEST_CELL = 8
/** In heights of a line, how far apart the cells of a row stand at most. The lines of two columns rarely come as near. */
const LEVEL = 0.2
const FEWEST_ROWS = 3
/** A table's share of the rows in pieces. The others may be the columns at the foot of a letter. */
const SHARE = 0.6
/** Perhaps with a unit. Stored alone it says nothing, so it belongs to the label before it, however long that is. */
const FIGURE = /^(?=.*\d)\P{L}*(\p{L}{1,3}\P{L}*)?$/u
/** Most lines of prose go on with a small letter. Chinese has none, but its labels are short. */
const LABEL = /^[^\p{Ll}\p{Lo}]/u

/** `lines` in the order in which they are stored. */
export function isTableInPieces(lines: readonly Line[]): boolean {
  if (hasWrappedCells(lines)) return true
  const lineOf = new Map(lines.flatMap((line) => line.map((cell) => [cell, line] as const)))
  const isInPieces = (row: readonly Placed[]) => new Set(row.map((cell) => lineOf.get(cell))).size > 1
  const figures = new Set(lines.filter((line) => line.every(({ text }) => FIGURE.test(text))).flat())
  /** How many cells belong to another one of the row. Those of one line may be a table in a column of text. */
  const neighboursIn = (row: readonly Placed[]) => {
    if (row.some((cell, at) => figures.has(cell) && LABEL.test(row[at - 1]?.text ?? '')))
      return row.length - 1
    const level = levelCells(row)
    return isInPieces(level) ? level.length - 1 : 0
  }
  const rows = rowsByHeight(lines.flat()).map((row) => row.toSorted((a, b) => a.box[0] - b.box[0]))
  const inPieces = rows.filter(isInPieces)
  const neighbours = inPieces.map(neighboursIn)
  const ofTable = neighbours.filter((count) => count > 0).length
  if (ofTable < Math.max(FEWEST_ROWS, SHARE * inPieces.length)) return false

  // Where nothing stands on its left, a column of text goes on. Above a table that may be an address.
  const right = inPieces.reduce((least, [, cell]) => Math.min(least, cell?.box[0] ?? least), Infinity)
  const alone = rows
    .slice(rows.findIndex(isInPieces))
    .filter((row) => !isInPieces(row) && row[0] && row[0].box[0] >= right)
  return sumOf(neighbours, (count) => count) >= SHARE * (inPieces.length + alone.length)
}

/** The narrow cells that stand at one height with another one of their row. */
function levelCells(row: readonly Placed[]): readonly Placed[] {
  const cells = row
    .filter((cell) => cell.box[2] - cell.box[0] <= WIDEST_CELL * height(cell))
    .sort((a, b) => a.box[1] - b.box[1])
  const isLevel = (cell?: Placed, next?: Placed) =>
    cell !== undefined && next !== undefined && next.box[1] - cell.box[1] <= LEVEL * height(next)
  return cells.filter((cell, at) => isLevel(cells[at - 1], cell) || isLevel(cell, cells[at + 1]))
}

/**
 * Office programs store the wrapped cells of a sheet after all others: above a row that is there already, in one of its
 * columns. A single line may be a heading, which browsers store late too.
 */
function hasWrappedCells(lines: readonly Line[]): boolean {
  const columns = new Map<number, { at: number; isWrapped: boolean }>()
  return lines
    .flatMap((line, at) => line.map((cell) => ({ cell, at })))
    .sort((a, b) => middle(b.cell) - middle(a.cell))
    .some(({ cell, at }) => {
      const left = Math.round(cell.box[0])
      const above = columns.get(left)
      columns.set(left, { at, isWrapped: above?.at === at - 1 })
      return above?.isWrapped && at < above.at && isRow(lines[at] ?? [])
    })
}
