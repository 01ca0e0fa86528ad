/** Where the changes of a reply belong in its text, and how those that both AIs agree on are made there. */
import type { Changes } from '../../../markdown/changes'
import { differenceOf } from '../../../markdown/difference'
import { areFigures } from '../../../markdown/figures'
import { beginsSentence, type Placed, placesFor } from '../../../markdown/placing'
import type { Sheet } from '../../../markdown/sheet'
import type { EditKind, ShownEdit } from '../../../question/checks'
import { withoutLinks } from '../../../web-addresses'
import type { JudgedEdit } from '../changes/upheld'
import type { PlacedEdit } from './disputed-places'

/** Both AIs agree, and the reply says so. */
export const IN_TEXT: ReadonlySet<EditKind> = new Set(['corrected', 'added'])

export type PlacedWords = Pick<Placed, 'sheet' | 'start' | 'end'>

type AgreedEdit = { readonly edit: JudgedEdit; readonly places: readonly Placed[] }

export type EnteredEdit = PlacedEdit & Pick<ShownEdit, 'kind'>

/**
 * Finds the places of each change. Where the old words stand several times and the change fits them all, it has several
 * places.
 * - Disputed changes come in the order in which they are read, once for each place. Those without a place come last.
 * - Of the agreed changes, those with a single place come first: what an AI says of one place is more exact than what it says
 *   of all.
 */
export function placedEdits(judged: readonly JudgedEdit[], sheets: readonly Sheet[]) {
  const placed = judged.map((edit) => {
    // An address that only one AI names may be a trap.
    const text = edit.isAgreed ? edit.text : withoutLinks(edit.text)
    return { edit, places: placesFor(sheets, { ...edit, text }, edit.word?.fitsEverywhere) }
  })
  const disputed = placed.flatMap(({ edit, places }): readonly PlacedEdit[] => {
    if (edit.isAgreed) return []
    // Each place gets a change of its own, since places are told apart by that.
    const [first = null, ...further] = places
    return [{ edit, place: first }, ...further.map((place) => ({ edit: { ...edit }, place }))]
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

/**
 * Makes the agreed changes in the text. `isTold`: a change that can't be made is given a place all the same, so that a line
 * there can tell of it.
 */
export function enterAgreed(
  agreed: readonly AgreedEdit[],
  sheets: readonly Sheet[],
  changes: Changes,
  isTold: boolean,
): readonly EnteredEdit[] {
  // Both AIs may put the same right. What is needless beside another change is made last, and only where that one isn't.
  const twinOf = (each: AgreedEdit) => agreed.find((other) => isNeedlessBeside(each, other))
  const needless = agreed.filter(twinOf)
  const needed = agreed.filter((each) => !needless.includes(each))
  const made = new Map<string, Placed>()
  // An author's addition goes on from its old words. If those are replaced, it would go on from the wrong ones, unless it is
  // a sentence of its own.
  const isAdrift = (own: AgreedEdit) =>
    agreed.some(({ edit, places }) => {
      const isBehind = own.places.some(
        ({ isAddition, sheet, whole, start, fresh }) =>
          isAddition &&
          !(beginsSentence(sheet.text, start) || /^[.!?。！？]/.test(fresh)) &&
          places.some((place) => overlap({ sheet, ...whole }, withLetterBefore(place))),
      )
      if (edit.isOwn || !isBehind) return false
      const { gone, fresh } = differenceOf(edit)
      return gone !== '' && !areFigures([gone, fresh])
    })
  return [...needed, ...needless].flatMap((each): readonly EnteredEdit[] => {
    const { edit, places } = each
    const twin = twinOf(each)
    const madeAt = twin && made.get(twin.edit.id)
    // The user is told of it below the reply, and can judge whether it still holds.
    if (edit.isOwn && !madeAt && isAdrift(each)) return [{ edit, place: null, kind: 'unplaced' }]
    // Where its twin is made, a needless change is made in the other places alone. A place that some other change has put right
    // by then is not told again, and the user is warned once.
    const left = madeAt ? placesLeft(each, twin).filter((place) => !changes.has(place)) : places
    const placed = left.filter((place) => changes.enter(place))
    const [first] = placed
    const told = madeAt && twin.edit.news ? { ...edit, news: null } : edit
    if (madeAt && first === undefined) {
      const { passage, text } = twin.edit
      // The other AI's change stays in the list, with the words that are read, since its objection ends with it.
      return edit.isOwn && !told.news
        ? []
        : [{ edit: { ...told, passage, text }, place: madeAt, kind: kindAt(madeAt) }]
    }
    if (first === undefined) {
      const [place = null] = places.length === 0 && isTold ? placesFor(sheets, edit, true) : []
      return [{ edit, place, kind: 'unplaced' }]
    }
    made.set(edit.id, first)
    return placed.map((place, at) => {
      const id = `${edit.id}.${at}`
      return {
        edit: at === 0 ? told : { ...told, id, matter: id },
        place,
        kind: kindAt(place),
      }
    })
  })
}

/**
 * Whether its proposer calls the change needless beside the other one. If each AI says so of its own, the one that changes fewer
 * words is needless: an AI may think of the dose alone, and not of a step or a limit that only its own change has.
 */
function isNeedlessBeside(one: AgreedEdit, other: AgreedEdit): boolean {
  if (one.edit.twin !== other.edit.id) return false
  // The same mistake in other words, as "one full syringe" behind "5 ml", would stay.
  const isElsewhere = placesLeft(one, other).length === one.places.length
  if (isElsewhere && differenceOf(one.edit).gone !== '') return false
  const more = lengthOf(one.edit) - lengthOf(other.edit)
  return other.edit.twin !== one.edit.id || more < 0 || (more === 0 && one.edit.isOwn === true)
}

/** The places in which the other change leaves the mistake that this one puts right. What is only added is read but once. */
function placesLeft({ edit, places }: AgreedEdit, { places: its }: AgreedEdit): readonly Placed[] {
  if (differenceOf(edit).gone === '') return []
  return places.filter(
    (place) => !its.some((each) => overlap(withLetterBefore(place), withLetterBefore(each))),
  )
}

function lengthOf(edit: JudgedEdit): number {
  const { gone, fresh } = differenceOf(edit)
  return gone.length + fresh.length
}

function kindAt(place: Placed): EditKind {
  return place.isAddition ? 'added' : 'corrected'
}

/** A word that is only put in, such as "not", changes the word before it. */
function withLetterBefore({ sheet, start, end }: PlacedWords): PlacedWords {
  return { sheet, start: start === end ? start - 1 : start, end }
}

export function overlap(one: PlacedWords, other: PlacedWords): boolean {
  return one.sheet === other.sheet && one.start < other.end && other.start < one.end
}
