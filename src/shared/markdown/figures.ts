/** Figures, so that none is ever cut in half. */

/** All its digits, as in "1,365", "23:10", "4–6" and "½". */
export const FIGURE = String.raw`\p{N}+(?:[.,:/'’\u00a0\u202f–-]\p{N}+)*`

const ALONE = new RegExp(String.raw`^[^\p{L}\p{N}]*${FIGURE}[^\p{L}\p{N}]*\p{L}{0,3}$`, 'u')

/** Whether the words are one figure, with its sign or a short unit at the most. */
export function isFigure(words: string): boolean {
  return ALONE.test(words)
}
