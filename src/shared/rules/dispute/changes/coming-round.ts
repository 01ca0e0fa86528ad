/** Who has come round to what: to the other AI's view, or with it to something that neither of them wrote at first. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { refutes } from '../../verdicts/check-verdicts'
import {
  changesByOther,
  hasSpoken,
  isInBeginning,
  objectionsTo,
  openingChanges,
  proposedBy,
  timesWritten,
} from './proposed'
import { remembered } from './remembered'
import { editsThatAre, type Fate, upheldEdits, yieldsOn } from './second-thoughts'

/** A seat's objection to what it has accepted since. */
type Reversal = {
  readonly slot: SeatSlot
  readonly objection: CheckFinding
  /** The change of its own reply that it agreed to. */
  readonly edit: AnswerEdit
}

/** What a seat had called wrong or without a basis, and accepted when it was asked to think again. Each comes once. */
export function reversalsOf(version: VersionState): Reversal[] {
  // A change that only follows from another one was not what convinced its author.
  const isConsequence = ({ word }: AnswerEdit) => Number((word?.follows ?? null) !== null)
  const givenUp = SEAT_SLOTS.flatMap((slot) => claimsGivenUp(version, slot))
  const reversals = SEAT_SLOTS.flatMap((slot) =>
    editsThatAre('agreed', version, slot)
      // For an AI that could not be asked a page has decided.
      .filter(hasSpoken)
      .sort((one, other) => isConsequence(one) - isConsequence(other))
      .flatMap((edit) =>
        objectionsTo(version, slot, edit)
          .filter((objection) => refutes(objection) && !givenUp.includes(objection.targetClaimId))
          .map((objection) => ({ slot, objection, edit })),
      ),
  )
  return reversals.filter(
    ({ objection, edit }, place) =>
      reversals.findIndex((each) => each.objection === objection || each.edit === edit) === place,
  )
}

/** Whether the author agreed to begin its reply otherwise. */
export function turnsOwnReply(version: VersionState, slot: SeatSlot): boolean {
  const agreed = editsThatAre('agreed', version, slot)
  return openingChanges(version, slot).some((edit) => agreed.includes(edit))
}

/**
 * Whether this reply begins with a view that both AIs hold by now and neither wrote at first. The other AI has given up, or is not sure
 * of, how its own reply begins. It agrees with this author on what it would have this reply begin with, and its own does not say that.
 */
export const beginsWithJointView = remembered((version, slot): boolean => {
  const other = otherSlot(slot)
  const proposals = proposedBy(version, slot)
  const isGivenUp = changesByOther(version, other).some(
    (rival) => isInBeginning(version, other, rival) && yieldsOn(rival, proposals),
  )
  const inBeginning = (fate: Fate) =>
    editsThatAre(fate, version, slot).filter((edit) => isInBeginning(version, slot, edit))
  if (!isGivenUp || inBeginning('refused').length > 0) return false
  // What only goes on from the old words decides nothing but a question on which the replies are opposite.
  const areOpposite = openingChanges(version, other).length > 0
  const timesInOther = timesWritten(version, other)
  return inBeginning('agreed').some((edit) => {
    const { gone, fresh } = differenceOf(edit)
    return (gone !== '' || areOpposite) && fresh !== '' && timesInOther(fresh) === 0
  })
})

/** The claims that a seat has not upheld, though the other AI has taken back what it held against them. */
export function claimsGivenUp(version: VersionState, slot: SeatSlot): readonly string[] {
  return editsThatAre('takenBack', version, slot)
    .filter(({ word }) => word?.right !== 'passage')
    .flatMap(({ claimIds = [] }) => claimIds)
}

/**
 * What the reviewer would do in the user's place, against the other seat's advice. Null once it has turned its own round: a
 * fact that it gives up is no decision. Null, too, where whoever followed its own answer could come to harm.
 */
export function otherDecision(version: VersionState, reviewer: SeatSlot): string | null {
  const { otherwise = null } = version.crossChecks[reviewer] ?? {}
  const isHarmful = upheldEdits(version, reviewer).some(({ news }) => news)
  return isHarmful || turnsOwnReply(version, reviewer) ? null : otherwise
}

/**
 * Whether the author holds by now what the other reply says, as it is read. How the replies begin decides that: both AIs agree
 * on something third that only the other one has, or the author agreed to begin as the other one does or, where it upholds
 * its beginning nowhere, accepted in its first sentence what it had objected to.
 */
export function givesWay(version: VersionState, slot: SeatSlot): boolean {
  if (beginsWithJointView(version, slot)) return false
  if (turnsOwnReply(version, slot) || beginsWithJointView(version, otherSlot(slot))) return true
  const [own, others] = [openingChanges(version, slot), openingChanges(version, otherSlot(slot))] as const
  const takenBack = editsThatAre('takenBack', version, otherSlot(slot))
  const keepsOpening = own.length > 0 || others.some((edit) => !takenBack.includes(edit))
  if (keepsOpening) return false
  return reversalsOf(version).some((each) => each.slot === slot && isInBeginning(version, slot, each.edit))
}
