/** What a change is about: the words that go, those that come, and whether they turn the reply round. */
import { cutDown, isAddition, isStatement } from './cut-down'
import { FIGURE, isFigure } from './figures'
import { asTyped, placesOf } from './passages'
import type { Change } from './placing'
import { plainWords, sheetOf } from './sheet'

export type Difference = { readonly gone: string; readonly fresh: string }

/** That of "2月28日" has its month before it. */
const LAST_FIGURE = new RegExp(String.raw`${FIGURE}\p{Script=Han}?\s*$`, 'u')
const LAST_WORD = /(?:\p{Script=Han}{1,2}|[\p{L}\p{M}]+)\s*$/u
/** A currency stands before its figure or behind it. */
const LAST_SIGN = /[§\p{Sc}]\s*$/u
/** Behind a day a point may stand, as in "28. Februar". */
const NEXT_WORD = /^\.?\s*(?:\p{Script=Han}{1,2}|[\p{L}\p{M}]+|[%‰°\p{Sc}]\p{L}*)/u
/** No word is longer, and no pattern looks further. */
const NEAR = 40

/** The point of "31. Juli" ends none. */
const CLAUSE_END = /(?<=(?<!\b\d{1,2})\.\s|[,;!?]\s|[。，；！？])/

/** The clauses that change: a change can be about several things. */
export function changedClauses({ passage, text }: Change): readonly Change[] {
  const [old, fresh] = [passage.split(CLAUSE_END), text.split(CLAUSE_END)]
  const changed = old.flatMap((clause, place) =>
    clause === fresh[place] ? [] : { passage: clause, text: fresh[place] ?? '' },
  )
  return old.length === fresh.length && changed.length > 1 ? changed : [{ passage, text }]
}

/**
 * A figure goes with what it counts, a day with its month, and "not" with what it denies: "3 eggs" are no "3 minutes".
 */
export function differenceOf({ passage, text }: Change): Difference {
  const cut = cutDown(passage, text)
  if (isAddition(passage, cut)) return { gone: '', fresh: cut.fresh.trim() }
  const gone = passage.slice(cut.start, cut.end)
  const before = passage.slice(0, cut.start).slice(-NEAR)
  const isBare = gone.trim() === '' || cut.fresh.trim() === ''
  const endsInFigure = [gone, cut.fresh].some((words) => LAST_FIGURE.test(words.slice(-NEAR)))
  const [next = ''] = ((isBare || endsInFigure) && NEXT_WORD.exec(passage.slice(cut.end))) || []
  const [last = ''] =
    LAST_FIGURE.exec(before) ??
    LAST_SIGN.exec(before) ??
    (((isBare || endsInFigure) && next === '' && LAST_WORD.exec(before)) || [])
  const [old, fresh] = [(last + gone + next).trim(), (last + cut.fresh + next).trim()]
  // Where a whole clause goes, the words that stay bring in nothing.
  const isLess = CLAUSE_END.test(gone) && old.toLowerCase().endsWith(fresh.toLowerCase())
  return { gone: old, fresh: isLess ? '' : fresh }
}

/** Whether the words stand in the text, with each figure whole. The two AIs may set them differently, as "1 月" and "1月". */
export function says(text: string, words: string): boolean {
  return timesIn(text)(words) > 0
}

/** Whether the one stands in the other, whichever is longer. */
export function isEitherIn(one: string, other: string): boolean {
  return says(one, other) || says(other, one)
}

/** Of a long text, which is read but once, how often the words stand there. */
export function timesIn(text: string): (words: string) => number {
  const letters = asTyped(text.toLowerCase())
  return (words) => placesOf(asTyped(words.toLowerCase()), letters).length
}

/** Whether both make the same change. Markdown doesn't count, since a change that is read has lost its own. */
export function areSame(one: Change, other: Change): boolean {
  return wordsIn(one.passage) === wordsIn(other.passage) && wordsIn(one.text) === wordsIn(other.text)
}

/** Whether the one would write what the other takes out. A single word or amount may stand there for something else. */
export function undoEachOther(one: Difference, other: Difference): boolean {
  const pairs = [
    [one.fresh, other.gone],
    [other.fresh, one.gone],
  ] as const
  const met = pairs.filter((words) => isEitherIn(...words))
  return met.length === pairs.length || met.some((words) => words.every(isStatement))
}

/**
 * Whether the reply says otherwise from its first word on. Another figure alone does not: it can stand beside the old one.
 */
export function turnsRound(lead: string, change: Change): boolean {
  // A model may leave out the marks of the old words.
  const [passage, text] = [plainWords(sheetOf(change.passage)), plainWords(sheetOf(change.text))]
  // Most changes are further on: no long reply is read as a whole for each of them.
  if (firstLetterOf(lead) !== firstLetterOf(passage)) return false
  const cut = cutDown(passage, text)
  const isFigureOnly = isFigure(passage.slice(cut.start, cut.end)) && isFigure(cut.fresh)
  if (isFigureOnly || isAddition(passage, cut) || wordsIn(passage.slice(0, cut.start)) !== '') return false
  return placesOf(wordsIn(passage), wordsIn(lead))[0] === 0
}

function firstLetterOf(text: string): string {
  return /[\p{L}\p{N}]/u.exec(text)?.[0] ?? ''
}

/** Without the signs around them, which a model that copies words may write otherwise. */
export function wordsIn(text: string): string {
  return asTyped(text.replace(/[^\p{L}\p{M}\p{N}]+/gu, ' '))
}
