/** Figures, so that none is ever cut in half. */

/** All its digits, as in "1,365", "23:10", "4–6" and "½". */
export const FIGURE = String.raw`\p{N}+(?:[.,:/'’\u00a0\u202f–-]\p{N}+)*`

const ALONE = new RegExp(String.raw`^[^\p{L}\p{N}]*${FIGURE}[^\p{L}\p{N}]*\p{L}{0,3}$`, 'u')

/** Whether the words are one figure, with its sign or a short unit at the most. */
export function isFigure(words: string): boolean {
  return ALONE.test(words)
}

/** With what it counts. A unit in Chinese has few letters, and no blank ends it. */
const COUNTED = new RegExp(
  String.raw`${FIGURE}\.?[^\S\n]*(?:\p{Script=Han}{1,2}(?!\p{Script=Han})|(?:[^\P{L}\p{Script=Han}]\.?)*)`,
  'gu',
)

const WORD = /\p{Script=Han}{1,3}|[\p{L}\p{M}]+/gu

/** Whether two versions are nothing but figures with what they count: they ask nobody to do anything. */
export function areFigures(versions: readonly string[]): boolean {
  if (!versions.every((words) => /[\p{L}\p{N}]/u.test(words) && !/[\n|`]/.test(words))) return false
  // In "May 4" and "May 5" a name stands before them.
  const [rest = '', otherRest] = versions.map(
    (words) => words.replace(COUNTED, ' ').match(WORD)?.join(' ') ?? '',
  )
  if (versions.every((words) => /\p{N}/u.test(words)))
    return rest === otherRest && !/(?<!\p{L})(?!\p{Lu})\p{L}/u.test(rest)
  // What stands for a figure is one too, as in "a month" for "4 days".
  const isFew = (words: string) => (words.match(WORD) ?? []).length <= 2
  return versions.every(isFew) && (rest === '' || otherRest === '')
}
