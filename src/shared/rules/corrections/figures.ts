/** Figures, so that none is ever cut in half. */

/** All its digits, as in "1,365", "23:10", "4–6" and "½". */
export const FIGURE = String.raw`\p{N}+(?:[.,:/'’\u00a0\u202f–-]\p{N}+)*`

const ALONE = new RegExp(String.raw`^[^\p{L}\p{N}]*${FIGURE}[^\p{L}\p{N}]*\p{L}{0,3}$`, 'u')
/** Fewer may stand for several things. */
const TELLING_DIGITS = 3

/** Whether the words are one figure, with its sign or a short unit at the most. */
export function isFigure(words: string): boolean {
  return ALONE.test(words)
}

/** Whether the figure means the same wherever it stands in an answer. */
export function isTelling(figure: string): boolean {
  return figure.replace(/\P{N}/gu, '').length >= TELLING_DIGITS
}
