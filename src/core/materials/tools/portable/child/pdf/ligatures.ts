/**
 * In Arabic one glyph stands for several letters, such as "لا", which means "no". The engine lays them out from left to
 * right even where the text runs the other way, so that "ولا" would read "وال".
 */
import type { Placed } from '../../../page-layout/places'

/** Numbers run from left to right there too. */
const ARABIC = /(?=\p{L})\p{Script=Arabic}/u
/** The parts of one glyph touch and are of one width, but for what rounding makes of it, in points. */
const ROUNDING = 0.02

/** `characters` in the order in which the text runs. */
export function withLigaturesTurned(characters: readonly Placed[]): readonly Placed[] {
  const turned: Placed[] = []
  let glyph: Placed[] = []
  for (const character of characters) {
    const last = glyph.at(-1)
    if (last && !isSameGlyph(last, character)) {
      turned.push(...glyph.reverse())
      glyph = []
    }
    glyph.push(character)
  }
  return [...turned, ...glyph.reverse()]
}

function isSameGlyph(last: Placed, next: Placed): boolean {
  const [start, , end] = last.box
  const [nextStart, , nextEnd] = next.box
  return (
    Math.abs(nextStart - end) < ROUNDING &&
    Math.abs(nextEnd - nextStart - (end - start)) < ROUNDING &&
    ARABIC.test(last.text) &&
    ARABIC.test(next.text)
  )
}
