/** What the other AI's check holds against a reply as a whole, and which of its changes make the same objection. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { givesWay } from './beginnings'
import { editsThatAre } from './fates'
import { changesByOther, isInBeginning, openingChanges, writtenText } from './proposed'
import { remarkOf, speaksOf } from './remarks'
import { remembered } from './remembered'

/** The other AI's changes of this reply that say the same as its remark. */
export function changesAbout(
  version: VersionState,
  slot: SeatSlot,
  remark: string,
  changes = changesByOther(version, slot),
): readonly AnswerEdit[] {
  return changes.filter(speaksOf(remark, writtenText(version, slot)))
}

/**
 * The other AI's changes that make its objection to the whole reply, so that the objection ends with them. If none says the
 * same, a reply was called wrong for what is changed in its first sentence. A condition on the reply ends only with a change
 * that says it.
 */
export const changesAboutWhole = remembered((version, slot) =>
  aboutWhole(version, slot, changesByOther(version, slot)),
)

/** The same among these changes of the reply. */
export function aboutWhole(
  version: VersionState,
  slot: SeatSlot,
  changes: readonly AnswerEdit[],
): readonly AnswerEdit[] {
  const { mark = 'agreed', finding } = version.conclusionChecks?.[slot] ?? {}
  const telling = changesAbout(version, slot, finding ? remarkOf(finding) : '', changes)
  if (telling.length > 0 || !isContested(mark)) return telling
  return changes.filter((edit) => differenceOf(edit).gone !== '' && isInBeginning(version, slot, edit))
}

/** Whether the other AI's check calls this reply wrong as a whole, or without a basis. It may have come to accept it since. */
export function isCalledWrong({ conclusionChecks }: VersionState, slot: SeatSlot): boolean {
  return isContested(conclusionChecks?.[slot]?.mark ?? 'agreed')
}

/** Whether the other AI still does so. */
export function isRefuted(version: VersionState, slot: SeatSlot): boolean {
  if (!isCalledWrong(version, slot) || isAcceptedByOther(version, slot)) return false
  return (
    changesAboutWhole(version, slot).length === 0 ||
    isSaidByRefused(version, slot) ||
    otherKeepsItsBeginning(version, slot)
  )
}

/**
 * Whether the other AI no longer calls this reply wrong: it has come round to it, or taken back all that it would change
 * there.
 */
export function isAcceptedByOther(version: VersionState, slot: SeatSlot): boolean {
  const [changes, takenBack] = [changesByOther(version, slot), editsThatAre('takenBack', version, slot)]
  const isAllTakenBack = changes.length > 0 && changes.every((edit) => takenBack.includes(edit))
  return isAllTakenBack || givesWay(version, otherSlot(slot))
}

/** Whether a change that makes the same objection was refused. It is then told as a change. */
export function isSaidByRefused(version: VersionState, slot: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, slot)
  return changesAboutWhole(version, slot).some((edit) => refused.includes(edit))
}

/** Whether the other AI keeps how its own reply begins, though this author would turn that round. */
export function otherKeepsItsBeginning(version: VersionState, slot: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, otherSlot(slot))
  return openingChanges(version, otherSlot(slot)).some((edit) => refused.includes(edit))
}
