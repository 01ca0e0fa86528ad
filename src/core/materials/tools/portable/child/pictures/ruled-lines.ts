/**
 * Takes the ruled lines of a table away: the engine loses the words between thick ones. Dark pixels are of such a line
 * where they run far one way and not the other; letters and dark areas stay.
 */
import { darkerThan, type GreyPicture } from './greys'

/** Of 255. */
const DARK = 215
/** As parts of the picture's long edge, and in pixels: no stroke of a letter is as long, nor a word in the smallest print. */
const RULE = Object.freeze({ length: 0.08, width: 0.006, pixels: 80 })
/** How many pixels beside a line are grey, since it lies between two rows of them. */
const SOFT_EDGE = 2

/** A line has small gaps where a scan is grainy, in pixels and as a part of its length. Words have more. */
const GRAIN = Object.freeze({ gap: 3, share: 0.85 })

/** The rows or columns of a picture: how many pixels each has, and how far apart they and their pixels lie. */
type Way = { readonly length: number; readonly apart: number; readonly step: number }

export function withoutRules({ data: page, info }: GreyPicture): GreyPicture {
  const data = new Uint8Array(page)
  const { width, height } = info
  const edge = Math.max(width, height)
  const rows = { length: width, apart: width, step: 1 }
  const columns = { length: height, apart: 1, step: width }
  const dark = darkerThan(DARK, page)
  for (const [along, aside] of [[rows, columns] as const, [columns, rows] as const]) {
    const long = runs(dark, along, (length) => length >= Math.max(RULE.pixels, RULE.length * edge))
    const rules = runs(long, aside, (length) => length <= RULE.width * edge)
    for (let at = rules.indexOf(1); at !== -1; at = rules.indexOf(1, at + 1)) {
      for (let by = -SOFT_EDGE; by <= SOFT_EDGE; by++) data[at + by * aside.step] = 255
    }
  }
  return { data, info }
}

/** Only the marks that follow each other in such a number, but for small gaps. */
function runs(marks: Uint8Array, way: Way, isKept: (length: number) => boolean): Uint8Array {
  const kept = new Uint8Array(marks.length)
  for (let line = 0; line < marks.length / way.length; line++) {
    const first = line * way.apart
    let [start, end, marked] = [0, 0, 0]
    for (let at = 0; at < way.length + GRAIN.gap; at++) {
      if (at < way.length && marks[first + at * way.step]) {
        if (marked === 0) start = at
        end = at + 1
        marked++
      } else if (marked > 0 && at - end + 1 >= GRAIN.gap) {
        if (isKept(end - start) && marked >= GRAIN.share * (end - start)) {
          for (let dark = start; dark < end; dark++) kept[first + dark * way.step] = 1
        }
        marked = 0
      }
    }
  }
  return kept
}
