/**
 * What the checks change in a reply. A change of the other seat's enters the text when its author agrees; else that version
 * stands there with which nobody comes to harm, and the other view in a small line under it.
 */
import { Changes } from '../../../markdown/changes'
import { differenceOf, says, timesIn } from '../../../markdown/difference'
import { withDoubts } from '../../../markdown/doubt-lines'
import { areFigures } from '../../../markdown/figures'
import { inSentence } from '../../../markdown/in-sentence'
import { beginsSentence, type Placed, placesFor, spansOf } from '../../../markdown/placing'
import { plainWords, type Sheet, sheetOf } from '../../../markdown/sheet'
import type { Summary } from '../../../question/answer/first-answer'
import type { EditKind, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { withoutLinks } from '../../../web-addresses'
import { textsOf } from '../../summaries'
import { writtenIn } from '../../written-in'
import { areAllHeard, changesIn, isInBeginning, writtenSummary } from '../changes/proposed'
import { remembered } from '../changes/remembered'
import { type JudgedEdit, leftInOwn, matterOf, upheldEdits } from '../changes/second-thoughts'
import { type DisputedPlace, disputedPlaces, type PlacedEdit, type Voices, voicesOn } from './disputed-places'
import { viewsOn, wishedWords } from './doubt-words'

/** The author agreed, and the reply says so. */
export const IN_TEXT: ReadonlySet<EditKind> = new Set(['corrected', 'added'])

/** In these the two seats say different things. */
export const DIFFERING: ReadonlySet<EditKind> = new Set(['open', 'careful', 'below'])

type PlacedWords = Pick<Placed, 'sheet' | 'start' | 'end'>

type AgreedEdit = { readonly edit: JudgedEdit; readonly places: readonly Placed[] }

type EnteredEdit = PlacedEdit & Pick<ShownEdit, 'kind'>

/** A reply as the user reads it, and what the check did to it. */
export type EditedReply = { readonly summary: Summary; readonly edits: readonly ShownEdit[] }

/**
 * With what its author agreed to and, with the seats' names, what stays in dispute. Beside an opposite reply that is only a
 * further matter in which the author's words could do harm: the other reply tells the rest.
 */
export function editedReply(
  version: VersionState,
  slot: SeatSlot,
  voices: Voices | null,
  isBesideOther = false,
): EditedReply {
  const { lead, points } = writtenSummary(version, slot)
  const judged = upheldEdits(version, slot)
  const texts = textsOf({ lead, points })
  const isChinese = writtenIn(texts.join('\n')) === 'zh'
  const sheets = texts.map(sheetOf)
  const changes = new Changes()
  const { agreed, refused } = placedEdits(judged, sheets)
  // An agreed change goes before a dispute in the same place.
  const made = enterAgreed(agreed, sheets, changes, voices !== null)
  const entered = [...made, ...forgottenIn(version, slot, made, sheets)]
  const beginning = judged.filter((edit) => isInBeginning(version, slot, edit))
  const opposed = new Set(beginning.map((edit) => matterOf(edit, judged)))
  const isTold = ({ edit }: PlacedEdit) =>
    !isBesideOther || (edit.word?.isRisky === true && !opposed.has(matterOf(edit, judged)))
  const toldElsewhere = refused.filter((each) => !isTold(each))
  const disputed = [
    ...disputedPlaces(judged, refused.filter(isTold), voices, isChinese, changes),
    ...disputedPlaces(judged, toldElsewhere, null, isChinese, changes),
  ]
  const shown = new Map([...entered, ...disputed].map((each) => [each.edit, shownEdit(slot, each)]))
  const edits = [...new Set([...judged, ...shown.keys()])].flatMap((edit) => shown.get(edit) ?? [])

  const reasons = new Set<string>()
  const doubts = [...disputed, ...stillSaid(entered, sheets)].flatMap((dispute) => {
    const { place, told } = dispute
    const edit = shown.get(dispute.edit)
    if (!voices || !place || !edit || !told) return []
    // What hangs on a fault has the same reason, which is told once.
    const { reason, word } = dispute.matter
    const isKnown = dispute.kind === 'open' && reasons.has(reason) && !word?.isTextRisky
    reasons.add(reason)
    const view = isKnown ? { ...dispute, told: 'words' as const } : dispute
    // Which of its places is meant, only the reason tells.
    const { around: _, ...bare } = edit
    const words = wishedWords(edit.kind === 'unplaced' ? bare : edit, edits)
    const lines = viewsOn(version, words, view, voicesOn(edit, voices), isChinese)
    const text = sheets.indexOf(place.sheet)
    // What is said of a heading stands under the text below it.
    const isHeading = text % 2 === 1
    return { text: text + Number(isHeading), at: isHeading ? 0 : changes.placeOf(place), lines }
  })
  const [first = '', ...others] = sheets.map((sheet, index) =>
    withDoubts(
      changes.textOf(sheet),
      doubts.filter(({ text }) => text === index),
    ),
  )
  const pointAt = (index: number) => ({ heading: others[2 * index] ?? '', text: others[2 * index + 1] ?? '' })
  return { summary: { lead: first, points: points.map((_, index) => pointAt(index)) }, edits }
}

/** `isTold`: what has no one place is told wherever its words stand. */
function enterAgreed(
  agreed: readonly AgreedEdit[],
  sheets: readonly Sheet[],
  changes: Changes,
  isTold: boolean,
): readonly EnteredEdit[] {
  // What both put right is told once, in the words of the other seat.
  const isTaken = (own: AgreedEdit) =>
    agreed.some(
      ({ edit, places }) =>
        !edit.isOwn &&
        isAbout(differenceOf(edit).gone, differenceOf(own.edit).gone) &&
        own.places.some((place) => places.some((other) => overlap(other, place))),
    )
  // What an author adds behind words of its own would say something else behind other ones, unless it is a sentence.
  const isAdrift = (own: AgreedEdit) =>
    agreed.some(({ edit, places }) => {
      const { gone, fresh } = differenceOf(edit)
      if (edit.isOwn || gone === '' || areFigures([gone, fresh])) return false
      return own.places.some(
        ({ isAddition, sheet, whole, start, fresh: added }) =>
          isAddition &&
          !(beginsSentence(sheet.text, start) || /^[.!?。！？]/.test(added)) &&
          places.some((place) => overlap({ sheet, ...whole }, withLetterBefore(place))),
      )
    })
  return agreed.flatMap((each): readonly EnteredEdit[] => {
    const { edit, places } = each
    if (edit.isOwn && isTaken(each)) return []
    // A warning is told below the reply all the same.
    if (edit.isOwn && isAdrift(each)) return isWarning(edit) ? [{ edit, place: null, kind: 'unplaced' }] : []
    const placed = places.filter((place) => changes.enter(place))
    if (placed.length === 0) {
      const [place = null] = places.length === 0 && isTold ? placesFor(sheets, edit, true) : []
      return [{ edit, place, kind: 'unplaced' }]
    }
    return placed.map((place, at) => ({
      edit: at === 0 ? edit : { ...edit },
      place,
      kind: place.isAddition ? 'added' : 'corrected',
    }))
  })
}

/** Whether nothing else than these words goes with the sentence around them: another figure in it would. */
function isAbout(words: string, gone: string): boolean {
  return says(words, gone) || (says(gone, words) && !/\p{N}/u.test(gone.replace(words, '')))
}

/** Whether the reply still says in the end what both know to be wrong, and the other one has it right. */
export function keepsMistake(version: VersionState, slot: SeatSlot, isHarmful = false): boolean {
  const timesInOther = agreedReply(version, otherSlot(slot)).times
  return agreedReply(version, slot).left.some((edit) => {
    if (isHarmful && !edit.isRisky) return false
    const { passage, text } = edit
    const { gone, fresh } = differenceOf({ passage: withoutMarks(passage), text: withoutMarks(text) })
    return fresh === '' ? timesInOther(gone) === 0 : timesInOther(fresh) > 0
  })
}

/** How often words stand in the reply with all in it that both accept, and what of that is not in it. */
const agreedReply = remembered((version, slot) => {
  const sheets = textsOf(writtenSummary(version, slot)).map(sheetOf)
  const changes = new Changes()
  const judged = upheldEdits(version, slot)
  const accepted = judged.map((edit) =>
    !edit.isAgreed && isAccepted(edit) ? { ...edit, isAgreed: true } : edit,
  )
  const made = enterAgreed(placedEdits(accepted, sheets).agreed, sheets, changes, false)
  const stuck = made.filter(
    ({ edit, kind }) =>
      kind === 'unplaced' && judged.includes(edit) && isLeft(spansOf(sheets, edit.passage), made),
  )
  return {
    times: timesIn(sheets.map((sheet) => withoutMarks(changes.textOf(sheet))).join('\n')),
    left: [...stuck, ...forgottenIn(version, slot, made, sheets)].map(({ edit }) => edit),
  }
})

function withoutMarks(text: string): string {
  return plainWords(sheetOf(text))
}

function isWarning({ isRisky, news, word }: JudgedEdit): boolean {
  return isRisky === true || word?.isRisky === true || Boolean(news)
}

/** Whoever stands by the old words may still say that only they could do harm. */
function isAccepted({ isAgreed, word }: JudgedEdit): boolean {
  return isAgreed || (word?.isRisky === true && !word.isTextRisky)
}

/** Whoever puts the other reply right may name the same mistake in its own, and forget it there. */
function forgottenIn(
  version: VersionState,
  slot: SeatSlot,
  made: readonly EnteredEdit[],
  sheets: readonly Sheet[],
): readonly EnteredEdit[] {
  const disputed = upheldEdits(version, slot).filter((edit) => edit.isOwn && !edit.isAgreed)
  const named = leftInOwn(upheldEdits(version, otherSlot(slot)), disputed)
  return named.flatMap(({ ownPassage: passage = '', ...edit }, at) => {
    const isNamedBefore = named
      .slice(0, at)
      .some((other) => other.ownPassage === passage && differenceOf(other).fresh === differenceOf(edit).fresh)
    if (!passage || isNamedBefore) return []
    const whole = spansOf(sheets, passage)
    // Something else may change in a sentence that is named for a figure.
    const inWhole = spansOf(sheets, differenceOf(edit).gone).filter((span) =>
      whole.some(({ sheet, start, end }) => sheet === span.sheet && start <= span.start && span.end <= end),
    )
    if (!isLeft(inWhole.length > 0 ? inWhole : whole, made)) return []
    const own = { ...edit, passage, isOwn: true, claimIds: [], ownClaimIds: [] }
    const [place = null] = placesFor(sheets, own, true)
    return { edit: own, place, kind: edit.isAgreed ? 'unplaced' : 'open' }
  })
}

/** Whether the words stand there, and no other change has put them right. */
function isLeft(places: readonly PlacedWords[], entered: readonly EnteredEdit[]): boolean {
  const taken = entered.flatMap(({ place, kind }) => (place && IN_TEXT.has(kind) ? place : []))
  return places.length > 0 && !places.some((place) => taken.some((other) => overlap(other, place)))
}

/**
 * Where words are wrong that stand for something else too, all of them stay, and a line says so wherever they do, unless another
 * change has put right the very ones that are meant.
 */
function stillSaid(entered: readonly EnteredEdit[], sheets: readonly Sheet[]): readonly DisputedPlace[] {
  return entered.flatMap(({ edit, place, kind }) => {
    if (IN_TEXT.has(kind) || place === null || !isLeft(spansOf(sheets, edit.passage), entered)) return []
    const places = placesFor(sheets, edit, true)
    return places.map((each) => ({ edit, place: each, matter: edit, kind: 'below', told: 'view' }) as const)
  })
}

/** A word that only goes in, such as "not", is about the one before it. */
function withLetterBefore({ sheet, start, end }: PlacedWords): PlacedWords {
  return { sheet, start: start === end ? start - 1 : start, end }
}

function overlap(one: PlacedWords, other: PlacedWords): boolean {
  return one.sheet === other.sheet && one.start < other.end && other.start < one.end
}

/**
 * The seat whose answer the other one would rather give, where only one of them says so of the other's. As long as both may
 * still be put right, neither can know.
 */
export function preferredSlot(version: VersionState): SeatSlot | null {
  const areBothOpen = SEAT_SLOTS.every((slot) => changesIn(version, slot).length > 0)
  if (areBothOpen && !areAllHeard(version)) return null
  const yields = (slot: SeatSlot) => version.crossChecks[slot]?.better === 'other'
  if (yields('A') === yields('B')) return null
  return yields('A') ? 'B' : 'A'
}

/**
 * Those in dispute in the order in which they are read, without a place last. In each further place of its words a change
 * is one of its own there, and follows from the first. Of those agreed to, the ones of a single place go first: what is said
 * of that alone is more than what is said of all.
 */
function placedEdits(judged: readonly JudgedEdit[], sheets: readonly Sheet[]) {
  const placed = judged.map((edit, at) => {
    // One model alone leads nobody to a page.
    const text = edit.isAgreed ? edit.text : withoutLinks(edit.text)
    return { edit, at, places: placesFor(sheets, { ...edit, text }, edit.word?.fitsEverywhere) }
  })
  const disputed = placed.flatMap(({ edit, at, places }): readonly PlacedEdit[] => {
    if (edit.isAgreed) return []
    const { word } = edit
    const again = () => ({ ...edit, ...(word && { word: { ...word, follows: word.follows ?? at } }) })
    const [first = null, ...further] = places
    return [{ edit, place: first }, ...further.map((place) => ({ edit: again(), place }))]
  })
  const textAt = ({ place }: PlacedEdit) => (place ? sheets.indexOf(place.sheet) : sheets.length)
  const startAt = ({ place }: PlacedEdit) => place?.start ?? 0
  return {
    agreed: placed
      .filter(({ edit }) => edit.isAgreed)
      .sort((one, other) => Number(one.places.length > 1) - Number(other.places.length > 1)),
    refused: disputed.sort((one, other) => textAt(one) - textAt(other) || startAt(one) - startAt(other)),
  }
}

function shownEdit(
  slot: SeatSlot,
  { edit: { isAgreed: _, ...edit }, place, kind }: PlacedEdit & Pick<ShownEdit, 'kind'>,
): ShownEdit {
  return { ...edit, ...(place && inSentence(place)), slot, kind }
}
