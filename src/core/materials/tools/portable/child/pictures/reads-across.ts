/**
 * Whether a page is read row by row, as a table or a receipt is. The engine takes cells that stand apart for columns,
 * reads one after the other, and can miss a whole column of prices.
 */

/** In pixels. */
type Box = { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number }

/** How many times as long as high a line of prose is, even in a narrow column. */
const LONG = 10

/** What tells writing from fur and gravel, where the engine sees hundreds of spots and hardly a column of lines. */
const WRITTEN = Object.freeze({
  /** The part of the scattered lines that it sees in its columns. */
  inColumns: 0.05,
  /** Or else the part of them that is so many times as long as high. */
  long: 2 / 3,
  length: 2,
})

/** `lines`: those that the engine sees in its columns; `scattered`: those that it sees when it looks for none. */
export function readsAcross(lines: readonly Box[], scattered: readonly Box[]): boolean {
  if (!areWritten(lines, scattered)) return false
  const missed = scattered.filter((box) => !lines.some((line) => holds(line, box)))
  const all = [...lines, ...missed].sort((a, b) => a.y0 - b.y0)
  let [cells, columns] = [0, 0]
  for (const [index, line] of all.entries()) {
    for (const other of all.slice(index + 1)) {
      if (other.y0 >= line.y1) break
      if (!standBeside(line, other)) continue
      if (isLong(line, LONG) && isLong(other, LONG)) columns += 1
      else cells += 1
    }
  }
  return cells > columns
}

/** Whether the middle of the second lies in the first. */
function holds({ x0, y0, x1, y1 }: Box, inner: Box): boolean {
  const [x, y] = [(inner.x0 + inner.x1) / 2, (inner.y0 + inner.y1) / 2]
  return x0 <= x && x <= x1 && y0 <= y && y <= y1
}

function standBeside(one: Box, other: Box): boolean {
  const shared = Math.min(one.y1, other.y1) - Math.max(one.y0, other.y0)
  const height = Math.min(one.y1 - one.y0, other.y1 - other.y0)
  return (one.x1 <= other.x0 || other.x1 <= one.x0) && shared * 2 > height
}

function areWritten(lines: readonly Box[], scattered: readonly Box[]): boolean {
  const long = scattered.filter((line) => isLong(line, WRITTEN.length))
  return lines.length > WRITTEN.inColumns * scattered.length || long.length >= WRITTEN.long * scattered.length
}

function isLong({ x0, y0, x1, y1 }: Box, heights: number): boolean {
  return x1 - x0 >= heights * (y1 - y0)
}
