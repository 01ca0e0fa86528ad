/** With which version of a disputed change somebody could come to harm. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import { hasSpoken } from './proposed'

type Harm = Pick<AnswerEdit, 'isRisky' | 'word' | 'held'>

/** Of the old words the judge says so. Where it was not heard, the proposer is believed, as long as it upholds its warning. */
export function isOldHarmful({ held, isRisky, word }: Harm): boolean {
  if (word === undefined) return false
  return (hasSpoken({ word }) ? word.isRisky : held !== 'passage' && isRisky) === true
}

/** Whether either AI says so of the old words. A proposer that has taken its change back warns of nothing. */
export function warnsOfHarm(edit: AnswerEdit): boolean {
  return edit.held !== 'passage' && (edit.isRisky === true || isOldHarmful(edit))
}

/** So it is of either version. */
export function canHarm(edit: Harm): boolean {
  return isOldHarmful(edit) || edit.word?.isTextRisky === true
}

/** So it is of the old words, and not of the new ones. */
export function isCareful(edit: Harm): boolean {
  return isOldHarmful(edit) && !edit.word?.isTextRisky
}

/** It only goes on from the old words, and neither AI says that these could do harm without it. */
export function isHarmlessAddition(edit: AnswerEdit): boolean {
  return differenceOf(edit).gone === '' && !edit.isRisky && !canHarm(edit)
}

/**
 * The judge says so of the new words, and either AI of the old ones. Nobody may then read the one without hearing of the
 * other.
 */
export function areBothHarmful({ isRisky, word }: Harm): boolean {
  return word?.isTextRisky === true && (word.isRisky === true || isRisky === true)
}

/**
 * Only the new words could do harm. They are told in the detail alone, which opens below the reply: elsewhere they would talk the
 * user out of the old ones.
 */
export function isOnlyNewHarmful(edit: Harm): boolean {
  return edit.word?.isTextRisky === true && !areBothHarmful(edit)
}
