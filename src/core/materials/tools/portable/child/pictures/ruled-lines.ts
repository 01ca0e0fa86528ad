/**
 * Takes the ruled lines of a table away: the engine loses the words between thick ones. Dark pixels are of such a line
 * where they run far one way and not the other; letters and dark areas stay.
 */
import type { Sharp } from 'sharp'
import { sharp } from './sharp'

/** Of 255. */
const DARK = 160
/** As parts of the picture's long edge. No stroke of a letter is as long. */
const RULE = Object.freeze({ length: 0.08, width: 0.006 })
/** How many pixels beside a line are grey, since it lies between two rows of them. */
const SOFT_EDGE = 2

/** The rows or columns of a picture: how many pixels each has, and how far apart they and their pixels lie. */
type Way = { readonly length: number; readonly apart: number; readonly step: number }

export async function withoutRules(page: Buffer): Promise<Sharp> {
  const { data, info } = await sharp(page).toColourspace('b-w').raw().toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const edge = Math.max(width, height)
  const rows = { length: width, apart: width, step: 1 }
  const columns = { length: height, apart: 1, step: width }
  const dark = data.map((grey) => (grey < DARK ? 1 : 0))
  for (const [along, aside] of [[rows, columns] as const, [columns, rows] as const]) {
    const long = runs(dark, along, (length) => length >= RULE.length * edge)
    const rules = runs(long, aside, (length) => length <= RULE.width * edge)
    for (const at of rules.keys()) {
      if (rules[at]) for (let by = -SOFT_EDGE; by <= SOFT_EDGE; by++) data[at + by * aside.step] = 255
    }
  }
  return sharp(data, { raw: { width, height, channels: 1 } })
}

/** Only the marks that follow each other in such a number. */
function runs(marks: Uint8Array, way: Way, isKept: (length: number) => boolean): Uint8Array {
  const kept = new Uint8Array(marks.length)
  for (let line = 0; line < marks.length / way.length; line++) {
    const first = line * way.apart
    for (let start = 0, end = 0; end <= way.length; end++) {
      if (end < way.length && marks[first + end * way.step]) continue
      if (isKept(end - start)) {
        for (let at = start; at < end; at++) kept[first + at * way.step] = 1
      }
      start = end + 1
    }
  }
  return kept
}
