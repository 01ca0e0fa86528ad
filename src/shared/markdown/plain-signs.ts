/**
 * Which signs of a text are marks. Stars and backslashes may belong to a sum, a file's name or a path. Taken for marks they
 * would vanish, and leave other figures and names behind.
 */

/** As in "P*r*(1+r)**n" or "3万*12*2年". */
const FACTOR = /(?<=[\p{L}\p{N})%])\*(?=[\dA-Za-z(])|(?<=[\dA-Za-z)])\*\*(?=[\dA-Za-z(])/uy

/** The bold part of a word, as in "M**ei**ose" or "station**e**ry". "a**b**c" and "base**rate**2" are sums. */
const PART_OF_WORD =
  /(?<=\p{L})\*\*(?=\p{L}{2,}\*\*(?![\d(-])|\p{L}\*\*\p{L}{2})|(?<=\p{L}{2})\*\*(?=\p{L}\*\*(?![\d(-]))/uy

/** As in "*.jpg,*.png" or "src\**\*.ts". */
const WILDCARD = /(?<![\p{L}\p{N}*])\*(?=\.\w)|(?<=[\\/])\*\*?(?=[\\/])|\*\*(?=[\\/]\*)/uy

/**
 * Somewhere in a path or a pattern, as in "\\nas\photos", "C:\new\_data" or "\d+\.\d": in a word in which a backslash
 * follows a drive or precedes a letter, a digit or another backslash. Words are bounded, so that a long one is not
 * read again from each of its characters.
 */
const IN_PATH = ((word, sign) => new RegExp(`(?<=(?:${sign})${word})|(?=${word}(?:${sign}))`, 'uy'))(
  String.raw`[^\s、。，；：！？（）]{0,260}`,
  String.raw`\b[A-Za-z]:(?=\\)|\\[\p{L}\p{N}\\]`,
)

export const isFactor = (text: string, index: number) =>
  standsAt(FACTOR, text, index) && !standsAt(PART_OF_WORD, text, index)

export const isWildcard = (text: string, index: number) => standsAt(WILDCARD, text, index)

export const isInPath = (text: string, index: number) => standsAt(IN_PATH, text, index)

/** Whether a run of marks can stand before the words that it marks, and behind them. */
export type Sides = { readonly can_open: boolean; readonly can_close: boolean }

/**
 * Underscores are no marks, since "__init__" is a name. By the standard, a bold mark between punctuation and a letter is
 * none. Chinese has no blanks there, as in "**注意：**请", so for "**" only blanks count, and the bracket before
 * "(**options)". "**S**tart" may end where a factor could follow.
 */
export function sidesOf(text: string, start: number, length: number, standard: Sides): Sides {
  const multiplies = isFactor(text, start)
  if (text[start] === '_' || isWildcard(text, start) || (multiplies && length === 1)) {
    return { can_open: false, can_close: false }
  }
  if (text[start] !== '*' || length !== 2) return standard
  return {
    can_open: !multiplies && /\S/.test(text.charAt(start + 2)),
    can_close: /[^\s\p{Ps}]/u.test(text.charAt(start - 1)),
  }
}

function standsAt(pattern: RegExp, text: string, index: number): boolean {
  pattern.lastIndex = index
  return pattern.test(text)
}
