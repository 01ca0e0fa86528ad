/**
 * What becomes of the changes that each seat proposes for the two replies once the other one has thought again. Each matter
 * stands for itself: an objection ends only where its author gives up what it rests on, or where that very thing is put
 * right. Where each takes over what the other gives up, or is not sure of, it counts as if neither had given way.
 */
import { differenceOf, isEitherIn } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { altersGround, bringingIn, oppositionIn } from './facts'
import { areAllHeard, hasSpoken, objectionsTo, proposalsOf } from './proposed'
import { remembered } from './remembered'

/** `takenBack`: whoever proposed it has given up what it rests on. */
type Fate = 'agreed' | 'refused' | 'takenBack'

/** Changes are named, since their lists are filtered and joined. `matter` is the id of the one with which its matter ends. */
export type InMatter = { readonly id: string; readonly matter: string }

export type JudgedEdit = AnswerEdit & InMatter & { readonly isAgreed: boolean }

/**
 * The changes in a seat's reply that whoever proposes them still stands by, whether the other one has agreed, and what is
 * settled of each: see `settledMatters`. Of what the author would put right itself only that is left which the other one agrees
 * to, or refuses though the old words could do harm.
 */
export function upheldEdits(version: VersionState, slot: SeatSlot): readonly JudgedEdit[] {
  const isDecided = areAllHeard(version)
  return [otherSlot(slot), slot].flatMap((proposer) =>
    settledProposals(version, proposer).flatMap(({ fate, ...edit }) => {
      const { isOwn = false, word } = edit
      const isHarmful = word?.isRisky === true || areBothHarmful(edit)
      const isLeftOut = isOwn && fate === 'refused' && isDecided && !isHarmful
      if (isOwn !== (proposer === slot) || fate === 'takenBack' || isLeftOut) return []
      return { ...edit, isAgreed: fate === 'agreed' }
    }),
  )
}

/** Whether its judge says that somebody could come to harm by the old words, and not by the new ones. */
export function isCareful({ word }: Pick<AnswerEdit, 'word'>): boolean {
  return word?.isRisky === true && !word.isTextRisky
}

/** Whether going by either version could do harm: then nobody may read the one without hearing of the other. */
export function areBothHarmful({ isRisky, word }: Pick<AnswerEdit, 'isRisky' | 'word'>): boolean {
  // Whoever would change the words may say it of them, but that alone brings its own into no text.
  return word?.isTextRisky === true && (word.isRisky === true || isRisky === true)
}

/** Those changes of the other reply whose mistake is in the proposer's own too, where none of these `changes` puts it right. */
export function leftInOwn<Edit extends AnswerEdit>(
  others: readonly Edit[],
  changes: readonly AnswerEdit[],
): readonly Edit[] {
  return others.filter(
    ({ isOwn, ownPassage }) =>
      !isOwn &&
      ownPassage &&
      !changes.some((change) => {
        const { gone } = differenceOf(change)
        return gone !== '' && isEitherIn(gone, ownPassage)
      }),
  )
}

/** All that the seat proposes for the two replies. */
function settledProposals(version: VersionState, proposer: SeatSlot) {
  const isDecided = areAllHeard(version)
  const judged = judgedEdits(version, proposer).map(([edit, fate]) => {
    if (edit.word === undefined) return { ...edit, fate }
    // Whoever gave way in vain is told as what it is: not sure.
    const right = edit.word.right === 'text' && fate !== 'agreed' && isDecided ? 'unsure' : edit.word.right
    return { ...edit, word: { ...edit.word, right }, fate }
  })
  return settledMatters(judged, ({ fate }) => fate === 'refused', proposer)
}

/**
 * Names the changes of a whole list, in which `follows` is a place, and the matter of each. Has each say which version of its whole
 * matter could do harm.
 */
export function settledMatters<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isDisputed: (edit: Edit) => boolean,
  proposer: SeatSlot,
): readonly (Edit & InMatter)[] {
  const matters = edits.map((edit) => lastRefused(edits, isDisputed, edit))
  return edits.map((given, place) => {
    const matter = matters[place] ?? given
    const edit = { ...given, id: `${proposer}${place}`, matter: `${proposer}${edits.indexOf(matter)}` }
    if (!edit.word) return edit
    const alike = edits.filter((_, at) => matters[at] === matter)
    const isRisky = alike.some(({ word }) => word?.isRisky)
    const isTextRisky = alike.some(({ word }) => word?.isTextRisky)
    const word = { ...edit.word, isRisky, isTextRisky }
    return { ...edit, ...(alike.some((each) => each.isRisky) && { isRisky: true }), word }
  })
}

/** The change with which the matter of this one ends or, where that stands in the other reply, the first one of its matter. */
export function matterOf<Edit extends InMatter>(edit: Edit, edits: readonly Edit[]): Edit {
  const end = edits.find(({ id }) => id === edit.matter)
  return end ?? edits.find(({ matter }) => matter === edit.matter) ?? edit
}

export function editsThatAre(fate: Fate, version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const judged = judgedEdits(version, otherSlot(slot))
  return judged.flatMap(([edit, its]) => (its === fate && !edit.isOwn ? edit : []))
}

/**
 * What a seat proposes is followed where the other one accepts it and nobody yields on its opposite, taken back where followed
 * changes of the other one's oppose it and no other one does, and else refused. Nothing is decided before all that are
 * asked have spoken.
 */
const judgedEdits = remembered((version, proposer): readonly (readonly [AnswerEdit, Fate])[] => {
  const [edits, rivals] = [proposalsOf(version, proposer), proposalsOf(version, otherSlot(proposer))]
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
  const proven = provenEdits(version, proposer)
  // What the other author made of its own claim weighs more than what it made of one that names the disputed claim.
  const ways = [opposed, oppositionIn(version, altersGround)]
  return edits.map((edit) => {
    if (proven.includes(edit)) return [edit, 'agreed']
    const isTakenBack = groundsOf(edit, edits).some((ground) =>
      ways.some((by) => by(ground, followed).every(Boolean) && !by(ground, unfollowed).some(Boolean)),
    )
    return [edit, agreed.includes(edit) ? 'agreed' : isTakenBack ? 'takenBack' : 'refused']
  })
})

/**
 * Where the other seat could not be asked, a page speaks for a change, unless that seat's check speaks against it or against whoever
 * proposes it. Those with the same reason stand or fall together.
 */
function provenEdits(version: VersionState, proposer: SeatSlot): readonly AnswerEdit[] {
  const judge = otherSlot(proposer)
  const [edits, rivals] = [proposalsOf(version, proposer), proposalsOf(version, judge)]
  // Whoever has answered in part was there.
  if (edits.some((edit) => !edit.isByBoth && hasSpoken(edit))) return []
  const opposed = oppositionIn(version)
  const isOpposed = (edit: AnswerEdit) => {
    // Whoever changes the same words of the same reply does not uphold them either, but may know better which ones are right.
    const against = rivals.filter(
      (rival) => Boolean(rival.isOwn) === Boolean(edit.isOwn) || rival.quote?.found || hasSpoken(rival),
    )
    return opposed(edit, against).some(Boolean) || objectionsTo(version, judge, edit).length > 0
  }
  const isRefuted = isContested(version.conclusionChecks?.[proposer]?.mark ?? 'agreed')
  return edits.filter((edit) => {
    const alike = edits.filter((each) => each === edit || (each.reason !== '' && each.reason === edit.reason))
    const isBorneOut = alike.some(({ quote }) => quote?.found)
    return (edit.isOwn || !isRefuted) && isBorneOut && !alike.some(isOpposed)
  })
}

/** Nobody is followed to what it gives up itself, or is not sure of. */
export function yieldsOn(edit: AnswerEdit, edits: readonly AnswerEdit[]): boolean {
  const isUnsure = edit.word?.right === 'unsure' && hasSpoken(edit)
  return isUnsure || groundsOf(edit, edits).every(({ word }) => word?.right === 'text')
}

/** The change, and those that it only follows from. */
export function groundsOf(edit: AnswerEdit, edits: readonly AnswerEdit[]): readonly AnswerEdit[] {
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
