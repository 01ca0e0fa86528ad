/** Whether two texts are about the same matter, each in words of its own. */
import { amountsIn } from './amounts'

/** They share this much of the shorter one. */
const SHARED_WORDS = 0.5

/** `least`: how many words they must share at the least. */
export function sharesWords(one: string, other: string, least = 1): boolean {
  const [words, others] = [wordsOf(one), wordsOf(other)]
  const shared = [...words].filter((word) => others.has(word)).length
  return shared >= least && shared >= SHARED_WORDS * Math.min(words.size, others.size)
}

/** Without its amounts, which much else can have too. */
export function wordsBesideAmounts(text: string): Set<string> {
  const without = amountsIn(text).reduceRight(
    (given, { start, end }) => `${given.slice(0, start)} ${given.slice(end)}`,
    text,
  )
  return wordsOf(without)
}

/** Han text has no blanks between its words, so each pair of letters counts as one. */
function wordsOf(text: string): Set<string> {
  const letters = text.match(/\p{Script=Han}/gu) ?? []
  const pairs = letters.slice(1).map((letter, place) => `${letters[place]}${letter}`)
  return new Set([...pairs, ...(text.toLowerCase().match(/[\p{Script=Latin}\p{N}]{4,}/gu) ?? [])])
}
