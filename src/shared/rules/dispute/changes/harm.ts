/** With which version of a disputed change somebody could come to harm. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import { hasSpoken } from './proposed'

type Harm = Pick<AnswerEdit, 'isRisky' | 'word' | 'held'>

/**
 * Whether the old words could do harm. The judge tells. Where it was not heard, the proposer is believed, as long as it upholds its
 * warning.
 */
export function isOldHarmful({ held, isRisky, word }: Harm): boolean {
  if (word === undefined) return false
  return (hasSpoken({ word }) ? word.isRisky : held !== 'passage' && isRisky) === true
}

/** Whether either AI says that the old words could do harm. A proposer that has taken its change back warns of nothing. */
export function warnsOfHarm(edit: AnswerEdit): boolean {
  return edit.held !== 'passage' && (edit.isRisky === true || isOldHarmful(edit))
}

/** Whether it warns of the old words at all: they could do harm, or a user who has acted on them is told what to do now. */
export function isWarning(edit: AnswerEdit): boolean {
  return Boolean(edit.news) || warnsOfHarm(edit)
}

/** Whether either version could do harm. */
export function canHarm(edit: Harm): boolean {
  return isOldHarmful(edit) || edit.word?.isTextRisky === true
}

/** Whether the old words could do harm, and not the new ones. */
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
