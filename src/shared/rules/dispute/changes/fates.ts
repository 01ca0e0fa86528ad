/**
 * What becomes of each change once both AIs have had their last word. In these rules the proposer is the AI that wants the
 * change, and the judge is the other one.
 *
 * Each change ends for itself. If A gives way on the months and not on the price, B's words on the price stay in dispute.
 */
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { changeSameWords, givenUpBy } from './own-words'
import { hasEveryChangeAWord, hasSpoken, proposedBy } from './proposed'
import { remembered } from './remembered'

/**
 * - `agreed`: the judge says that the new words are right, and the proposer still holds them. Or the judge could not be
 *   asked, and a page proves them.
 * - `takenBack`: the judge does not, and the proposer has given the new words up. If the judge accepts them, only a page for
 *   its old words has that effect.
 * - `refused`: all others, and every change until both AIs have answered. So are both changes where the AIs swap their
 *   versions.
 */
export type Fate = 'agreed' | 'refused' | 'takenBack'

/** What the other AI would change in this reply, as far as it has come to that. */
export function editsThatAre(fate: Fate, version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const fates = fatesOf(version, otherSlot(slot))
  return fates.flatMap(([edit, its]) => (its === fate && !edit.isOwn ? edit : []))
}

/** Of all that this AI proposes for the two replies. */
export const fatesOf = remembered((version, proposer): readonly (readonly [AnswerEdit, Fate])[] => {
  const edits = proposedBy(version, proposer)
  if (!hasEveryChangeAWord(version)) return edits.map((edit) => [edit, 'refused'])
  const [agreed, rivals] = [agreedOf(version, proposer), agreedOf(version, otherSlot(proposer))]
  const isGivenUp = givenUpBy(version, proposer, rivals)
  const isDisproved = givenUpBy(version, proposer, rivals.filter(isLocated))
  const isTakenBack = (edit: AnswerEdit) => {
    // The judge would accept it: only a page can end that in favour of the judge's old words.
    if (edit.word?.right === 'text') return !isLocated(edit) && isDisproved(edit)
    return isGivenUp(edit) || isReplaced(edit, rivals)
  }
  return edits.map((edit) => {
    if (agreed.includes(edit)) return [edit, 'agreed']
    return [edit, groundsOf(edit, edits).some(isTakenBack) ? 'takenBack' : 'refused']
  })
})

const agreedOf = remembered((version, proposer): readonly AnswerEdit[] => {
  const [edits, rivals] = [proposedBy(version, proposer), proposedBy(version, otherSlot(proposer))]
  const proven = provenOf(version, proposer)
  const yielded = rivals.filter((rival) => yieldsOn(rival, rivals))
  const isGivenUp = givenUpBy(version, proposer, yielded)
  const isDisproved = givenUpBy(version, proposer, yielded.filter(isLocated))
  // Where the two swap their versions, the one wins for which alone the program has found a page.
  const isHeld = (edit: AnswerEdit) =>
    edit.isByBoth === true || !(isLocated(edit) ? isDisproved(edit) : isGivenUp(edit))
  return edits.filter(
    (edit) =>
      proven.includes(edit) ||
      groundsOf(edit, edits).every((ground) => ground.word?.right === 'text' && isHeld(ground)),
  )
})

/**
 * Where the judge could not be asked, a page speaks for a change. Only another page speaks against it, or what the proposer
 * has accepted itself. Changes with the same reason stand or fall together.
 */
function provenOf(version: VersionState, proposer: SeatSlot): readonly AnswerEdit[] {
  const [edits, rivals] = [proposedBy(version, proposer), proposedBy(version, otherSlot(proposer))]
  // A judge that has answered in part could be asked.
  if (edits.some((edit) => !edit.isByBoth && hasSpoken(edit))) return []
  const against = rivals.filter((rival) => isLocated(rival) || rival.word?.right === 'text')
  const isGivenUp = givenUpBy(version, proposer, against)
  return edits.filter((edit) => {
    const alike = edits.filter((each) => each === edit || (each.reason !== '' && each.reason === edit.reason))
    return alike.some(isLocated) && !alike.some((each) => isGivenUp(each) || isReplaced(each, against))
  })
}

/** Whether the program has found the words of a page or file that prove the change. */
function isLocated({ quote }: AnswerEdit): boolean {
  return quote?.found === true
}

/** Whether one of the other AI's changes puts other words in the same place of the same reply. */
function isReplaced(edit: AnswerEdit, rivals: readonly AnswerEdit[]): boolean {
  return rivals.some((rival) => Boolean(rival.isOwn) !== Boolean(edit.isOwn) && changeSameWords(edit, rival))
}

/** Whether the judge gives way: it is not sure about the change, or accepts it with all that it follows from. */
export function yieldsOn(edit: AnswerEdit, edits: readonly AnswerEdit[]): boolean {
  const isUnsure = edit.word?.right === 'unsure' && hasSpoken(edit)
  return isUnsure || groundsOf(edit, edits).every(({ word }) => word?.right === 'text')
}

/** The change, and those of the same list that it only follows from. */
function groundsOf(edit: AnswerEdit, edits: readonly AnswerEdit[]): readonly AnswerEdit[] {
  const grounds = [edit]
  for (;;) {
    const next = edits[grounds.at(-1)?.word?.follows ?? -1]
    if (next === undefined || grounds.includes(next)) return grounds
    grounds.push(next)
  }
}
