/**
 * Whether a page is read row by row, as a table or a receipt is. The engine takes cells that stand apart for columns,
 * reads one after the other, and can miss a whole column of prices.
 */
import { sumOf } from '../../../../../../shared/basics/sum-of'

/** In pixels. */
export type Box = { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number }

/** How many times as long as high a line of prose is, even in a narrow column. */
const PROSE = 10
/** Four fifths of a receipt's writing are in lines so many times as long as high, and up to half the spots in a photo. */
const LONG = Object.freeze({ times: 3, share: 2 / 3 })

/** `scattered`: what the engine sees when it looks for no columns. */
export function readsAcross(scattered: readonly Box[]): boolean {
  const sorted = scattered.toSorted((a, b) => a.y0 - b.y0)
  // How much text stands beside other text.
  let [cells, columns] = [0, 0]
  for (const [index, line] of sorted.entries()) {
    for (const other of sorted.slice(index + 1)) {
      if (other.y0 >= line.y1) break
      if (!standBeside(line, other)) continue
      const length = Math.min(line.x1 - line.x0, other.x1 - other.x0)
      if (isLong(line, PROSE) && isLong(other, PROSE)) columns += length
      else cells += length
    }
  }
  return cells > columns
}

export function areMostlyLong(lines: readonly Box[]): boolean {
  const length = (some: readonly Box[]) => sumOf(some, ({ x0, x1 }) => x1 - x0)
  return length(lines.filter((line) => isLong(line, LONG.times))) > LONG.share * length(lines)
}

function standBeside(one: Box, other: Box): boolean {
  const shared = Math.min(one.y1, other.y1) - Math.max(one.y0, other.y0)
  const height = Math.min(one.y1 - one.y0, other.y1 - other.y0)
  return (one.x1 <= other.x0 || other.x1 <= one.x0) && shared * 2 > height
}

function isLong({ x0, y0, x1, y1 }: Box, times: number): boolean {
  return x1 - x0 >= times * (y1 - y0)
}
