/**
 * Stars and backslashes that are no marks, but belong to a sum, a file's name or a path. Taken for marks they would
 * vanish, and leave other figures and names behind.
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

function standsAt(pattern: RegExp, text: string, index: number): boolean {
  pattern.lastIndex = index
  return pattern.test(text)
}
