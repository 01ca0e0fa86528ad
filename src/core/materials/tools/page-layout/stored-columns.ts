/** Tells a table whose text is stored column by column: all its dates, then all its amounts. */
import type { Line } from './lines'
import { around, height, middle, type Placed, rowsByHeight } from './places'

/** In heights of a line. A wider one is no date, name or amount. */
const WIDEST_CELL = 10
/** The lines of a column, at least. Captions and formulas have fewer cells, and the addresses below a letter fewer long lines. */
const FEWEST = Object.freeze({ cells: 3, prose: 5 })
/** Long texts stand beside each other in a table too, but in no more than one of so many rows. */
const ROWS_FOR_PROSE = 10

/** `lines` in the order in which they are stored. */
export function isStoredByColumn(lines: readonly Line[]): boolean {
  const pieces = lines.filter((line) => line.length > 0).map(wholeLine)
  const rows = rowsByHeight(pieces)
  const rowsAcross = (columns: readonly (readonly Placed[])[]) => {
    const inColumns = new Set(columns.flat())
    return rows.filter((row) => row.filter((piece) => inColumns.has(piece)).length > 1).length
  }
  const cells = columnsOf(
    pieces,
    FEWEST.cells,
    (last, next) => !isWide(last) && !isWide(next) && (isAligned(last, next, 0) || isAligned(last, next, 2)),
  )
  const prose = columnsOf(pieces, FEWEST.prose, (last, next) => isWide(last) && isWide(next))
  return rowsAcross(cells) >= Math.max(FEWEST.cells, ROWS_FOR_PROSE * rowsAcross(prose))
}

/** Pieces that are stored one after the other, each below the last. */
function columnsOf(
  pieces: readonly Placed[],
  fewest: number,
  goesOn: (last: Placed, next: Placed) => boolean,
) {
  const columns: Placed[][] = []
  for (const piece of pieces) {
    const column = columns.at(-1)
    const last = column?.at(-1)
    if (last && middle(piece) < last.box[1] && goesOn(last, piece)) column?.push(piece)
    else columns.push([piece])
  }
  return columns.filter(({ length }) => length >= fewest)
}

function wholeLine(cells: Line): Placed {
  return cells.reduce((line, cell) => ({ text: line.text + cell.text, box: around(line.box, cell.box) }))
}

function isWide(piece: Placed): boolean {
  return piece.box[2] - piece.box[0] > WIDEST_CELL * height(piece)
}

function isAligned(a: Placed, b: Placed, side: 0 | 2): boolean {
  return Math.abs(a.box[side] - b.box[side]) < height(b)
}
