/**
 * The language that a text of the user or of a model is in, which need not be the window's. It goes into the text's
 * `lang`, since both languages use the same quotation marks and apostrophes, but each sets them in its own way.
 */
import type { Language } from '../question/vocabulary'

/** Enough to tell, and little to look through each time a text grows. */
const OPENING_CHARS = 1_000

/** Undefined where it reads the same in both, as a figure does. */
export function writtenIn(text: string): Language | undefined {
  const opening = text.slice(0, OPENING_CHARS)
  const letters = opening.match(/\p{Script=Han}/gu)?.length ?? 0
  const words = opening.match(/\p{Script=Latin}+/gu)?.length ?? 0
  if (letters + words === 0) return undefined
  return letters < words ? 'en' : 'zh'
}
