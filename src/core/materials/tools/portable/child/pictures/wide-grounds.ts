/**
 * Tells the grounds of a page from the middle of thick figures. To whoever looks at a few pixels around, the strokes of
 * a large balance are grounds too, and the figure comes out hollow or as another one.
 */

import type { Grounds } from './dark-writing'

/** In heights of a line: a ground has room for a short word. */
const ROOM = Object.freeze({ width: 2, height: 1.2 })
/** Of 255: so little differ neighbours on one ground, and its two sides of a figure, where its colour changes. */
const SHADE = Object.freeze({ next: 4, around: 25 })
/** In squares of a line's height, and of 255: less in one piece, or less dark, makes no letter another one. */
const HOLLOW = Object.freeze({ area: 0.5, shade: 20 })

/**
 * What is too narrow takes the ground around it; the edge between two grounds stays. Null if no figure is so large that
 * it makes a difference.
 */
export function wideGrounds({ greys: grounds, columns, ...page }: Grounds): Uint8Array | null {
  const lineHeight = page.lineHeight / page.step
  const isWide = new Uint8Array(grounds.length)
  const reached: number[] = []
  const isSame = (at: number, other: number) =>
    Math.abs((grounds[at] ?? 0) - (grounds[other] ?? 0)) <= SHADE.next

  const heights = new Uint32Array(columns)
  let width = 0
  for (let at = 0; at < grounds.length; at++) {
    const column = at % columns
    const height = at >= columns && isSame(at, at - columns) ? (heights[column] ?? 0) + 1 : 1
    heights[column] = height
    if (column === 0 || !isSame(at, at - 1)) width = 0
    width = height < ROOM.height * lineHeight ? 0 : width + 1
    if (width >= ROOM.width * lineHeight) reached.push(at)
  }
  spread(reached, isWide, columns, isSame)

  const nearest = (step: number) => {
    const near = Uint8Array.from(grounds)
    const [first, way] = step > 0 ? [0, 1] : [near.length - 1, -1]
    for (let at = first; at >= 0 && at < near.length; at += way) {
      if (isWide[at] === 0) near[at] = near[at - step] ?? near[at] ?? 0
    }
    return near
  }
  const sides = [1, -1, columns, -columns].map(nearest)
  const greys = grounds.map((grey, at) => {
    if (isWide[at] === 1) return grey
    const around = sides.map((side) => side[at] ?? grey)
    return Math.max(...around) - Math.min(...around) <= SHADE.around ? (around[0] ?? grey) : grey
  })

  const seen = new Uint8Array(grounds.length)
  const wasHollow = (at: number) => Math.abs((greys[at] ?? 0) - (grounds[at] ?? 0)) > HOLLOW.shade
  const hollowArea = (at: number) => spread([at], seen, columns, (_, next) => wasHollow(next))
  const least = HOLLOW.area * lineHeight ** 2
  return greys.some((_, at) => seen[at] === 0 && wasHollow(at) && hollowArea(at) >= least) ? greys : null
}

/** Marks the cells that were reached and those that are joined to them, and gives their number. */
function spread(
  reached: number[],
  marks: Uint8Array,
  columns: number,
  isJoined: (at: number, next: number) => boolean,
): number {
  for (const at of reached) marks[at] = 1
  let count = 0
  for (let at = reached.pop(); at !== undefined; at = reached.pop()) {
    count += 1
    const column = at % columns
    const [left, right] = [column > 0 ? at - 1 : at, column < columns - 1 ? at + 1 : at]
    for (const next of [left, right, at - columns, at + columns]) {
      if (marks[next] !== 0 || !isJoined(at, next)) continue
      marks[next] = 1
      reached.push(next)
    }
  }
  return count
}
