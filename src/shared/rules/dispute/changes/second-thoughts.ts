/**
 * What becomes of the changes that each seat proposes for the two replies once the other one has thought again. Each matter
 * stands for itself: an objection ends only where its author gives up what it rests on, or where that very thing is put
 * right. Where each takes over what the other gives up, or is not sure of, it counts as if neither had given way.
 */
import { differenceOf, isEitherIn } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { changeSameWords, givenUpBy } from './own-words'
import { areAllHeard, hasSpoken, proposedBy } from './proposed'
import { remembered } from './remembered'

/** `takenBack`: whoever proposed it has given up what it rests on. */
export type Fate = 'agreed' | 'refused' | 'takenBack'

/** Changes are named, since their lists are filtered and joined. `matter` is the id of the one with which its matter ends. */
export type InMatter = { readonly id: string; readonly matter: string }

export type JudgedEdit = AnswerEdit & InMatter & { readonly isAgreed: boolean }

/**
 * The changes in a seat's reply that whoever proposes them still stands by, whether the other one has agreed, and what is
 * settled of each: see `groupedByMatter`. Of what the author would put right itself only that is left which the other one agrees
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
export function sharedButUncorrected<Edit extends AnswerEdit>(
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
  return groupedByMatter(judged, ({ fate }) => fate === 'refused', proposer)
}

/**
 * Names the changes of a whole list, in which `follows` is a place, and the matter of each. Has each say which version of its whole
 * matter could do harm.
 */
export function groupedByMatter<Edit extends AnswerEdit>(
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
 * What becomes of each change that the proposer wants:
 * - `agreed`: the judge says that the new words are right, and the proposer still holds them.
 * - `takenBack`: the judge does not, and the proposer has given the new words up.
 * - `refused`: all others, and every change until both AIs have answered. So is each of two that swap their versions.
 */
const judgedEdits = remembered((version, proposer): readonly (readonly [AnswerEdit, Fate])[] => {
  const edits = proposedBy(version, proposer)
  if (!areAllHeard(version)) return edits.map((edit) => [edit, 'refused'])
  const [agreed, rivals] = [agreedTo(version, proposer), agreedTo(version, otherSlot(proposer))]
  const isGivenUp = givenUpBy(version, proposer, rivals)
  const isBeaten = givenUpBy(version, proposer, rivals.filter(isLocated))
  const isTakenBack = (edit: AnswerEdit) =>
    edit.word?.right === 'text'
      ? !isLocated(edit) && isBeaten(edit)
      : isGivenUp(edit) || isReplaced(edit, rivals)
  return edits.map((edit) => {
    if (agreed.includes(edit)) return [edit, 'agreed']
    return [edit, groundsOf(edit, edits).some(isTakenBack) ? 'takenBack' : 'refused']
  })
})

/** The changes of the proposer's that the judge accepts, with all that they follow from, and the proposer still holds. */
const agreedTo = remembered((version, proposer): readonly AnswerEdit[] => {
  const [edits, rivals] = [proposedBy(version, proposer), proposedBy(version, otherSlot(proposer))]
  const proven = provenEdits(version, proposer)
  const yielded = rivals.filter((rival) => yieldsOn(rival, rivals))
  const isGivenUp = givenUpBy(version, proposer, yielded)
  // Where each takes over what the other gives up, a page decides that only one of them has found.
  const isBeaten = givenUpBy(version, proposer, yielded.filter(isLocated))
  const isHeld = (edit: AnswerEdit) =>
    edit.isByBoth === true || !(isLocated(edit) ? isBeaten : isGivenUp)(edit)
  return edits.filter(
    (edit) =>
      proven.includes(edit) ||
      groundsOf(edit, edits).every((ground) => ground.word?.right === 'text' && isHeld(ground)),
  )
})

/**
 * Where the judge could not be asked, a page speaks for a change. Only another page speaks against it, or a change that was judged.
 * Those with the same reason stand or fall together.
 */
function provenEdits(version: VersionState, proposer: SeatSlot): readonly AnswerEdit[] {
  const [edits, rivals] = [proposedBy(version, proposer), proposedBy(version, otherSlot(proposer))]
  // Whoever has answered in part was there.
  if (edits.some((edit) => !edit.isByBoth && hasSpoken(edit))) return []
  const against = rivals.filter((rival) => isLocated(rival) || hasSpoken(rival))
  const isGivenUp = givenUpBy(version, proposer, against)
  return edits.filter((edit) => {
    const alike = edits.filter((each) => each === edit || (each.reason !== '' && each.reason === edit.reason))
    return alike.some(isLocated) && !alike.some((each) => isGivenUp(each) || isReplaced(each, against))
  })
}

/** Whether the program has found the words of a page that prove the change. */
function isLocated({ quote }: AnswerEdit): boolean {
  return quote?.found === true
}

/** Whether one of the other AI's changes puts the same words of the same reply otherwise. */
function isReplaced(edit: AnswerEdit, rivals: readonly AnswerEdit[]): boolean {
  return rivals.some((rival) => Boolean(rival.isOwn) !== Boolean(edit.isOwn) && changeSameWords(edit, rival))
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
