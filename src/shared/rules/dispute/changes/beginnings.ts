/**
 * How the two replies begin decides which one is read, so it is asked here whether their authors still hold that, and what
 * they agree on.
 */
import { differenceOf } from '../../../markdown/difference'
import { areFigures } from '../../../markdown/figures'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { editsThatAre, type Fate, yieldsOn } from './fates'
import { changesByOther, isInBeginning, openingChanges, proposedBy, timesWritten } from './proposed'
import { remembered } from './remembered'
import { upheldEdits } from './upheld'

/** Whether the author agreed to turn its own reply round, from its first word on. */
function turnsOwnReply(version: VersionState, author: SeatSlot): boolean {
  const agreed = editsThatAre('agreed', version, author)
  return openingChanges(version, author).some((edit) => agreed.includes(edit))
}

/**
 * Whether this reply begins with a view that both AIs hold by now, though neither wrote it at first. A wrote "6 months", B
 * wrote "2", and now A accepts B's change to "3". Asked about its own 2, B does not defend it.
 */
export const beginsWithJointView = remembered((version, slot): boolean => {
  const other = otherSlot(slot)
  const proposals = proposedBy(version, slot)
  // Where the replies are opposite, an author that keeps its yes or no has not given up how its reply begins.
  const turning = openingChanges(version, other)
  const areOpposite = turning.length > 0
  const isGivenUp = (areOpposite ? turning : changesByOther(version, other)).some(
    (rival) => isInBeginning(version, other, rival) && yieldsOn(rival, proposals),
  )
  const inBeginning = (fate: Fate) =>
    editsThatAre(fate, version, slot).filter((edit) => isInBeginning(version, slot, edit))
  if (!isGivenUp || inBeginning('refused').length > 0) return false
  const timesInOther = timesWritten(version, other)
  return inBeginning('agreed').some((edit) => {
    const { gone, fresh } = differenceOf(edit)
    // Words that replace none decide only where the replies are opposite: "No" becomes "No, not without a licence".
    return (gone !== '' || areOpposite) && fresh !== '' && timesInOther(fresh) === 0
  })
})

/**
 * What the reviewer would choose in the user's place, though it finds the other AI's advice sound. Null if it has since
 * turned its own reply round, or if a mistake in its own reply could harm somebody.
 */
export function otherDecision(version: VersionState, reviewer: SeatSlot): string | null {
  const { otherwise = null } = version.crossChecks[reviewer] ?? {}
  const isHarmful = upheldEdits(version, reviewer).some(({ news }) => news)
  return isHarmful || turnsOwnReply(version, reviewer) ? null : otherwise
}

/**
 * Whether this author has come round to the other reply:
 * - It agreed to turn its own reply round, or the other reply begins with the view that both hold by now.
 * - Or it has taken back what it would change in the first sentence of the other reply, and upholds no more than a figure there.
 *   If it had nothing against that sentence, it accepted a change of its own: one that brings in what the other reply says, or
 *   more than a figure.
 * - But not if it has refused to turn its own reply round. "No honey" that becomes "No honey, be it from a shop" is still a no.
 */
export function givesWay(version: VersionState, author: SeatSlot): boolean {
  const other = otherSlot(author)
  if (turnsOwnReply(version, author) || beginsWithJointView(version, other)) return true
  if (openingChanges(version, author).some(({ word }) => word?.right === 'passage')) return false
  const takenBack = editsThatAre('takenBack', version, other)
  if (openingChanges(version, other).some((edit) => !takenBack.includes(edit))) return false
  const inBeginning = changesByOther(version, other).filter((edit) => isInBeginning(version, other, edit))
  if (inBeginning.length > 0) {
    const upheld = inBeginning.filter((edit) => !takenBack.includes(edit))
    return upheld.length < inBeginning.length && upheld.every(isFigureOnly)
  }
  const timesInOther = timesWritten(version, other)
  return editsThatAre('agreed', version, author).some(
    (edit) =>
      isInBeginning(version, author, edit) &&
      (!isFigureOnly(edit) || timesInOther(differenceOf(edit).fresh) > 0),
  )
}

function isFigureOnly(edit: AnswerEdit): boolean {
  const { gone, fresh } = differenceOf(edit)
  return areFigures([gone, fresh])
}
