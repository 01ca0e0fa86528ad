/** What a check holds against an answer as a whole, and which of its changes say the same. */
import { differenceOf } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { textsOf } from '../../summaries'
import { isContested } from '../../verdicts/check-verdicts'
import { givesWay } from './beginnings'
import { editsThatAre } from './fates'
import { changesByOther, isInBeginning, openingChanges, writtenSummary } from './proposed'
import { speaksOf } from './remarks'
import { remembered } from './remembered'

/** The changes that the other seat proposes for the answer, and that speak of what it remarks. */
export function changesAbout(
  version: VersionState,
  slot: SeatSlot,
  remark: string,
  changes = changesByOther(version, slot),
): readonly AnswerEdit[] {
  const reply = textsOf(writtenSummary(version, slot)).join('\n')
  return changes.filter(speaksOf(remark, reply))
}

/**
 * Those that say the objection to the whole, so that it ends with them. An answer may have been called wrong for what they
 * put right, in whatever words; a condition is another matter unless one of them tells of it.
 */
export const changesAboutWhole = remembered((version, slot) =>
  aboutWhole(version, slot, changesByOther(version, slot)),
)

/** The same among these changes of the answer. */
export function aboutWhole(
  version: VersionState,
  slot: SeatSlot,
  changes: readonly AnswerEdit[],
): readonly AnswerEdit[] {
  const { mark = 'agreed', finding } = version.conclusionChecks?.[slot] ?? {}
  const remark = [finding?.checkableReason, finding?.proposedCorrection].join('\n')
  const telling = changesAbout(version, slot, remark, changes)
  if (telling.length > 0 || !isContested(mark)) return telling
  return changes.filter((edit) => differenceOf(edit).gone !== '' && isInBeginning(version, slot, edit))
}

/** Whether the other seat still calls the whole wrong or without a basis. */
export function isRefuted(version: VersionState, slot: SeatSlot): boolean {
  if (!isContested(version.conclusionChecks?.[slot]?.mark ?? 'agreed')) return false
  if (givesWay(version, otherSlot(slot))) return false
  return (
    changesAboutWhole(version, slot).length === 0 ||
    isSaidByRefused(version, slot) ||
    keepsOtherBeginning(version, slot)
  )
}

/** Whether a change that says the same was refused, and is told for itself. */
export function isSaidByRefused(version: VersionState, slot: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, slot)
  return changesAboutWhole(version, slot).some((edit) => refused.includes(edit))
}

/** Whether the other seat keeps a beginning of its own that this one would turn round. */
export function keepsOtherBeginning(version: VersionState, slot: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, otherSlot(slot))
  return openingChanges(version, otherSlot(slot)).some((edit) => refused.includes(edit))
}
