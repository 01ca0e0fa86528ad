/** The separate pieces of ink in a picture: letters, figures, and whatever else is drawn. */
import { darkerThan } from './greys'
import type { Box } from './reads-across'

/** `fill`: the part of its box that is ink. */
export type Sign = Box & { readonly fill: number }

/** Of 255: what is no darker is no ink in a cleared page. */
export const FAINT = 200

export const widthOf = ({ x0, x1 }: Box) => x1 - x0
export const heightOf = ({ y0, y1 }: Box) => y1 - y0

/** `greys`: rows of so many pixels. */
export function signsIn(greys: Uint8Array, width: number): readonly Sign[] {
  const ink = darkerThan(FAINT, greys)
  const signs: Sign[] = []
  for (let start = ink.indexOf(1); start !== -1; start = ink.indexOf(1, start)) {
    let [x0, y0, x1, y1, pixels] = [width, greys.length, 0, 0, 0]
    const reached = [start]
    ink[start] = 0
    for (let at = reached.pop(); at !== undefined; at = reached.pop()) {
      const [x, y] = [at % width, Math.floor(at / width)]
      x0 = Math.min(x0, x)
      x1 = Math.max(x1, x + 1)
      y0 = Math.min(y0, y)
      y1 = Math.max(y1, y + 1)
      pixels += 1
      for (const next of [at - 1, at + 1, at - width, at + width]) {
        if (ink[next] !== 1) continue
        ink[next] = 0
        reached.push(next)
      }
    }
    signs.push({ x0, y0, x1, y1, fill: pixels / ((x1 - x0) * (y1 - y0)) })
  }
  return signs
}
