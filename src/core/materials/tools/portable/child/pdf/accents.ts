/**
 * Typesetters such as TeX draw an accent and its letter as two characters, one over the other. A page then says
 * "f¨ur", and the accent of a capital even strays to the end of the line. Only their places tell what belongs together.
 */
import { isBeside, type Placed } from '../../../page-layout/places'

/** The accents that stand alone, and in the same order those that are a part of a letter. */
const ACCENTS = '`´ˆ˜¯˘˙¨˚˝ˇ¸˛'
const PARTS = '\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030a\u030b\u030c\u0327\u0328'
const MARKS: ReadonlyMap<string, string> = new Map(
  [...ACCENTS].map((accent, at) => [accent, PARTS.charAt(at)]),
)
/** They are drawn without their dot to make room. */
const DOTLESS: ReadonlyMap<string, string> = new Map([
  ['ı', 'i'],
  ['ȷ', 'j'],
])
/** How far an accent strays from its letter at most: about as many characters as fit in a line. */
const REACH = 300
/** A narrower gap, in heights of a line, is none between words. */
const WORD_GAP = 0.12

/** `characters` in the order in which the text runs, with the blanks and line ends between them. */
export function withAccents(characters: readonly Placed[]): readonly Placed[] {
  const joined: (Placed | null)[] = [...characters]
  for (const [at, accent] of characters.entries()) {
    const mark = MARKS.get(accent.text)
    if (mark === undefined) continue
    const under = placeUnder(joined, at, accent)
    const letter = joined[under]
    if (!letter) continue
    const whole = ((DOTLESS.get(letter.text) ?? letter.text) + mark).normalize('NFC')
    if (whole.length > 1) continue
    joined[under] = { ...letter, text: whole }
    joined[at] = null
    closeGap(joined, at)
  }
  return joined.filter((character) => character !== null)
}

/** The place of the letter that the accent is drawn over; -1 when it stands alone. */
function placeUnder(characters: readonly (Placed | null)[], accentAt: number, accent: Placed): number {
  const middle = (accent.box[0] + accent.box[2]) / 2
  const isUnder = (at: number) => {
    const letter = characters[at]
    return (
      letter?.box !== undefined &&
      letter.box[0] < middle &&
      middle < letter.box[2] &&
      isBeside(letter, accent) &&
      /\p{L}/u.test(letter.text)
    )
  }
  for (let far = 1; far <= REACH; far++) {
    if (isUnder(accentAt + far)) return accentAt + far
    if (isUnder(accentAt - far)) return accentAt - far
  }
  return -1
}

/** Removes the blanks that stood around an accent in the middle of a word, and one of two between words. */
function closeGap(characters: (Placed | null)[], at: number): void {
  const before = nextWritten(characters, at, -1)
  const after = nextWritten(characters, at, 1)
  const blanks = Array.from({ length: after - before - 1 }, (_, offset) => before + 1 + offset).filter(
    (place) => characters[place]?.text === ' ',
  )
  const [last, next] = [characters[before], characters[after]]
  const isOneWord =
    last && next && isBeside(last, next) && next.box[0] - last.box[2] < WORD_GAP * (last.box[3] - last.box[1])
  for (const blank of isOneWord ? blanks : blanks.slice(1)) characters[blank] = null
}

/** The nearest place with more than a blank; past the end when there is none. */
function nextWritten(characters: readonly (Placed | null)[], from: number, step: 1 | -1): number {
  let at = from + step
  while (at >= 0 && at < characters.length && !characters[at]?.text.trim()) at += step
  return at
}
