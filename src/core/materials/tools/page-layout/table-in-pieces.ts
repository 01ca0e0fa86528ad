/**
 * Tells a table whose rows are stored in pieces: column by column, or the empty form first and then what was printed into
 * it. Columns of text are stored one after the other too, and are read that way.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import type { Line } from './lines'
import { height, type Placed, rowsByHeight } from './places'

/** In heights of a line. A wider text is no date, name or amount. */
const WIDEST_CELL = 8
/** In heights of a line, how far apart the cells of a row stand at most. The lines of two columns rarely come as near. */
const LEVEL = 0.2
const FEWEST_ROWS = 3
/** A table's share of the rows in pieces. The others may be the columns at the foot of a letter. */
const SHARE = 0.6

/** `lines` in the order in which they are stored. */
export function isTableInPieces(lines: readonly Line[]): boolean {
  const lineOf = new Map(lines.flatMap((line) => line.map((cell) => [cell, line] as const)))
  const isInPieces = (row: readonly Placed[]) => new Set(row.map((cell) => lineOf.get(cell))).size > 1
  const rows = rowsByHeight(lines.flat()).map((row) => row.toSorted((a, b) => a.box[0] - b.box[0]))
  const inPieces = rows.filter(isInPieces)
  const neighbours = inPieces.map(levelNeighbours)
  const ofTable = neighbours.filter((count) => count > 0).length
  if (ofTable < Math.max(FEWEST_ROWS, SHARE * inPieces.length)) return false

  // Where nothing stands on its left, a column of text goes on. Above a table that may be an address.
  const right = inPieces.reduce((least, [, cell]) => Math.min(least, cell?.box[0] ?? least), Infinity)
  const alone = rows
    .slice(rows.findIndex(isInPieces))
    .filter((row) => !isInPieces(row) && row[0] && row[0].box[0] >= right)
  return sumOf(neighbours, (count) => count) >= SHARE * (inPieces.length + alone.length)
}

/** How many narrow cells stand at one height with another one of their row. */
function levelNeighbours(row: readonly Placed[]): number {
  const cells = row
    .filter((cell) => cell.box[2] - cell.box[0] <= WIDEST_CELL * height(cell))
    .sort((a, b) => a.box[1] - b.box[1])
  return cells.filter((cell, at) => {
    const last = cells[at - 1]
    return last !== undefined && cell.box[1] - last.box[1] <= LEVEL * height(cell)
  }).length
}
