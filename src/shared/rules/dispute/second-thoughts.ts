/**
 * What becomes of the changes that each seat proposes for the other's reply once the authors have thought again. Each matter
 * stands for itself: an objection ends only where its author gives up what it rests on, or where that very thing is put
 * right. Where both give way to each other, or one does to another that is not sure itself, it counts as if neither had.
 */
import { splitSentences } from '../../basics/sentences'
import type { Summary } from '../../question/answer/first-answer'
import type { AnswerEdit, CheckFinding } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../question/vocabulary'
import { claimById } from '../claim-ids'
import { summaryOf, textsOf } from '../summaries'
import { allFindings, ISSUE_VERDICTS, refutes } from './check-verdicts'
import {
  changedClauses,
  type Difference,
  differenceOf,
  says,
  timesIn,
  turnsRound,
  undoEachOther,
  wordsIn,
} from './difference'

/** `takenBack`: whoever proposed it has given up what it rests on. */
type Fate = 'agreed' | 'refused' | 'takenBack'

export type JudgedEdit = AnswerEdit & { readonly isAgreed: boolean }

/** The changes in a seat's reply that the other one still stands by, and whether the reply's author has agreed. */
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
  return upheld.map(([edit, fate]) => {
    const isAgreed = fate === 'agreed'
    if (edit.word === undefined) return { ...edit, isAgreed }
    const { right, follows } = edit.word
    // Whoever gave way in vain is told as what it is: not sure.
    const shown = right === 'text' && !isAgreed && isDecided ? 'unsure' : right
    // Neither version is the careful one where both could do harm.
    const harm = isTextRisky(edit) && { isRisky: false, isTextRisky: true }
    return { ...edit, word: { ...edit.word, right: shown, follows: newPlace(follows), ...harm }, isAgreed }
  })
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

/** Tells for each matter of a change whether one of these changes of the other reply is about it. */
function oppositionIn(version: VersionState, isAbout = areOne) {
  const matters = mattersIn(version)
  return (edit: AnswerEdit, by: readonly AnswerEdit[]): readonly boolean[] => {
    const others = by.flatMap((each) => matters.get(each) ?? [])
    return (matters.get(edit) ?? []).map((matter) => others.some((other) => isAbout(version, matter, other)))
  }
}

/** One thing that a change says otherwise. */
type Matter = Difference &
  Required<Pick<AnswerEdit, 'claimIds' | 'ownClaimIds'>> & {
    readonly isOpening: boolean
    /** The words that go say something else in the same reply too. */
    readonly isRepeated: boolean
  }

function mattersIn(version: VersionState): ReadonlyMap<AnswerEdit, readonly Matter[]> {
  /** A change may name claims for several things: those that say this clause, else its words, if any do. */
  const saying = (clause: string, words: string, ids: readonly string[] = []) => {
    const textOf = (id: string) => claimById(version, id)?.text ?? ''
    const inFull = ids.filter((id) => says(wordsIn(textOf(id)), wordsIn(clause)))
    const found = inFull.length > 0 ? inFull : ids.filter((id) => says(textOf(id), words))
    return found.length > 0 ? found : ids
  }
  const entries = SEAT_SLOTS.flatMap((slot) => {
    const opening = openingChanges(version, slot)
    const reply = textsOf(writtenSummary(version, slot)).join('\n')
    return changesOf(version, slot).map((edit) => {
      const isOpening = opening.includes(edit)
      const matters = changedClauses(edit).map((clause) => {
        const { gone, fresh } = differenceOf(clause)
        return {
          gone,
          fresh,
          claimIds: saying(clause.passage, gone, edit.claimIds),
          ownClaimIds: saying(clause.text, fresh, edit.ownClaimIds),
          isOpening,
          isRepeated: timesIn(reply, gone) > 1,
        }
      })
      return [edit, matters] as const
    })
  })
  return new Map(entries)
}

/**
 * Whether the second change puts right what the first one, of the other reply, is about. Their claims decide that. Where
 * these don't tell, both turn their reply round, or the one would write what the other takes out.
 */
function areOne(version: VersionState, one: Matter, other: Matter): boolean {
  // Whoever lets something be added has not given up its own words.
  if (other.gone === '') return false
  if (restsOn(version, one, other) || restsOn(version, other, one)) return true
  if (areApart(one, other) || other.isRepeated) return false
  return (one.isOpening && other.isOpening) || undoEachOther(one, other)
}

/** Whether it would alter what the objection rests on, rather than itself rest on the disputed claim. */
function altersGround(version: VersionState, objection: Matter, other: Matter): boolean {
  return sharedClaims(objection, other)?.length !== 0 && areOne(version, objection, other)
}

/** Whether the claims that they name are never the same ones. */
function areApart(one: Matter, other: Matter): boolean {
  const shared = [sharedClaims(one, other), sharedClaims(other, one)].filter((ids) => ids !== null)
  return shared.length > 0 && shared.flat().length === 0
}

/** The claims that the one rests on and the other puts right; null where one of them names none. */
function sharedClaims({ ownClaimIds }: Matter, { claimIds }: Matter): readonly string[] | null {
  if (ownClaimIds.length === 0 || claimIds.length === 0) return null
  return ownClaimIds.filter((id) => claimIds.includes(id))
}

/** Ids are no proof: a claim may say two things, and the new words be the one that stays as it is. */
function restsOn(version: VersionState, one: Matter, other: Matter): boolean {
  const { gone } = other
  if (gone === '') return false
  return (sharedClaims(one, other) ?? []).some((id) => {
    const { text = '' } = claimById(version, id) ?? {}
    const rest = text.toLowerCase().replace(gone.toLowerCase(), ' ')
    return !says(text, gone) || !says(rest, one.fresh)
  })
}

/** Whether the author of a reply still has to say what it makes of a change in it. */
export function awaitsAuthor(version: VersionState, slot: SeatSlot): boolean {
  return changesOf(version, slot).some(({ word }) => word === undefined)
}

/** Whether both authors have spoken of every change in their replies. */
export function areAllHeard(version: VersionState): boolean {
  return !SEAT_SLOTS.some((slot) => awaitsAuthor(version, slot))
}

/** Whoever was not heard in time counts as unsure, but never said so. */
export function hasSpoken({ word }: Pick<AnswerEdit, 'word'>): boolean {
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

/** The changes that turn the reply round from its first word on. */
export function openingChanges(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const { lead } = writtenSummary(version, slot)
  return changesOf(version, slot).filter((edit) => turnsRound(lead, edit))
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

/** Whether the change is one of the sentence with which the reply begins, and perhaps of those behind it. */
export function isInBeginning(version: VersionState, slot: SeatSlot, { passage }: AnswerEdit): boolean {
  const [first = ''] = splitSentences(writtenSummary(version, slot).lead)
  const [beginning, words] = [wordsIn(first), wordsIn(passage)]
  return says(beginning, words) || says(words, beginning)
}

export function writtenSummary({ initial }: VersionState, slot: SeatSlot): Summary {
  const answer = initial[slot]
  return answer === undefined ? { lead: '', points: [] } : summaryOf(answer)
}

/**
 * What the other seat would change in the reply. None before both checks are in: a change that the next moment takes back
 * would only confuse.
 */
export function changesOf({ checked, crossChecks }: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return (checked !== null && crossChecks[otherSlot(slot)]?.edits) || []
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
 * For each change the refused one that it goes back to if it is refused, else itself: with that one the matter ends. Where
 * each follows from the other, the author refused at least one of them for itself.
 */
export function mattersOf<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isRefused: (edit: Edit) => boolean,
): ReadonlyMap<Edit, Edit> {
  const matterOf = (edit: Edit): Edit => {
    const passed: Edit[] = []
    let next: Edit | undefined = edit
    while (next && isRefused(next)) {
      if (passed.includes(next))
        return edits.find((each) => passed.includes(each) && each.word?.right !== 'text') ?? edit
      passed.push(next)
      next = edits[next.word?.follows ?? -1]
    }
    return passed.at(-1) ?? edit
  }
  return new Map(edits.map((edit) => [edit, matterOf(edit)]))
}
