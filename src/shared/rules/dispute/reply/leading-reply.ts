/** Whose reply leads a version that no organiser wrote, for the window, the prompts and the author's last word alike. */
import { foldSpace } from '../../../basics/fold-space'
import { differenceOf, says, turnsRound } from '../../../markdown/difference'
import type { FirstAnswer } from '../../../question/answer/first-answer'
import type { QuickAnswer } from '../../../question/answer/quick-answer'
import type { AnswerEdit, ClaimMark, ShownEdit } from '../../../question/checks'
import type { PhaseRow } from '../../../question/timing'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { standsAsWritten, unfinishedAnswer } from '../../deep-answer'
import {
  boldPointText,
  keepsNumbering,
  summaryOf,
  userNumbering,
  wholeReply,
  withUserNumbers,
} from '../../summaries'
import { isContested } from '../../verdicts/check-verdicts'
import { firstInSight, unfinishedWriter, wasReadAt } from '../../what-was-read'
import { beginsWithJointView, givesWay, reversalsOf, turnsOwnReply } from '../changes/coming-round'
import {
  allChanges,
  areAllHeard,
  awaitsSeat,
  changesByOther,
  hasSpoken,
  isInBeginning,
  openingChanges,
  ownCorrections,
  proposedBy,
  writtenSummary,
} from '../changes/proposed'
import {
  areBothHarmful,
  editsThatAre,
  groupedByMatter,
  isCareful,
  matterOf,
  sharedButUncorrected,
  upheldEdits,
  yieldsOn,
} from '../changes/second-thoughts'
import { changesAboutWhole, isRefuted } from '../changes/whole-objections'
import type { Voices } from './disputed-places'
import { DIFFERING, type EditedReply, editedReply, type ReadEdit } from './edited-reply'
import { mistakesOnlyHere } from './known-mistakes'

/** A seat's reply as it is read. */
export type SeatReply = EditedReply & { readonly slot: SeatSlot; readonly mark: ClaimMark }

/** Of two answers, the first fault that only one has decides. */
type Fault = (answer: FirstAnswer) => boolean

/**
 * The answer comes last whose beginning is disputed and could do harm: who follows the careful one in vain loses little. Then
 * one that lacks what both arrived at, then one whose author gives way to the opposite or is not sure where the other one is,
 * then a refuted one. Else the answer leads that the other seat would rather give than its own, then one without a mistake that
 * both know and only the other one keeps, then one whose claims all stood, then one that keeps the user's numbering.
 */
function faultsOf(version: VersionState, first: SeatSlot): readonly Fault[] {
  const markers = userNumbering(version.snapshot)
  const preferred = preferredSlot(version)
  const areOpposed = refuteEachOther(version)
  const grave: readonly Fault[] = [
    ({ slot }) => hasRiskyBeginning(version, slot),
    ({ slot }) => beginsWithJointView(version, otherSlot(slot)) && !beginsWithJointView(version, slot),
    ({ slot }) => areOpposed && leavesLead(version, slot),
    ({ slot }) =>
      markOf(version, slot) === 'disputed' &&
      isRefuted(version, slot) &&
      !refutesItself(version, otherSlot(slot)),
  ]
  // The next message already speaks of the reply that was read.
  if (version.readFrom !== undefined) return grave
  return [
    ...grave,
    ({ slot }) => mistakesOnlyHere(version, slot).some(({ isRisky }) => isRisky),
    ({ slot }) => preferred === otherSlot(slot),
    ({ slot }) => mistakesOnlyHere(version, slot).length > 0,
    ({ slot }) => !claimsStand(version, slot, first),
    (answer) => !keepsNumbering(summaryOf(answer), markers),
  ]
}

/**
 * The answers, the one that is read first in front. Without a difference the one stays there that the user began to read:
 * nobody wants that taken away for another that is no better. Until both checks are in nothing moves: what one of them
 * says, the other can take back.
 */
function slotsInOrder(version: VersionState): SeatSlot[] {
  const first = version.readFrom ?? firstInSight(version) ?? 'A'
  const asRead = [first, otherSlot(first)].flatMap((slot) => version.initial[slot] ?? [])
  const faults = version.checked === null ? [] : faultsOf(version, first)
  return asRead
    .sort((one, other) => faults.map((fault) => Number(fault(one)) - Number(fault(other))).find(Boolean) ?? 0)
    .map(({ slot }) => slot)
}

/** The seat whose reply is read first, and whose author has the last word on the changes in it. */
export function leadingSlot(version: VersionState): SeatSlot | undefined {
  return storedReplies(version)[0]?.slot ?? slotsInOrder(version)[0]
}

/**
 * The version with its text as it stands there while it is worked on: a quick draft stays until the answer is finished, since what
 * a check says of it its author can refute, and a deep one as if somebody had written on, unless it was refuted as a whole. The
 * other draft may have as many wrong details, and the answer is made of both.
 */
export function asInView(version: VersionState): VersionState {
  const { snapshot, answer, checked, closedAs, synthesis } = version
  if (answer !== null || checked === null) return version
  if (snapshot.tier === 'quick')
    return seatsToHear(version).length > 0 ? { ...version, checked: null } : version
  const isLeft = closedAs !== null && closedAs !== 'committed' && synthesis === null
  const readFrom = version.readFrom ?? firstInSight(version)
  return isLeft || !readFrom ? version : { ...version, readFrom }
}

/** Whose draft stood there at that time to be read as a whole. */
export function draftReadAt(
  version: VersionState,
  phases: readonly PhaseRow[],
  at: number,
  isRunning: boolean,
): SeatSlot | undefined {
  // After a stop, what was written out of both replies has taken the place of the draft.
  const isReplaced = !isRunning && unfinishedAnswer(version) !== null
  const isDraft = version.answer === null && version.snapshot.tier !== 'single' && !isReplaced
  if (!isDraft || !wasReadAt(version, phases, at)) return undefined
  return unfinishedWriter(version, phases) ?? leadingSlot(isRunning ? asInView(version) : version)
}

/**
 * Those who are asked what they make of the other one's changes: of both replies where each would change the other one or both
 * could stand, else of the first, and of that below which somebody has written on.
 */
export function seatsToHear(version: VersionState): readonly SeatSlot[] {
  const areBothOpen =
    SEAT_SLOTS.every((slot) => changesByOther(version, slot).length > 0) || refuteEachOther(version)
  // What both put right alike, or one of them has wrong in its own reply too, may bring a reply forward.
  const isOpen = (slot: SeatSlot) =>
    areBothOpen ||
    slot === leadingSlot(version) ||
    slot === version.readFrom ||
    changesByOther(version, slot).some(({ isByBoth, ownPassage }) => isByBoth || ownPassage)
  return SEAT_SLOTS.filter(
    (slot) =>
      (isOpen(slot) && changesByOther(version, slot).length > 0) ||
      (isOpen(otherSlot(slot)) && ownCorrections(version, otherSlot(slot)).length > 0),
  )
}

/** Those of them who have yet to speak. */
export function unheardSeats(version: VersionState): readonly SeatSlot[] {
  return seatsToHear(version).filter((slot) => awaitsSeat(version, slot))
}

/**
 * The reply that is read, and behind it the other one where it says the opposite and nobody gives way. As long as a quick
 * answer is not laid out, and in one from before its reply was stored, they stand as they were written. So do those of a
 * deep answer that nobody organised.
 */
export function leadingReplies(version: VersionState): readonly SeatReply[] {
  const stored = storedReplies(version)
  if (stored.length > 0) return stored
  return slotsToRead(version).map((slot) => asWritten(version, slot))
}

/** While a deep answer is made, only the beginning of a reply is read; where it ended without one, all of it. */
function asWritten(version: VersionState, slot: SeatSlot): SeatReply {
  const { answer, closedAs, initial, snapshot } = version
  const written = initial[slot]
  const isLeft = answer === null && closedAs !== null
  const isWhole = snapshot.tier === 'deep' && (isLeft || standsAsWritten(answer))
  return {
    ...editedReply(version, slot, null),
    ...(isWhole && written && { summary: wholeReply(written) }),
    ...headOf(version, slot),
  }
}

/**
 * What a quick answer stores of the replies that are read: the text with the changes that its author agreed to. Of two
 * replies, each is a point below the name of its model.
 */
export function replyToStore(
  version: VersionState,
  names: Readonly<Record<'authors' | 'reviewers', Readonly<Record<SeatSlot, string>>>>,
  idOf: Voices['idOf'] = () => null,
): Pick<QuickAnswer, 'summary' | 'summaryFrom' | 'summaryEdits'> {
  const slots = slotsToRead(version)
  const [slot] = slots
  if (slot === undefined) return {}
  const markers = userNumbering(version.snapshot)
  const replies = slots.map((each) => {
    const voices = { author: names.authors[each], reviewer: names.reviewers[otherSlot(each)], idOf }
    return editedReply(version, each, voices, slots.length > 1)
  })
  const [reply] = replies
  const summaryEdits = replies.flatMap(({ edits }) => asStored(edits))
  if (reply && slots.length === 1)
    return { summary: withUserNumbers(reply.summary, markers), summaryFrom: slots, summaryEdits }
  const points = replies.map(({ summary }, place) => {
    const { lead, points } = withUserNumbers(summary, markers)
    const author = names.authors[slots[place] ?? slot]
    return { heading: author, text: [lead, ...points.map(boldPointText)].join('\n\n') }
  })
  return {
    summary: { lead: '', points },
    summaryFrom: slots,
    summaryEdits,
  }
}

/** There a change names the one with which its matter ends by its place among those of the same reply. */
function asStored(edits: readonly ReadEdit[]): readonly ShownEdit[] {
  return edits.map((edit) => {
    const { id: _, matter: __, ...stored } = edit
    const end = matterOf(edit, edits)
    const follows = end === edit ? null : edits.indexOf(end)
    return stored.word ? { ...stored, word: { ...stored.word, follows } } : stored
  })
}

function storedReplies(version: VersionState): SeatReply[] {
  const { answer } = version
  if (answer?.tier === 'deep') return (answer.replyFrom ?? []).map((slot) => asWritten(version, slot))
  if (answer?.tier !== 'quick' || !answer.summary || !answer.summaryFrom) return []
  const { summary, summaryFrom, summaryEdits = [] } = answer
  return summaryFrom.map((slot, place) => ({
    ...headOf(version, slot),
    summary: summaryFrom.length === 1 ? summary : { lead: summary.points[place]?.text ?? '', points: [] },
    edits: groupedByMatter(
      summaryEdits.filter((edit) => edit.slot === slot),
      ({ kind }) => DIFFERING.has(kind),
      slot,
    ),
  }))
}

/** The second one only where each refutes the other, and its author stands by it. Nothing is decided before both have spoken. */
function slotsToRead(version: VersionState): SeatSlot[] {
  const isOpen = areAllHeard(version) && refuteEachOther(version) && !hasNewerViews(version)
  return slotsInOrder(version).filter((slot, place) => place === 0 || (isOpen && !leavesLead(version, slot)))
}

/**
 * Whether neither author could be asked. What each would have the other one begin with is then its latest word: its own
 * reply is older, and both may have arrived at something third since.
 */
function hasNewerViews(version: VersionState): boolean {
  const openings = SEAT_SLOTS.map((slot) => openingChanges(version, slot))
  return openings.every((edits) => edits.length > 0 && !edits.some(hasSpoken))
}

/**
 * Whether the author keeps how its reply begins, and says that going by it would do harm if the other one is right, and not
 * that the other one could do harm too. Two may refute each other for a figure, which turns nothing round.
 */
export function hasRiskyBeginning(version: VersionState, slot: SeatSlot): boolean {
  if (!areAllHeard(version)) return false
  const opening = openingChanges(version, slot)
  const areOpposed = refuteEachOther(version)
  return editsThatAre('refused', version, slot)
    .filter(isCareful)
    .some((edit) => opening.includes(edit) || (areOpposed && isInBeginning(version, slot, edit)))
}

/** Whether the author has come round to the other's view, or is not sure of its own beginning where the other one is. */
function leavesLead(version: VersionState, slot: SeatSlot): boolean {
  if (turnsOwnReply(version, slot) || givesWay(version, slot)) return true
  return areAllHeard(version) && !isSure(version, slot) && isSure(version, otherSlot(slot))
}

/** Whoever was not heard never said otherwise. */
function isSure(version: VersionState, slot: SeatSlot): boolean {
  const edits = proposedBy(version, otherSlot(slot))
  return !openingChanges(version, slot).some((edit) => yieldsOn(edit, edits))
}

/**
 * What the user can do that is right whichever side is, where more than a detail is in dispute. It is read before all else,
 * and speaks of what turns the reply round rather than of a step.
 */
export function settlingOf(version: VersionState): string | null {
  if (!areAllHeard(version)) return null
  // The author of the opposite reply wrote it for its own. That one is heard where nobody asked the first.
  const disputed = leadingReplies(version)
    .map(({ edits }) => edits.filter((edit) => DIFFERING.has(edit.kind) && hasSpoken(edit)))
    .find((edits) => edits.length > 0)
  const settling = disputed?.filter(({ word }) => word?.settle) ?? []
  const turning = settling.find((edit) => turnsRound(writtenSummary(version, edit.slot).lead, edit))
  const harmful = disputed?.find(areBothHarmful)
  const settled = turning ?? settling[0] ?? (harmful && settledByOther(version, harmful))
  return settled?.word?.settle ?? null
}

/** Whoever is sure of its own dose sees nothing to settle, but the other one may have, of the same matter in its own reply. */
function settledByOther(version: VersionState, harmful: ShownEdit): AnswerEdit | undefined {
  return editsThatAre('refused', version, otherSlot(harmful.slot)).find(
    (edit) => edit.word?.settle && says(harmful.passage, differenceOf(edit).fresh),
  )
}

/**
 * The seat whose answer the other one would rather give, where only one of them says so of the other's. As long as both may
 * still be put right, neither can know.
 */
function preferredSlot(version: VersionState): SeatSlot | null {
  const areBothOpen = SEAT_SLOTS.every((slot) => allChanges(version, slot).length > 0)
  if (areBothOpen && !areAllHeard(version)) return null
  const yields = (slot: SeatSlot) => version.crossChecks[slot]?.better === 'other'
  if (yields('A') === yields('B')) return null
  return yields('A') ? 'B' : 'A'
}

/** Whether its own reply keeps the very mistake for which it calls the other one wrong as a whole. */
function refutesItself(version: VersionState, slot: SeatSlot): boolean {
  return (
    sharedButUncorrected(changesAboutWhole(version, otherSlot(slot)), upheldEdits(version, slot)).length > 0
  )
}

/** Whether each seat's check refutes how the other's answer begins or concludes. */
function refuteEachOther(version: VersionState): boolean {
  const { A, B } = version.initial
  if (version.checked === null || !A || !B || conclusionsCoincide(A, B)) return false
  return SEAT_SLOTS.every(
    (slot) =>
      (isRefuted(version, slot) || openingChanges(version, slot).length > 0) &&
      !refutesItself(version, otherSlot(slot)),
  )
}

/**
 * Whether none of the seat's claims was found wrong or without a basis. What a change would put right does not count:
 * whether it is wrong at all, the author has yet to say. Nor does what the other seat has accepted since. No draft is taken
 * away for what is in dispute in the other reply too.
 */
function claimsStand(version: VersionState, slot: SeatSlot, first: SeatSlot): boolean {
  const alsoDisputed = slot === first ? editsThatAre('refused', version, otherSlot(slot)) : []
  const passed = new Set([
    ...changesByOther(version, slot).flatMap(({ claimIds = [] }) => claimIds),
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

function headOf(version: VersionState, slot: SeatSlot): Pick<SeatReply, 'slot' | 'mark'> {
  return { slot, mark: markOf(version, slot) }
}

function markOf({ conclusionChecks }: VersionState, slot: SeatSlot): ClaimMark {
  return conclusionChecks?.[slot]?.mark ?? 'one_sided'
}
