/**
 * What becomes of the changes that each seat proposes for the other's reply once the authors have thought again. Each matter
 * stands for itself: an objection ends only where its author gives up what it rests on, or where that very thing is put
 * right. Where both give way to each other, or one does to another that is not sure itself, it counts as if neither had.
 */
import type { AnswerEdit, CheckFinding } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../question/vocabulary'
import { refutes } from './check-verdicts'
import { altersGround, oppositionIn } from './facts'
import { areAllHeard, changesOf, hasSpoken, isInBeginning, objectionsTo, openingChanges } from './proposed'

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
  const risky = changesOf(version, otherSlot(slot)).filter(({ word }) => word?.isRisky)
  /** The other author may say it of its own words. */
  const isTextRisky = (edit: AnswerEdit) =>
    edit.word?.isTextRisky || groundsOf(edit, edits).some((ground) => opposed(ground, risky).some(Boolean))
  const judged = upheld.map(([edit, fate]) => {
    const isAgreed = fate === 'agreed'
    if (edit.word === undefined) return { ...edit, isAgreed }
    const { right, follows } = edit.word
    // Whoever gave way in vain is told as what it is: not sure.
    const shown = right === 'text' && !isAgreed && isDecided ? 'unsure' : right
    // Neither version is the careful one where both could do harm.
    const harm = isTextRisky(edit) && { isRisky: false, isTextRisky: true }
    return { ...edit, word: { ...edit.word, right: shown, follows: newPlace(follows), ...harm }, isAgreed }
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
    const isTextRisky = words.some((word) => word.isTextRisky)
    const isRisky = !isTextRisky && words.some((word) => word.isRisky)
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
  const opposed = oppositionIn(version)
  const followedAmong = (own: readonly AnswerEdit[], others: readonly AnswerEdit[]) => {
    const yielded = others.filter((other) => yieldsOn(other, others))
    const isFollowed = (ground: AnswerEdit) =>
      ground.word?.right === 'text' && !opposed(ground, yielded).some(Boolean)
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
    return [edit, isTakenBack ? 'takenBack' : agreed.includes(edit) ? 'agreed' : 'refused']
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
function turnsOwnReply(version: VersionState, slot: SeatSlot): boolean {
  const agreed = editsThatAre('agreed', version, slot)
  return openingChanges(version, slot).some((edit) => agreed.includes(edit))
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
 * Whether the author has come round to the other seat's view. How the replies begin decides that: it agreed to begin
 * otherwise or, where it upholds its beginning nowhere, accepted in its first sentence what it had objected to.
 */
export function givesWay(version: VersionState, slot: SeatSlot): boolean {
  if (turnsOwnReply(version, slot)) return true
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
