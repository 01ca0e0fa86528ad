/**
 * What the checks change in a reply. A change of the other seat's enters the text when its author agrees; else that version
 * stands there with which nobody comes to harm, and the other view in a small line under it.
 */
import { Changes } from '../../../markdown/changes'
import { withDoubts } from '../../../markdown/doubt-lines'
import { inSentence } from '../../../markdown/in-sentence'
import { type Placed, placesFor } from '../../../markdown/placing'
import { type Sheet, sheetOf } from '../../../markdown/sheet'
import type { Summary } from '../../../question/answer/first-answer'
import type { EditKind, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { withoutLinks } from '../../../web-addresses'
import { claimById } from '../../claim-ids'
import { textsOf } from '../../summaries'
import { writtenIn } from '../../written-in'
import { differenceOf, says } from '../changes/difference'
import { areAllHeard, isInBeginning, writtenSummary } from '../changes/proposed'
import { type JudgedEdit, matterOf, upheldEdits } from '../changes/second-thoughts'
import { type DisputedPlace, disputedPlaces, type PlacedEdit, type Voices, voicesOn } from './disputed-places'
import { viewsOn, wishedWords } from './doubt-words'

/** The author agreed, and the reply says so. */
export const IN_TEXT: ReadonlySet<EditKind> = new Set(['corrected', 'added'])

/** In these the two seats say different things. */
export const DIFFERING: ReadonlySet<EditKind> = new Set(['open', 'careful', 'below'])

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
  if (judged.length === 0) return { summary: { lead, points }, edits: [] }
  const texts = textsOf({ lead, points })
  const isChinese = writtenIn(texts.join('\n')) === 'zh'
  const sheets = texts.map(sheetOf)
  const changes = new Changes()
  const { agreed, refused } = placedEdits(judged, sheets)
  // An agreed change goes before a dispute in the same place.
  const entered = enterAgreed(agreed, sheets, changes, voices !== null)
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
        says(differenceOf(edit).gone, differenceOf(own.edit).gone) &&
        own.places.some((place) => places.some((other) => overlap(other, place))),
    )
  return agreed.flatMap((each): readonly EnteredEdit[] => {
    const { edit, places } = each
    if (edit.isOwn && isTaken(each)) return []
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

/**
 * Where words are wrong that stand for something else too, all of them stay, and a line says so wherever they do, unless another
 * change has put right the very ones that are meant.
 */
function stillSaid(entered: readonly EnteredEdit[], sheets: readonly Sheet[]): readonly DisputedPlace[] {
  const made = entered.flatMap(({ place, kind }) => (place && kind !== 'unplaced' ? place : []))
  const isPutRight = (place: Placed) => made.some((other) => overlap(other, place))
  return entered.flatMap(({ edit, place, kind }) => {
    const places = kind === 'unplaced' && place ? placesFor(sheets, edit, true) : []
    if (places.some(isPutRight)) return []
    return places.map((each) => ({ edit, place: each, matter: edit, kind: 'below', told: 'view' }) as const)
  })
}

function overlap(one: Placed, other: Placed): boolean {
  return one.sheet === other.sheet && one.start < other.end && other.start < one.end
}

/**
 * The seat whose answer the other one would rather give, where only one of them says so of the other's. It compared the two
 * with all its changes in them: where the opposite comes about, its word no longer counts.
 */
export function preferredSlot(version: VersionState): SeatSlot | null {
  const yields = (slot: SeatSlot) => version.crossChecks[slot]?.better === 'other'
  if (yields('A') === yields('B')) return null
  const preferred = yields('A') ? 'B' : 'A'
  return isOutdated(version, preferred) ? null : preferred
}

/** Whether the preferred answer stays as it was, and the other one is put right; also as long as that may still happen. */
function isOutdated(version: VersionState, preferred: SeatSlot): boolean {
  const own = essentialChanges(version, otherSlot(preferred))
  const others = essentialChanges(version, preferred)
  if (!areAllHeard(version)) return own.length > 0 && others.length > 0
  const isSure = own.every(({ word }) => word?.right !== 'unsure')
  return isSure && own.some(({ isAgreed }) => isAgreed) && others.some(({ isAgreed }) => !isAgreed)
}

/** Those of claims on which the answer stands or falls: a price put right makes no answer the better one. */
function essentialChanges(version: VersionState, slot: SeatSlot): readonly JudgedEdit[] {
  return upheldEdits(version, slot).filter(
    ({ isOwn, claimIds = [] }) => !isOwn && claimIds.some((id) => claimById(version, id)?.essential),
  )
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
