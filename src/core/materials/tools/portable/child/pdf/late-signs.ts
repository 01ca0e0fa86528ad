/**
 * An office program draws the signs that a line's font lacks when the line is done, so that a page would say "Pets yes no
 * ☐ ☒". They belong into the gaps that the line left for them.
 */
import { GAP, isBeside, isFarBehind, type Placed } from '../../../page-layout/places'

/** How many characters a line has at most. */
const REACH = 300
/** In points. */
const ROUNDING = 0.1
/** Such a text runs back in any case. */
const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u

/** `characters` in the order in which the text runs, with the blanks and line ends between them. */
export function withSignsInPlace(characters: readonly Placed[]): readonly Placed[] {
  const written: Placed[] = []
  for (const character of characters) if (!putIntoGap(written, character)) written.push(character)
  return written
}

function putIntoGap(written: Placed[], sign: Placed): boolean {
  if (sign.text.trim() === '' || RIGHT_TO_LEFT.test(sign.text)) return false
  let next = -1
  for (let at = written.length - 1; at >= 0 && at >= written.length - REACH; at--) {
    const last = written[at]
    if (!last || last.text.includes('\n')) return false
    if (last.text.trim() === '') continue
    if (last.box[0] >= sign.box[0]) {
      next = at
      continue
    }
    const behind = written[next]
    const isGap = behind && last.box[2] < sign.box[0] + ROUNDING && sign.box[2] < behind.box[0] + ROUNDING
    if (!isGap || !isBeside(last, sign)) return false
    written.splice(at + 1, next - at - 1, ...blankBetween(last, sign), sign, ...blankBetween(sign, behind))
    return true
  }
  return false
}

function blankBetween(a: Placed, b: Placed): readonly Placed[] {
  return isFarBehind(a, b, GAP.word) ? [{ text: ' ', box: b.box }] : []
}
