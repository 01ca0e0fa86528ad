/** Figures, so that none is ever cut in half. */

/** All its digits, as in "1,365", "23:10", "4–6" and "½". */
export const FIGURE = String.raw`\p{N}+(?:[.,:/'’\u00a0\u202f–-]\p{N}+)*`

const ALONE = new RegExp(String.raw`^[^\p{L}\p{N}]*${FIGURE}[^\p{L}\p{N}]*\p{L}{0,3}$`, 'u')

/** Whether the words are one figure, with its sign or a short unit at the most. */
export function isFigure(words: string): boolean {
  return ALONE.test(words)
}

/** A unit in Chinese has few letters, and no blank ends it. */
const COUNTED = new RegExp(
  String.raw`${FIGURE}\s*(?:\p{Script=Han}{1,3}(?!\p{Script=Han})|(?:[^\P{L}\p{Script=Han}]\.?)*)`,
  'gu',
)

/** Whether the words are nothing but figures with what they count, or names: they ask nobody to do anything. */
export function isBare(words: string): boolean {
  const hasOthers = /(?<![\p{L}\p{M}\p{N}])(?!\p{Lu})\p{L}/u.test(words.replace(COUNTED, ' '))
  return /[\p{L}\p{N}]/u.test(words) && !hasOthers && !/[\n|`]/.test(words)
}
