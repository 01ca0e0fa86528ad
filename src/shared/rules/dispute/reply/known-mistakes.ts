/** Mistakes that stay in a reply though an AI knows them: they can't be corrected there, or nobody has thought of it. */
import { Changes } from '../../../markdown/changes'
import { differenceOf, timesIn } from '../../../markdown/difference'
import { placesFor, spansOf } from '../../../markdown/placing'
import { plainWords, type Sheet, sheetOf } from '../../../markdown/sheet'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { textsOf } from '../../summaries'
import { editsThatAre } from '../changes/fates'
import { isCareful, isOnlyNewHarmful } from '../changes/harm'
import { writtenSummary } from '../changes/proposed'
import { remembered } from '../changes/remembered'
import { sharedButUncorrected, upheldEdits } from '../changes/upheld'
import {
  type EnteredEdit,
  enterAgreed,
  IN_TEXT,
  overlap,
  type PlacedWords,
  placedEdits,
} from './agreed-changes'
import type { DisputedPlace } from './disputed-places'

/** The mistakes that stay in this reply, though both AIs know them and the other reply doesn't make them. */
export function mistakesOnlyHere(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const timesInOther = agreedReply(version, otherSlot(slot)).times
  return agreedReply(version, slot).left.filter(({ passage, text }) => {
    const { gone, fresh } = differenceOf({ passage: withoutMarks(passage), text: withoutMarks(text) })
    return fresh === '' ? timesInOther(gone) === 0 : timesInOther(fresh) > 0
  })
}

/**
 * The reply with all corrections that both AIs accept, and with the careful words of its disputes: how often words stand in
 * it, and which mistakes are left.
 */
const agreedReply = remembered((version, slot) => {
  const sheets = textsOf(writtenSummary(version, slot)).map(sheetOf)
  const changes = new Changes()
  const judged = upheldEdits(version, slot)
  const accepted = judged.map((edit) =>
    !edit.isAgreed && isCareful(edit) ? { ...edit, isAgreed: true } : edit,
  )
  const made = enterAgreed(placedEdits(accepted, sheets).agreed, sheets, changes, false)
  const stuck = made.filter(
    ({ edit, kind }) =>
      kind === 'unplaced' && judged.includes(edit) && isLeft(spansOf(sheets, edit.passage), made),
  )
  const times = timesIn(sheets.map((sheet) => withoutMarks(changes.textOf(sheet))).join('\n'))
  // The same words may stand there rightly for something else, beside those that are right.
  const isStillSaid = ({ passage, text }: AnswerEdit) => times(passage) > 0 && times(text) === 0
  const known = [...stuck, ...forgottenMistakes(version, slot, made, sheets)].map(({ edit }) => edit)
  return {
    times,
    left: [...known, ...wordsGivenUp(version, slot).filter(isStillSaid)],
  }
})

/** What this author would have written in the other reply too, and has taken back, as changes of its own reply. */
function wordsGivenUp(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return editsThatAre('takenBack', version, otherSlot(slot)).flatMap((edit) => {
    const { gone, fresh } = differenceOf(edit)
    const isRisky = edit.word?.isTextRisky === true
    return gone !== '' && fresh !== '' ? { ...edit, passage: fresh, text: gone, isRisky } : []
  })
}

function withoutMarks(text: string): string {
  return plainWords(sheetOf(text))
}

/**
 * An AI that corrects the other reply says where its own makes the same mistake (`ownPassage`), but may forget to correct it
 * there. These are the mistakes that it has forgotten in this reply, as changes of it.
 */
export function forgottenMistakes(
  version: VersionState,
  slot: SeatSlot,
  made: readonly EnteredEdit[],
  sheets: readonly Sheet[],
): readonly EnteredEdit[] {
  const disputed = upheldEdits(version, slot).filter((edit) => edit.isOwn && !edit.isAgreed)
  const named = sharedButUncorrected(upheldEdits(version, otherSlot(slot)), disputed)
  return named.flatMap(({ ownPassage: passage = '', ...edit }, at) => {
    const isNamedBefore = named
      .slice(0, at)
      .some((other) => other.ownPassage === passage && differenceOf(other).fresh === differenceOf(edit).fresh)
    if (!passage || isNamedBefore) return []
    const whole = spansOf(sheets, passage)
    // The AI may name a whole sentence for a figure in it. Another change of that sentence doesn't put the figure right.
    const inWhole = spansOf(sheets, differenceOf(edit).gone).filter((span) =>
      whole.some(({ sheet, start, end }) => sheet === span.sheet && start <= span.start && span.end <= end),
    )
    if (!isLeft(inWhole.length > 0 ? inWhole : whole, made)) return []
    const own = { ...edit, passage, isOwn: true, claimIds: [], ownClaimIds: [] }
    const [place = null] = placesFor(sheets, own, true)
    return { edit: own, place, kind: edit.isAgreed ? 'unplaced' : 'open' }
  })
}

/** Whether the words stand in the reply, and no change that was made has replaced them. */
function isLeft(places: readonly PlacedWords[], entered: readonly EnteredEdit[]): boolean {
  const taken = entered.flatMap(({ place, kind }) => (place && IN_TEXT.has(kind) ? place : []))
  return places.length > 0 && !places.some((place) => taken.some((other) => overlap(other, place)))
}

/**
 * Agreed corrections that can't be made, because the same words are right elsewhere in the text ("5 ml" of water beside "5
 * ml" of the drug). All of them stay, and a small line under each place names the mistake.
 */
export function linesOnStuckMistakes(
  entered: readonly EnteredEdit[],
  sheets: readonly Sheet[],
): readonly DisputedPlace[] {
  return entered.flatMap(({ edit, place, kind }) => {
    if (IN_TEXT.has(kind) || place === null || isOnlyNewHarmful(edit)) return []
    if (!isLeft(spansOf(sheets, edit.passage), entered)) return []
    const places = placesFor(sheets, edit, true)
    return places.map((each) => ({ edit, place: each, matter: edit, kind: 'below', told: 'view' }) as const)
  })
}
