/**
 * What becomes of each change once both AIs have had their last word. In these rules the proposer is the AI that wants the
 * change, and the judge is the other one. Each says which words are right by now:
 *
 * | both say | the change is |
 * |---|---|
 * | the new words | `agreed` |
 * | the old words | `takenBack` |
 * | not the same, or one is not sure | `refused` |
 *
 * Each change ends for itself. If A gives way on the months and not on the price, B's words on the price stay in dispute.
 */
import { differenceOf, isEitherIn, undoEachOther } from '../../../markdown/difference'
import type { AnswerEdit, JudgesWord } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { warnsOfHarm } from './harm'
import { hasEveryChangeAWord, hasSpoken, proposedBy, wasHeard } from './proposed'
import { remembered } from './remembered'

/** Until both AIs have answered, every change is `refused`. */
export type Fate = 'agreed' | 'refused' | 'takenBack'

/** What the other AI would change in this reply, as far as it has come to that. */
export function editsThatAre(fate: Fate, version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const fates = fatesOf(version, otherSlot(slot))
  return fates.flatMap(([edit, its]) => (its === fate && !edit.isOwn ? edit : []))
}

/** Of all that this AI proposes for the two replies. */
export const fatesOf = remembered((version, proposer): readonly (readonly [AnswerEdit, Fate])[] => {
  const edits = proposedBy(version, proposer)
  if (!hasEveryChangeAWord(version)) return edits.map((edit) => [edit, 'refused'])
  const fates = new Map(edits.map((edit) => [edit, fateOf(version, proposer, edit)]))
  return edits.map((edit) => {
    // What only follows from another change ends with that, unless its proposer has said what it makes of this one.
    const ends = groundsOf(edit, edits).map((ground) => fates.get(ground))
    const own = edit.held && fates.get(edit)
    if (ends.includes('takenBack')) return [edit, own ?? 'takenBack']
    return [edit, ends.includes('refused') ? 'refused' : 'agreed']
  })
})

function fateOf(version: VersionState, proposer: SeatSlot, edit: AnswerEdit): Fate {
  const proof = provenBy(version, proposer, edit)
  const [said, kept] = [judgedBy(version, proposer, edit), heldBy(version, proposer, edit)]
  // An AI that was not heard stands by what it has written, unless there is a page for the other version alone. The finder of
  // that page must stand by it.
  const judged = said ?? (proof === 'text' && (kept ?? 'text') === 'text' ? 'text' : 'passage')
  const held = kept ?? (proof === 'passage' && judged === 'passage' ? 'passage' : 'text')
  // Neither stands by its own words any more, as where each has taken over those of the other. Then a page can tell, if one of
  // them agrees with it.
  const isLeft = judged !== 'passage' && held !== 'text' && [judged, held].includes(proof)
  const right = isLeft ? proof : judged === held ? held : 'unsure'
  return right === 'text' ? 'agreed' : right === 'passage' ? 'takenBack' : 'refused'
}

type Right = JudgesWord['right']

/** What the judge says of the change. Undefined if it was not heard. One that has forgotten this change is not sure of it. */
function judgedBy(version: VersionState, proposer: SeatSlot, edit: AnswerEdit): Right | undefined {
  if (hasSpoken(edit)) return edit.word?.right
  return wasHeard(version, otherSlot(proposer)) ? 'unsure' : undefined
}

/**
 * What the proposer says of its change by now. Undefined if it was not heard. If it has said nothing of this change, its word
 * on one that contradicts it tells.
 */
function heldBy(version: VersionState, proposer: SeatSlot, edit: AnswerEdit): Right | undefined {
  if (edit.held || !wasHeard(version, proposer)) return edit.held
  const rivals = proposedBy(version, otherSlot(proposer))
  const yielded = rivals.filter((rival) => yieldsOn(rival, rivals) && areOpposed(edit, rival))
  if (yielded.length === 0) return 'text'
  return yielded.some(({ word }) => word?.right === 'text') ? 'passage' : 'unsure'
}

/**
 * Which words the pages speak for: those that alone have one. Changes with the same reason stand or fall together. No page ends
 * a warning of harm, nor makes a change that such a warning contradicts.
 */
function provenBy(version: VersionState, proposer: SeatSlot, edit: AnswerEdit): Right {
  const [edits, rivals] = [proposedBy(version, proposer), proposedBy(version, otherSlot(proposer))]
  if (![...edits, ...rivals].some(isLocated)) return 'unsure'
  const alike = edits.filter((each) => each === edit || (each.reason !== '' && each.reason === edit.reason))
  const isProven = alike.some(isLocated)
  const opposed = rivals.filter((rival) => alike.some((each) => areOpposed(each, rival)))
  if (isProven === opposed.some(isLocated)) return 'unsure'
  if ((isProven ? opposed : alike).some(warnsOfHarm)) return 'unsure'
  return isProven ? 'text' : 'passage'
}

/** Whether the program has found the words of a page or file that prove the change. */
function isLocated({ quote }: AnswerEdit): boolean {
  return quote?.found === true
}

/**
 * Whether the changes of two AIs contradict each other: both take the same words out of the same reply, or the one would write
 * in the one reply what the other takes out of the other.
 */
export function areOpposed(one: AnswerEdit, other: AnswerEdit): boolean {
  if (one.isByBoth || other.isByBoth) return false
  const [difference, rival] = [differenceOf(one), differenceOf(other)]
  if (Boolean(one.isOwn) === Boolean(other.isOwn)) return undoEachOther(difference, rival)
  const areThere = difference.gone !== '' && rival.gone !== '' && isEitherIn(one.passage, other.passage)
  return areThere && difference.fresh !== rival.fresh && isEitherIn(difference.gone, rival.gone)
}

/** Whether the judge gives way: it is not sure about the change, or accepts it with all that it follows from. */
export function yieldsOn(edit: AnswerEdit, edits: readonly AnswerEdit[]): boolean {
  const isUnsure = edit.word?.right === 'unsure' && hasSpoken(edit)
  return isUnsure || groundsOf(edit, edits).every(({ word }) => word?.right === 'text')
}

/** The change, and those of the same list that it only follows from. */
function groundsOf(edit: AnswerEdit, edits: readonly AnswerEdit[]): readonly AnswerEdit[] {
  const grounds = [edit]
  for (;;) {
    const next = edits[grounds.at(-1)?.word?.follows ?? -1]
    if (next === undefined || grounds.includes(next)) return grounds
    grounds.push(next)
  }
}
