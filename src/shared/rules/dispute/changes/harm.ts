/** With which version of a disputed change somebody could come to harm. */
import type { AnswerEdit } from '../../../question/checks'

/** The judge says so of either version. */
export function canHarm({ word }: Pick<AnswerEdit, 'word'>): boolean {
  return word?.isRisky === true || word?.isTextRisky === true
}

/** The judge says so of the old words, and not of the new ones. */
export function isCareful({ word }: Pick<AnswerEdit, 'word'>): boolean {
  return word?.isRisky === true && !word.isTextRisky
}

/**
 * The judge says so of the new words, and either AI of the old ones. Nobody may then read the one without hearing of the
 * other.
 */
export function areBothHarmful({ isRisky, word }: Pick<AnswerEdit, 'isRisky' | 'word'>): boolean {
  return word?.isTextRisky === true && (word.isRisky === true || isRisky === true)
}

/** Only the new words could do harm. They are told nowhere but in the detail, or they would talk the user out of the old ones. */
export function isOnlyNewHarmful(edit: Pick<AnswerEdit, 'isRisky' | 'word'>): boolean {
  return edit.word?.isTextRisky === true && !areBothHarmful(edit)
}
