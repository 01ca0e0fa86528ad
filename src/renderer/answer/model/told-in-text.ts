/** Whether an answer's text already tells what the other seat holds against one of its claims. */
import type { ShownEdit } from '../../../shared/rules/edits'
import { locatePassage } from '../../../shared/rules/passages'
import { figuresIn } from '../../../shared/rules/quantities'

/** A claim says in words of its own what the changed passage says, so the two share this much of the shorter one. */
const SHARED_WORDS = 0.5

export function isToldInText(claim: string, edits: readonly ShownEdit[]): boolean {
  return edits.some(({ kind, passage }) => kind !== 'unplaced' && isAboutTheSame(claim, passage))
}

function isAboutTheSame(claim: string, passage: string): boolean {
  if (locatePassage(claim, passage).length > 0 || locatePassage(passage, claim).length > 0) return true
  const figures = figuresIn(passage)
  if (figuresIn(claim).some((figure) => figures.includes(figure))) return true
  const [one, other] = [wordsOf(claim), wordsOf(passage)]
  const shared = [...one].filter((word) => other.has(word)).length
  return shared > 0 && shared >= SHARED_WORDS * Math.min(one.size, other.size)
}

/** Han text has no blanks between its words, so each pair of letters counts as one. */
function wordsOf(text: string): Set<string> {
  const letters = text.match(/\p{Script=Han}/gu) ?? []
  const pairs = letters.slice(1).map((letter, place) => `${letters[place]}${letter}`)
  return new Set([...pairs, ...(text.toLowerCase().match(/[\p{Script=Latin}\p{N}]{4,}/gu) ?? [])])
}
