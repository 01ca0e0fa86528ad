/**
 * Tells the grounds of a page from the middle of thick figures. To whoever looks at a few pixels around, the strokes of
 * a large balance are grounds too, and the figure comes out hollow or as another one.
 */

import type { Grounds } from './dark-writing'

/** In heights of a line: a ground has room for a short word. */
const ROOM = Object.freeze({ width: 2, height: 1.2 })
/**
 * Of 255: so little differ neighbours on one ground, and its two sides of a figure, where its colour changes. No writing
 * differs less from its ground than the last.
 */
const SHADE = Object.freeze({ next: 4, around: 25, ink: 20 })

/**
 * What is too narrow takes the ground around it; the edge between two grounds stays. Null where all that was hollow
 * would fit into a square as high as a line: no figure is that large.
 */
export function wideGrounds({ greys: grounds, columns, ...page }: Grounds): Uint8Array | null {
  const lineHeight = page.lineHeight / page.step
  const isWide = new Uint8Array(grounds.length)
  const reached: number[] = []
  const reach = (at: number) => {
    if (isWide[at] === 1) return
    isWide[at] = 1
    reached.push(at)
  }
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
    if (width >= ROOM.width * lineHeight) reach(at)
  }
  if (reached.length === 0) return null

  for (let at = reached.pop(); at !== undefined; at = reached.pop()) {
    const column = at % columns
    if (column > 0 && isSame(at, at - 1)) reach(at - 1)
    if (column < columns - 1 && isSame(at, at + 1)) reach(at + 1)
    if (at >= columns && isSame(at, at - columns)) reach(at - columns)
    if (at + columns < grounds.length && isSame(at, at + columns)) reach(at + columns)
  }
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
  const hollow = greys.filter((grey, at) => Math.abs(grey - (grounds[at] ?? 0)) > SHADE.ink)
  return hollow.length > lineHeight ** 2 ? greys : null
}
