/**
 * What becomes of the changes that each seat proposes for the other's reply once the authors have thought again. Whoever
 * gives up a claim upholds nothing more that rests on it. Where both give way to each other, or one does to another that
 * is not sure itself, it counts as if neither had.
 */
import type { Summary } from '../../question/answer/first-answer'
import type { AnswerEdit, CheckFinding } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../question/vocabulary'
import { allFindings, ISSUE_VERDICTS } from '../check-verdicts'
import { summaryOf, textsOf } from '../summaries'
import { cutDown } from './cut-down'
import { isFigure } from './figures'
import { placeFor } from './placing'
import { sheetOf } from './sheet'

/** `takenBack`: whoever proposed it has given up what it rests on. */
type Fate = 'agreed' | 'refused' | 'takenBack'

export type JudgedEdit = AnswerEdit & { readonly isAgreed: boolean }

/** The changes in a seat's reply that the other one still stands by, and whether the reply's author has agreed. */
export function upheldEdits(version: VersionState, slot: SeatSlot): readonly JudgedEdit[] {
  const edits = changesOf(version, slot)
  const upheld = judgedEdits(version, slot).filter(([, fate]) => fate !== 'takenBack')
  // Whatever goes out moves the places of those behind it.
  const newPlace = (place: number | null) => {
    const found = upheld.findIndex(([edit]) => edit === edits[place ?? -1])
    return found === -1 ? null : found
  }
  return upheld.map(([edit, fate]) => {
    const isAgreed = fate === 'agreed'
    if (edit.word === undefined) return { ...edit, isAgreed }
    const { right, reason, follows } = edit.word
    // Whoever gave way in vain is told as what it is: not sure.
    const shown = right === 'text' && !isAgreed ? 'unsure' : right
    return { ...edit, word: { right: shown, reason, follows: newPlace(follows) }, isAgreed }
  })
}

export function editsThatAre(fate: Fate, version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return judgedEdits(version, slot).flatMap(([edit, its]) => (its === fate ? edit : []))
}

function judgedEdits(version: VersionState, slot: SeatSlot): readonly (readonly [AnswerEdit, Fate])[] {
  const [edits, rivals] = [changesOf(version, slot), changesOf(version, otherSlot(slot))]
  const accepted = edits.filter((edit) => isAccepted(edit, edits))
  const given = rivals.filter((rival) => isAccepted(rival, rivals))
  const hasAgreement = accepted.length + given.length > 0
  const turned = hasAgreement ? SEAT_SLOTS.flatMap((each) => openingChanges(version, each)) : []
  /** Whether the one would put right what the other rests on. */
  const areOpposed = (edit: AnswerEdit, rival: AnswerEdit) =>
    meet(edit.ownClaimIds, rival.claimIds) ||
    meet(rival.ownClaimIds, edit.claimIds) ||
    (turned.includes(edit) && turned.includes(rival) && !(namesGround(edit) && namesGround(rival))) ||
    turnsBack(edit, rival) ||
    turnsBack(rival, edit)
  // Nobody is followed to what it gives up itself, or is not sure of.
  const isMutual = (edit: AnswerEdit) =>
    rivals.some((rival) => (given.includes(rival) || isUnsure(rival)) && areOpposed(edit, rival))
  const settled = given.filter(
    (rival) => !edits.some((edit) => (accepted.includes(edit) || isUnsure(edit)) && areOpposed(edit, rival)),
  )
  const isTakenBack = (edit: AnswerEdit) => settled.some((rival) => areOpposed(edit, rival))
  return edits.map((edit) => {
    const grounds = groundsOf(edit, edits)
    if (grounds.some(isTakenBack)) return [edit, 'takenBack']
    return [edit, accepted.includes(edit) && !grounds.some(isMutual) ? 'agreed' : 'refused']
  })
}

/** Whether the other seat would change the reply. */
export function hasChanges(version: VersionState, slot: SeatSlot): boolean {
  return changesOf(version, slot).length > 0
}

/** Whether the author of a reply still has to say what it makes of a change in it. */
export function awaitsAuthor(version: VersionState, slot: SeatSlot): boolean {
  return changesOf(version, slot).some(({ word }) => word === undefined)
}

/** Whoever was not heard in time counts as unsure, but never said so. */
export function hasSpoken({ word }: AnswerEdit): boolean {
  return word !== undefined && (word.right !== 'unsure' || word.reason !== '')
}

/** What the author's own check held against the claims that a change of its reply rests on. */
export function objectionsTo(
  version: VersionState,
  slot: SeatSlot,
  { ownClaimIds = [] }: AnswerEdit,
): CheckFinding[] {
  const check = version.crossChecks[slot]
  if (check === undefined) return []
  return allFindings(check).filter(
    ({ targetClaimId, verdict }) => ISSUE_VERDICTS.has(verdict) && ownClaimIds.includes(targetClaimId),
  )
}

/** A seat's objection to what it has accepted since. */
export type Reversal = {
  readonly slot: SeatSlot
  readonly objection: CheckFinding
  /** The change of its own reply that it agreed to. */
  readonly edit: AnswerEdit
}

/** What a seat had called incorrect, and accepted when it was asked to think again. Each comes once. */
export function reversalsOf(version: VersionState): Reversal[] {
  const reversals = SEAT_SLOTS.flatMap((slot) =>
    editsThatAre('agreed', version, slot).flatMap((edit) =>
      objectionsTo(version, slot, edit)
        .filter(({ verdict }) => verdict === 'incorrect')
        .map((objection) => ({ slot, objection, edit })),
    ),
  )
  return reversals.filter(
    ({ objection, edit }, place) =>
      reversals.findIndex((each) => each.objection === objection || each.edit === edit) === place,
  )
}

/**
 * The changes that say otherwise in the sentence that the reply begins with. Another figure alone does not: it can stand
 * beside the old one.
 */
export function openingChanges(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return atOpening(
    version,
    slot,
    changesOf(version, slot),
    (old, fresh) => !(isFigure(old) && isFigure(fresh)),
  )
}

/**
 * Whether the author has come round to the other seat's view: it agreed to another word or figure in the sentence that its
 * reply begins with, or else, unless it keeps that sentence, to what it had called incorrect.
 */
export function givesWay(version: VersionState, slot: SeatSlot): boolean {
  if (atOpening(version, slot, editsThatAre('agreed', version, slot)).length > 0) return true
  const refused = editsThatAre('refused', version, slot)
  const keepsOpening = openingChanges(version, slot).some((edit) => refused.includes(edit))
  return !keepsOpening && reversalsOf(version).some((each) => each.slot === slot)
}

export function writtenSummary({ initial }: VersionState, slot: SeatSlot): Summary {
  const answer = initial[slot]
  return answer === undefined ? { lead: '', points: [] } : summaryOf(answer)
}

/** None before both checks are in: a change that the next moment takes back would only confuse. */
function changesOf({ checked, crossChecks }: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return (checked !== null && crossChecks[otherSlot(slot)]?.edits) || []
}

/** What follows from a change that its author refused is refused too. */
function isAccepted(edit: AnswerEdit, edits: readonly AnswerEdit[]): boolean {
  return groundsOf(edit, edits).every(({ word }) => word?.right === 'text')
}

function isUnsure(edit: AnswerEdit): boolean {
  return edit.word?.right === 'unsure' && hasSpoken(edit)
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

function namesGround({ ownClaimIds = [] }: AnswerEdit): boolean {
  return ownClaimIds.length > 0
}

function meet(ids: readonly string[] = [], others: readonly string[] = []): boolean {
  return ids.some((id) => others.includes(id))
}

/** For a requested text, which has no claims to name: whether the one would write what the other takes out. */
function turnsBack(edit: AnswerEdit, rival: AnswerEdit): boolean {
  if (namesGround(edit) || namesGround(rival)) return false
  const { start, end, fresh } = cutDown(edit.passage, edit.text)
  const old = edit.passage.slice(start, end)
  return old !== '' && fresh !== '' && rival.text.includes(old) && rival.passage.includes(fresh)
}

function atOpening<Edit extends AnswerEdit>(
  version: VersionState,
  slot: SeatSlot,
  edits: readonly Edit[],
  counts: (old: string, fresh: string) => boolean = () => true,
): Edit[] {
  const summary = writtenSummary(version, slot)
  const opening = OPENING.exec(summary.lead)?.[0] ?? ''
  // To find a place takes a look at the whole text, so it is not looked for where the passage cannot begin there.
  const near = lettersIn(summary.lead.slice(0, opening.length + NEAR))
  const nearby = edits.filter(({ passage }) => near.includes(lettersIn(passage.slice(0, NEAR)).slice(0, 8)))
  const sheets = nearby.length === 0 ? [] : textsOf(summary).map(sheetOf)
  return nearby.filter((edit) => {
    const place = placeFor(sheets, edit)
    const isThere = place !== null && place.sheet === sheets[0] && place.start < opening.length
    return isThere && !place.isAddition && counts(summary.lead.slice(place.start, place.end), place.fresh)
  })
}

const NEAR = 80

function lettersIn(text: string): string {
  return text.replace(/[^\p{L}\p{N}]/gu, '')
}

/** The point of a decimal ends no sentence. */
const OPENING = /^\s*(?:.*?(?:[.!?][*_"”')\]]*(?=\s|$)|[。！？])|.*)/
