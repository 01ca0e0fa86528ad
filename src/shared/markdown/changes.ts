/** Changes of one or more texts that are put in all at once, so that every place stays where it was found. */
import { sumOf } from '../basics/sum-of'
import { hasSeveralWords, wordsOf } from './cut-down'
import type { Placed, Replacement } from './placing'
import type { Sheet, Span } from './sheet'

/** `span`: the words that it says otherwise. */
type Entered = { readonly sheet: Sheet; readonly made: Replacement; readonly span: Span }

export class Changes {
  #entered: readonly Entered[] = []

  /** Whether an earlier change makes this one too. */
  has(place: Placed): boolean {
    return this.#entered.some((other) => saysToo(other, { sheet: place.sheet, made: place, span: place }))
  }

  /**
   * Enters the change, or another figure `beside` its passage. False if an earlier change has taken the place. Two changes
   * share a place if one of them makes the other too.
   */
  enter(place: Placed, beside?: Replacement): boolean {
    const { sheet } = place
    const change = { sheet, made: beside ?? place, span: beside ? place.whole : place }
    if (this.#entered.some((other) => saysToo(other, change))) return true
    const rest = this.#entered.filter((other) => !saysToo(change, other))
    if (rest.some((other) => overlap(change, other))) return false
    // Another figure is put in when all else is, right behind its passage.
    this.#entered = beside ? [change, ...rest] : [...rest, change]
    return true
  }

  /** From the last one on. */
  textOf(sheet: Sheet): string {
    return this.#entered
      .flatMap((change) => (change.sheet === sheet ? change.made : []))
      .reverse()
      .sort((one, other) => other.start - one.start || other.end - one.end)
      .reduce((text, { start, end, fresh }) => text.slice(0, start) + fresh + text.slice(end), sheet.text)
  }

  /** Where the place is in that text. What went with its whole line was at the end of the line before. */
  placeOf(place: Placed): number {
    const { sheet, start, end, fresh } = place
    const before = this.#entered.filter(
      ({ sheet: its, made }) => its === sheet && made !== place && made.end <= start,
    )
    const moved = start + sumOf(before, ({ made }) => made.fresh.length - (made.end - made.start))
    if (!this.#entered.some(({ made }) => made === place)) return moved
    const isLineGone = fresh === '' && sheet.text.slice(start, end).endsWith('\n')
    return Math.max(0, moved + fresh.length - Number(isLineGone))
  }
}

/** Whether one change makes the other too: it has the other's new words, just as far from its beginning or its end. */
function saysToo(one: Entered, other: Entered): boolean {
  const { start, end, fresh } = other.made
  const { made } = one
  if (one.sheet !== other.sheet || start < made.start || made.end < end) return false
  if (made.start === start && made.end === end) return made.fresh === fresh
  if (!/[\p{L}\p{N}]/u.test(fresh)) return false
  const { text } = one.sheet
  const [words, length] = [wordsOf(made.fresh), wordsOf(fresh).length]
  const first = wordsOf(text.slice(made.start, start)).length
  const last = words.length - wordsOf(text.slice(end, made.end)).length
  return [first, last - length].some((at) => words.slice(at, at + length).join('') === fresh)
}

function overlap(change: Entered, other: Entered): boolean {
  if (change.sheet !== other.sheet) return false
  const [{ span }, { span: taken }] = [change, other]
  const added = [change, other].filter(
    ({ span: { start, end }, made }) => start === end && hasSeveralWords(made.fresh),
  )
  // Two cautions may belong behind the same words, and one before those that change.
  if (added.length === 2) return change.made.fresh === other.made.fresh
  const beginTogether = added.length === 0 && span.start === taken.start
  return beginTogether || (span.start < taken.end && taken.start < span.end)
}
