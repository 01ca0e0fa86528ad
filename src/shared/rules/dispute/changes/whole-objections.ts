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
  author: SeatSlot,
  remark: string,
  changes = changesByOther(version, author),
): readonly AnswerEdit[] {
  return changes.filter(speaksOf(remark, writtenText(version, author)))
}

/**
 * The other AI's changes that raise the same objection as it has to the whole reply. The objection ends with them.
 * - If no change says the same, the reply was called wrong for what is changed in its first sentence.
 * - A condition on the reply ends only with a change that says it.
 */
export const changesAboutWhole = remembered((version, slot) =>
  aboutWhole(version, slot, changesByOther(version, slot)),
)

/** The same among these changes of the reply. */
export function aboutWhole(
  version: VersionState,
  author: SeatSlot,
  changes: readonly AnswerEdit[],
): readonly AnswerEdit[] {
  const { mark = 'agreed', finding } = version.conclusionChecks?.[author] ?? {}
  const telling = changesAbout(version, author, finding ? remarkOf(finding) : '', changes)
  if (telling.length > 0 || !isContested(mark)) return telling
  return changes.filter((edit) => differenceOf(edit).gone !== '' && isInBeginning(version, author, edit))
}

/** Whether the other AI's check calls this reply wrong as a whole, or without a basis. It may have come to accept it since. */
export function isCalledWrong({ conclusionChecks }: VersionState, author: SeatSlot): boolean {
  return isContested(conclusionChecks?.[author]?.mark ?? 'agreed')
}

/** Whether the other AI still does so. */
export function isRefuted(version: VersionState, author: SeatSlot): boolean {
  if (!isCalledWrong(version, author) || isAcceptedByOther(version, author)) return false
  return (
    changesAboutWhole(version, author).length === 0 ||
    isSaidByRefused(version, author) ||
    otherKeepsItsBeginning(version, author)
  )
}

/**
 * Whether the other AI no longer calls this reply wrong: it has come round to it, or taken back all that it would change
 * there.
 */
export function isAcceptedByOther(version: VersionState, author: SeatSlot): boolean {
  return hasTakenAllBack(version, author) || givesWay(version, otherSlot(author))
}

/** Whether the other AI has taken back all that it would change in this reply. */
export function hasTakenAllBack(version: VersionState, author: SeatSlot): boolean {
  const [changes, takenBack] = [changesByOther(version, author), editsThatAre('takenBack', version, author)]
  return changes.length > 0 && changes.every((edit) => takenBack.includes(edit))
}

/** Whether a change that makes the same objection was refused. It is then told as a change. */
export function isSaidByRefused(version: VersionState, author: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, author)
  return changesAboutWhole(version, author).some((edit) => refused.includes(edit))
}

/** Whether the other AI keeps how its own reply begins, though this author would turn that round. */
export function otherKeepsItsBeginning(version: VersionState, author: SeatSlot): boolean {
  const refused = editsThatAre('refused', version, otherSlot(author))
  return openingChanges(version, otherSlot(author)).some((edit) => refused.includes(edit))
}
