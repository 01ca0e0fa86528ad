/**
 * What becomes of the changes that each seat proposes for the other's reply once the authors have thought again. Each matter
 * stands for itself: an objection ends only where its author gives up what it rests on, or where that very thing is put
 * right. Where both give way to each other, or one does to another that is not sure itself, it counts as if neither had.
 */
import type { AnswerEdit, CheckFinding } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../question/vocabulary'
import { textsOf } from '../summaries'
import { isContested, refutes } from './check-verdicts'
import { differenceOf, says } from './difference'
import { altersGround, bringingIn, oppositionIn } from './facts'
import {
  areAllHeard,
  changesOf,
  hasSpoken,
  isInBeginning,
  objectionsTo,
  openingChanges,
  writtenSummary,
} from './proposed'

/** `takenBack`: whoever proposed it has given up what it rests on. */
type Fate = 'agreed' | 'refused' | 'takenBack'

export type JudgedEdit = AnswerEdit & { readonly isAgreed: boolean }

/**
 * The changes in a seat's reply that the other one still stands by, whether the reply's author has agreed, and what is settled
 * of each: see `settledMatters`.
 */
export function upheldEdits(version: VersionState, slot: SeatSlot): readonly JudgedEdit[] {
  const edits = changesOf(version, slot)
  const isDecided = areAllHeard(version)
  const upheld = judgedEdits(version, slot).filter(([, fate]) => fate !== 'takenBack')
  // Whatever goes out moves the places of those behind it.
  const newPlace = (place: number | null) => {
    const found = upheld.findIndex(([edit]) => edit === edits[place ?? -1])
    return found === -1 ? null : found
  }
  const opposed = oppositionIn(version)
  /** What the other author says of the same matter in its own reply. */
  const otherSays = (edit: AnswerEdit, harm: 'isRisky' | 'isTextRisky') => {
    const saying = changesOf(version, otherSlot(slot)).filter(({ word }) => word?.[harm])
    return groundsOf(edit, edits).some((ground) => opposed(ground, saying).some(Boolean))
  }
  const judged = upheld.map(([edit, fate]) => {
    const isAgreed = fate === 'agreed'
    if (edit.word === undefined) return { ...edit, isAgreed }
    const { right, follows } = edit.word
    // Whoever gave way in vain is told as what it is: not sure.
    const shown = right === 'text' && !isAgreed && isDecided ? 'unsure' : right
    const isTextRisky = edit.word.isTextRisky === true || otherSays(edit, 'isRisky')
    // That the old words could do harm counts on their own author's word alone, or the other one could bring in its own.
    const isRisky = edit.word.isRisky === true || (isTextRisky && otherSays(edit, 'isTextRisky'))
    const word = { ...edit.word, right: shown, follows: newPlace(follows), isRisky, isTextRisky }
    return { ...edit, word, isAgreed }
  })
  return settledMatters(judged, ({ isAgreed }) => !isAgreed)
}

/**
 * Has each change follow at once from the one with which its matter ends, if both are in dispute, and say which version of the
 * whole matter could do harm.
 */
export function settledMatters<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isDisputed: (edit: Edit) => boolean,
): readonly Edit[] {
  const matters = edits.map((edit) => lastRefused(edits, isDisputed, edit))
  return edits.map((edit, place) => {
    const matter = matters[place] ?? edit
    if (!edit.word) return edit
    const words = edits.flatMap((each, at) => (matters[at] === matter && each.word) || [])
    const isRisky = words.some((word) => word.isRisky)
    const isTextRisky = words.some((word) => word.isTextRisky)
    const follows = matter === edit ? null : edits.indexOf(matter)
    return { ...edit, word: { ...edit.word, follows, isRisky, isTextRisky } }
  })
}

/** The change with which the matter of this one ends, among settled ones. */
export function matterOf<Edit extends AnswerEdit>(edit: Edit, edits: readonly Edit[]): Edit {
  return edits[edit.word?.follows ?? -1] ?? edit
}

export function editsThatAre(fate: Fate, version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return judgedEdits(version, slot).flatMap(([edit, its]) => (its === fate ? edit : []))
}

/**
 * A change is followed where the reply's author accepts it and nobody yields on its opposite, taken back where followed
 * changes of the other reply oppose it and no other one does, and else refused. Nothing is decided before all that are
 * asked have spoken.
 */
function judgedEdits(version: VersionState, slot: SeatSlot): readonly (readonly [AnswerEdit, Fate])[] {
  const [edits, rivals] = [changesOf(version, slot), changesOf(version, otherSlot(slot))]
  if (!areAllHeard(version)) return edits.map((edit) => [edit, 'refused'])
  const [opposed, bringsIn] = [oppositionIn(version), bringingIn(version)]
  const followedAmong = (own: readonly AnswerEdit[], others: readonly AnswerEdit[]) => {
    const yielded = others.filter((other) => yieldsOn(other, others))
    /** Whoever proposes the one has given its words up for those of the other, or is not sure of them. */
    const isUndone = (ground: AnswerEdit, other: AnswerEdit) =>
      bringsIn(ground, other) &&
      (other.word?.right === 'unsure' || bringsIn(other, ground)) &&
      (!ground.quote?.found || other.quote?.found === true)
    const isFollowed = (ground: AnswerEdit) =>
      ground.word?.right === 'text' && !yielded.some((other) => isUndone(ground, other))
    return own.filter((edit) => groundsOf(edit, own).every(isFollowed))
  }
  const [agreed, followed] = [followedAmong(edits, rivals), followedAmong(rivals, edits)]
  const unfollowed = rivals.filter((rival) => !followed.includes(rival))
  // What the other author made of its own claim weighs more than what it made of one that names the disputed claim.
  const ways = [opposed, oppositionIn(version, altersGround)]
  return edits.map((edit) => {
    const isTakenBack = groundsOf(edit, edits).some((ground) =>
      ways.some((by) => by(ground, followed).every(Boolean) && !by(ground, unfollowed).some(Boolean)),
    )
    return [edit, agreed.includes(edit) ? 'agreed' : isTakenBack ? 'takenBack' : 'refused']
  })
}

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
  const reversals = SEAT_SLOTS.flatMap((slot) =>
    [...editsThatAre('agreed', version, slot)]
      .sort((one, other) => isConsequence(one) - isConsequence(other))
      .flatMap((edit) =>
        objectionsTo(version, slot, edit)
          .filter(refutes)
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
  return agreedOpenings(version, slot).length > 0
}

function agreedOpenings(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const agreed = editsThatAre('agreed', version, slot)
  return openingChanges(version, slot).filter((edit) => agreed.includes(edit))
}

/**
 * The changes by which both AIs agree on something third in a reply, which neither of them wrote at first. Whoever brings in
 * its own view names the claim that says it, which is then in dispute too.
 */
function thirdsIn(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const rivals = changesOf(version, otherSlot(slot))
  const disputed = rivals.flatMap(({ claimIds = [] }) => claimIds)
  const isOwnView = ({ ownClaimIds = [] }: AnswerEdit) =>
    ownClaimIds.length > 0 && (disputed.length === 0 || ownClaimIds.some((id) => disputed.includes(id)))
  const agreed = editsThatAre('agreed', version, slot).filter((edit) => !isOwnView(edit))
  if (rivals.length === 0 || agreed.length === 0) return []
  const bringsIn = bringingIn(version)
  // Both would have the replies begin otherwise, and nothing is left in dispute in how this one begins.
  const isBeginningAgreed =
    rivals.some((rival) => isInBeginning(version, otherSlot(slot), rival)) &&
    !editsThatAre('refused', version, slot).some((edit) => isInBeginning(version, slot, edit))
  // What is only added decides between opposites, unless the reply is called wrong even with it.
  const canAdd =
    openingChanges(version, otherSlot(slot)).length > 0 &&
    !isContested(version.conclusionChecks?.[slot]?.mark ?? 'agreed')
  const otherReply = textsOf(writtenSummary(version, otherSlot(slot))).join('\n')
  return agreed.filter((edit) => {
    const isOpposed =
      (isBeginningAgreed && isInBeginning(version, slot, edit)) ||
      rivals.some((rival) => bringsIn(rival, edit))
    const { gone, fresh } = differenceOf(edit)
    return isOpposed && (gone !== '' || canAdd) && fresh !== '' && !says(otherReply, fresh)
  })
}

/** Whether both AIs agree on something third that only the other reply has. */
export function lacksThird(version: VersionState, slot: SeatSlot): boolean {
  return thirdsIn(version, otherSlot(slot)).length > 0 && thirdsIn(version, slot).length === 0
}

/** Whether the matter of an objection ended with something third, so that nobody upholds the disputed words either. */
export function endsInThird(version: VersionState, slot: SeatSlot, objection: AnswerEdit): boolean {
  return oppositionIn(version)(objection, thirdsIn(version, otherSlot(slot))).some(Boolean)
}

function beginsWithThird(version: VersionState, slot: SeatSlot): boolean {
  return thirdsIn(version, slot).some((edit) => isInBeginning(version, slot, edit))
}

/**
 * What the reviewer would do in the user's place, against the other seat's advice. Null once it has turned its own round: a
 * fact that it gives up is no decision.
 */
export function otherDecision(version: VersionState, reviewer: SeatSlot): string | null {
  const { otherwise = null } = version.crossChecks[reviewer] ?? {}
  return otherwise === null || turnsOwnReply(version, reviewer) ? null : otherwise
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

/** Nobody is followed to what it gives up itself, or is not sure of. */
export function yieldsOn(edit: AnswerEdit, edits: readonly AnswerEdit[]): boolean {
  const isUnsure = edit.word?.right === 'unsure' && hasSpoken(edit)
  return isUnsure || groundsOf(edit, edits).every(({ word }) => word?.right === 'text')
}

/** The change, and those that it only follows from. */
function groundsOf(edit: AnswerEdit, edits: readonly AnswerEdit[]): readonly AnswerEdit[] {
  const grounds = [edit]
  for (;;) {
    const next = edits[grounds.at(-1)?.word?.follows ?? -1]
    if (next === undefined || grounds.includes(next)) return grounds
    grounds.push(next)
  }
}

/**
 * The change that the edit goes back to if it is refused: with that one the matter ends. Where each follows from the other,
 * the author refused at least one of them for itself.
 */
function lastRefused<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isDisputed: (edit: Edit) => boolean,
  edit: Edit,
): Edit {
  const passed: Edit[] = []
  let next: Edit | undefined = edit
  while (next && isDisputed(next)) {
    if (passed.includes(next))
      return edits.find((each) => passed.includes(each) && each.word?.right !== 'text') ?? edit
    passed.push(next)
    next = edits[next.word?.follows ?? -1]
  }
  return passed.at(-1) ?? edit
}
