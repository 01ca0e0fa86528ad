/**
 * In Arabic one glyph stands for several letters, such as "لا", which means "no". The engine lays them out from left to
 * right even where the text runs the other way, so that "ولا" would read "وال".
 */
import type { Placed } from '../../../filled-form'

/** Numbers run from left to right there too. */
const ARABIC = /(?=\p{L})\p{Script=Arabic}/u
/** Parts of one glyph touch; this is what rounding can make of it, in points. */
const TOUCHING = 0.1

export function hasLigatures(text: string): boolean {
  return ARABIC.test(text)
}

/** `characters` in the order in which the text runs. */
export function withLigaturesTurned(characters: readonly Placed[]): readonly Placed[] {
  const turned: Placed[] = []
  let glyph: Placed[] = []
  for (const character of characters) {
    const last = glyph.at(-1)
    if (last && !isRightBeside(last, character)) {
      turned.push(...glyph.reverse())
      glyph = []
    }
    glyph.push(character)
  }
  return [...turned, ...glyph.reverse()]
}

function isRightBeside(last: Placed, next: Placed): boolean {
  return Math.abs(next.box[0] - last.box[2]) < TOUCHING && ARABIC.test(last.text) && ARABIC.test(next.text)
}
