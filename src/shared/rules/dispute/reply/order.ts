/** Which of the two replies is read first, as long as none is stored. */
import { foldSpace } from '../../../basics/fold-space'
import { differenceOf } from '../../../markdown/difference'
import type { FirstAnswer } from '../../../question/answer/first-answer'
import type { AnswerEdit, ClaimMark } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { keepsNumbering, summaryOf, userNumbering } from '../../summaries'
import { allFindings, isContested, refutes } from '../../verdicts/check-verdicts'
import { firstInSight } from '../../what-was-read'
import { beginsWithJointView, givesWay } from '../changes/beginnings'
import { editsThatAre, yieldsOn } from '../changes/fates'
import { isCareful, isWarning } from '../changes/harm'
import {
  allChanges,
  changesByOther,
  hasEveryChangeAWord,
  hasSpoken,
  isInBeginning,
  openingChanges,
  proposedBy,
} from '../changes/proposed'
import { reversalsOf } from '../changes/reversals'
import { claimsOfUnnamed } from '../changes/unnamed-claims'
import { sharedButUncorrected, upheldEdits } from '../changes/upheld'
import { changesAboutWhole, isCalledWrong, isRefuted } from '../changes/whole-objections'
import { mistakesOnlyHere } from './known-mistakes'

/** What puts an answer second if the other one doesn't have it. Of several faults the gravest decides. */
type Fault = (answer: FirstAnswer) => boolean

function faultsOf(version: VersionState, first: SeatSlot): readonly Fault[] {
  const markers = userNumbering(version.snapshot)
  const preferred = preferredSlot(version)
  const areOpposite = sayTheOpposite(version)
  const grave: readonly Fault[] = [
    // Its first sentence is disputed and could do harm: a user who follows the careful one in vain loses little.
    ({ slot }) => hasRiskyBeginning(version, slot),
    // Both AIs have arrived at a new view, and only the other reply begins with it.
    ({ slot }) => beginsWithJointView(version, otherSlot(slot)) && !beginsWithJointView(version, slot),
    // Its author no longer holds how it begins, where the other one says the opposite.
    ({ slot }) => areOpposite && leavesLead(version, slot),
    // It is still called wrong as a whole, by an AI whose own reply does not make the same mistake.
    ({ slot }) =>
      markOf(version, slot) === 'disputed' &&
      isRefuted(version, slot) &&
      !refutesItself(version, otherSlot(slot)),
  ]
  // The user has written on below this reply, and the next message already speaks of it.
  if (version.readFrom !== undefined) return grave
  return [
    ...grave,
    // It keeps a mistake that both AIs know and the other reply does not make. One that could do harm counts more than a
    // preference.
    ({ slot }) => mistakesOnlyHere(version, slot).some(({ isRisky }) => isRisky),
    ({ slot }) => preferred === otherSlot(slot),
    // It keeps words that neither AI is sure of by now.
    ({ slot }) => editsThatAre('refused', version, slot).some(isUnsureToBoth),
    ({ slot }) => mistakesOnlyHere(version, slot).length > 0,
    ({ slot }) => !claimsStand(version, slot, first),
    // The user has numbered the parts of the question.
    (answer) => !keepsNumbering(summaryOf(answer), markers),
  ]
}

/**
 * The authors of the answers, that of the one that is read first in front. Where neither answer is worse, the one stays in
 * front that the user began to read. Until both checks are in, nothing moves: the second check may take back what the first
 * one says. Where that never comes, the only checked answer may take the place of the draft (`chosen`).
 */
export function slotsInOrder(version: VersionState): SeatSlot[] {
  const first = version.readFrom ?? version.chosen ?? firstInSight(version) ?? 'A'
  const asRead = [first, otherSlot(first)].flatMap((slot) => version.initial[slot] ?? [])
  const faults = version.checked === null ? [] : faultsOf(version, first)
  return asRead
    .sort((one, other) => faults.map((fault) => Number(fault(one)) - Number(fault(other))).find(Boolean) ?? 0)
    .map(({ slot }) => slot)
}

/**
 * Whether only the old first sentence could do harm: its author keeps it, but says itself that it would be dangerous if the
 * other AI is right. If the replies say the opposite, any change of that sentence counts, else only one that turns it round.
 * Of a deep draft, whose checks change nothing, it tells whether the other AI calls it wrong and warns those who have read it.
 */
export function hasRiskyBeginning(version: VersionState, author: SeatSlot): boolean {
  if (version.snapshot.tier === 'deep') {
    const { [otherSlot(author)]: check } = version.crossChecks
    const isWarnedOf = check && allFindings(check).some((finding) => refutes(finding) && finding.news)
    return isCalledWrong(version, author) && Boolean(isWarnedOf)
  }
  if (!hasEveryChangeAWord(version)) return false
  const opening = openingChanges(version, author)
  const areOpposed = sayTheOpposite(version)
  return editsThatAre('refused', version, author)
    .filter(isCareful)
    .some((edit) => opening.includes(edit) || (areOpposed && isInBeginning(version, author, edit)))
}

/**
 * Whether this author has come round to the other reply, or is not sure how its own one should begin while the other author
 * is.
 */
export function leavesLead(version: VersionState, author: SeatSlot): boolean {
  if (givesWay(version, author)) return true
  return hasEveryChangeAWord(version) && !isSure(version, author) && isSure(version, otherSlot(author))
}

function isUnsureToBoth(edit: AnswerEdit): boolean {
  const isUnsure = edit.word?.right === 'unsure' && edit.held === 'unsure'
  return isUnsure && hasSpoken(edit) && differenceOf(edit).gone !== ''
}

/** An author that was not heard has never said otherwise. */
function isSure(version: VersionState, author: SeatSlot): boolean {
  const edits = proposedBy(version, otherSlot(author))
  return !openingChanges(version, author).some((edit) => yieldsOn(edit, edits))
}

/**
 * The seat whose answer the other AI would rather give than its own, where only one of them says so. As long as both answers
 * may still be put right, neither AI can know.
 */
function preferredSlot(version: VersionState): SeatSlot | null {
  const areBothOpen = SEAT_SLOTS.every((slot) => allChanges(version, slot).length > 0)
  if (areBothOpen && !hasEveryChangeAWord(version)) return null
  return yieldedTo(version)
}

function yieldedTo({ crossChecks }: VersionState): SeatSlot | null {
  const yields = (slot: SeatSlot) => crossChecks[slot]?.better === 'other'
  if (yields('A') === yields('B')) return null
  return yields('A') ? 'B' : 'A'
}

/**
 * The seat whose reply is the only one that was checked, if its reviewer prefers it to its own. Null if the reviewer would
 * change it to keep somebody from harm: as long as the author is not asked, nobody makes that change.
 */
export function onlyCheckedReply(version: VersionState): SeatSlot | null {
  const slot = version.checked === null ? yieldedTo(version) : null
  const edits = (slot && version.crossChecks[otherSlot(slot)]?.edits) || []
  return edits.some((edit) => !edit.isOwn && isWarning(edit)) ? null : slot
}

/** Whether its own reply keeps the very mistake for which this AI calls the other one wrong as a whole. */
function refutesItself(version: VersionState, reviewer: SeatSlot): boolean {
  return (
    sharedButUncorrected(changesAboutWhole(version, otherSlot(reviewer)), upheldEdits(version, reviewer))
      .length > 0
  )
}

/** Whether the replies say the opposite: each AI's check refutes how the other reply begins or concludes. */
export function sayTheOpposite(version: VersionState): boolean {
  const { A, B } = version.initial
  if (version.checked === null || !A || !B || conclusionsCoincide(A, B)) return false
  return SEAT_SLOTS.every(
    (slot) =>
      (isRefuted(version, slot) || openingChanges(version, slot).length > 0) &&
      !refutesItself(version, otherSlot(slot)),
  )
}

/**
 * Whether no claim of this reply is still called wrong or baseless. These don't count:
 * - what a change would correct, since its author has yet to answer
 * - what the other AI has accepted since
 * - in the draft that the user began to read, a claim that would change the other reply too, if that is still disputed there: no
 *   draft is taken away for what is open in both
 */
function claimsStand(version: VersionState, slot: SeatSlot, first: SeatSlot): boolean {
  const alsoDisputed = slot === first ? editsThatAre('refused', version, otherSlot(slot)) : []
  const changes = changesByOther(version, slot)
  const passed = new Set([
    ...changes.flatMap(({ claimIds = [] }) => claimIds),
    ...claimsOfUnnamed(version, slot, changes),
    ...reversalsOf(version).map(({ objection }) => objection.targetClaimId),
    ...alsoDisputed.flatMap(({ ownClaimIds = [] }) => ownClaimIds),
  ])
  return (version.checked ?? []).every(
    ({ owner, mark, claim }) => owner !== slot || !isContested(mark) || passed.has(claim.claimId),
  )
}

/** Whether both seats concluded in the same words, white space and letter case aside. */
export function conclusionsCoincide(
  one: Pick<FirstAnswer, 'conclusion'>,
  other: Pick<FirstAnswer, 'conclusion'>,
): boolean {
  return foldSpace(one.conclusion).toLowerCase() === foldSpace(other.conclusion).toLowerCase()
}

export function markOf({ conclusionChecks }: VersionState, slot: SeatSlot): ClaimMark {
  return conclusionChecks?.[slot]?.mark ?? 'one_sided'
}
