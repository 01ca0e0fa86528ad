/** Who has come round to what: to the other AI's view, or with it to something that neither of them wrote at first. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { isContested, refutes } from '../../verdicts/check-verdicts'
import { bringingIn, oppositionIn } from './facts'
import { changesOf, isInBeginning, objectionsTo, openingChanges, proposalsOf, timesWritten } from './proposed'
import { remembered } from './remembered'
import { editsThatAre, upheldEdits, yieldsOn } from './second-thoughts'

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
    [...editsThatAre('agreed', version, slot)]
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
 * The changes by which both AIs agree on something third in a reply, which neither of them wrote at first. Whoever brings in
 * its own view names the claim that says it, and upholds that one in its own reply. Whoever gives nothing up there has come
 * round to nothing.
 */
const thirdsIn = remembered((version, slot): readonly AnswerEdit[] => {
  const rivals = changesOf(version, otherSlot(slot))
  const refused = rivals.filter((rival) => !yieldsOn(rival, proposalsOf(version, slot)))
  const isOwnView = ({ ownClaimIds = [] }: AnswerEdit) =>
    refused.some(({ claimIds = [] }) =>
      claimIds.length > 0 ? ownClaimIds.some((id) => claimIds.includes(id)) : ownClaimIds.length > 0,
    )
  const agreed = editsThatAre('agreed', version, slot).filter((edit) => !isOwnView(edit))
  const givenUp = rivals.filter((rival) => !refused.includes(rival))
  if (givenUp.length === 0 || agreed.length === 0) return []
  const bringsIn = bringingIn(version)
  // The other one gives up how its reply begins, and nothing is left in dispute in how this one does.
  const isBeginningAgreed =
    givenUp.some((rival) => isInBeginning(version, otherSlot(slot), rival)) &&
    !editsThatAre('refused', version, slot).some((edit) => isInBeginning(version, slot, edit))
  // Words that replace none can be something third only between opposite replies, where they decide, and not if this reply is
  // called wrong even with them.
  const canAdditionDecide =
    openingChanges(version, otherSlot(slot)).length > 0 &&
    !isContested(version.conclusionChecks?.[slot]?.mark ?? 'agreed')
  const timesInOther = timesWritten(version, otherSlot(slot))
  return agreed.filter((edit) => {
    const isOpposed =
      (isBeginningAgreed && isInBeginning(version, slot, edit)) ||
      givenUp.some((rival) => bringsIn(rival, edit))
    const { gone, fresh } = differenceOf(edit)
    return isOpposed && (gone !== '' || canAdditionDecide) && fresh !== '' && timesInOther(fresh) === 0
  })
})

/** Whether both AIs agree on something third that only the other reply has. */
export function lacksThird(version: VersionState, slot: SeatSlot): boolean {
  return thirdsIn(version, otherSlot(slot)).length > 0 && thirdsIn(version, slot).length === 0
}

/** The claims of a seat that it gives up itself, since both AIs agree on something third. */
export function claimsGivenUp(version: VersionState, slot: SeatSlot): readonly string[] {
  const [opposed, thirds] = [oppositionIn(version), thirdsIn(version, otherSlot(slot))]
  return editsThatAre('takenBack', version, slot)
    .filter((objection) => opposed(objection, thirds).some(Boolean))
    .flatMap(({ claimIds = [] }) => claimIds)
}

function beginsWithThird(version: VersionState, slot: SeatSlot): boolean {
  return thirdsIn(version, slot).some((edit) => isInBeginning(version, slot, edit))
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
  if (beginsWithThird(version, slot)) return false
  if (turnsOwnReply(version, slot) || beginsWithThird(version, otherSlot(slot))) return true
  const [own, others] = [openingChanges(version, slot), openingChanges(version, otherSlot(slot))] as const
  const takenBack = editsThatAre('takenBack', version, otherSlot(slot))
  const keepsOpening = own.length > 0 || others.some((edit) => !takenBack.includes(edit))
  if (keepsOpening) return false
  return reversalsOf(version).some((each) => each.slot === slot && isInBeginning(version, slot, each.edit))
}
