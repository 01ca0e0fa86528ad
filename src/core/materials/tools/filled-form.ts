/**
 * The text of a page with form fields. A page stores its fields apart from its text, so a value finds its label
 * only by its place: such a page is read line by line across its whole width, as a person reads a form.
 */
import { textByHeight } from './page-layout/aligned-text'
import { linesInOrder } from './page-layout/lines'
import type { Placed } from './page-layout/places'

export type PageText = {
  /** Empty for a page without a text layer. */
  readonly text: string
  /** What was filled in on such a page, whose labels can only be recognised. */
  readonly filledIn?: string
}

/** Stands for a field that was left empty, so that the values after it keep their columns. */
export const EMPTY_FIELD = '____'
export const TICKED = '[x]'
export const NOT_TICKED = '[ ]'

/** A field higher than this takes several lines, of which the first stands beside its label. */
const LINE_HEIGHT = 20

/** Whether somebody's own words or ticks are among the fields. */
export function isFilled(fields: readonly Placed[]): boolean {
  return fields.some(isUsers)
}

function isUsers({ text }: Placed): boolean {
  return text !== EMPTY_FIELD && text !== NOT_TICKED
}

/** `characters` in the order in which the page's own text runs; line ends and blanks may be among them. */
export function filledPage(characters: readonly Placed[], fields: readonly Placed[]): PageText {
  const isScan = characters.every(({ text }) => text.trim() === '')
  return isScan
    ? { text: '', filledIn: textByHeight(fields.filter(isUsers).map(firstLine)) }
    : { text: textByHeight([...linesInOrder(characters).flat(), ...fields.map(firstLine)]) }
}

function firstLine({ text, box: [left, bottom, right, top] }: Placed): Placed {
  return { text: text.trim(), box: [left, Math.max(bottom, top - LINE_HEIGHT), right, top] }
}
