/** Where the changes of a reply belong in its text, and which of those enter it that both AIs agree on. */
import type { Changes } from '../../../markdown/changes'
import { differenceOf, says } from '../../../markdown/difference'
import { areFigures } from '../../../markdown/figures'
import { beginsSentence, type Placed, placesFor } from '../../../markdown/placing'
import type { Sheet } from '../../../markdown/sheet'
import type { EditKind, ShownEdit } from '../../../question/checks'
import { withoutLinks } from '../../../web-addresses'
import type { JudgedEdit } from '../changes/upheld'
import type { PlacedEdit } from './disputed-places'

/** The author agreed, and the reply says so. */
export const IN_TEXT: ReadonlySet<EditKind> = new Set(['corrected', 'added'])

export type PlacedWords = Pick<Placed, 'sheet' | 'start' | 'end'>

type AgreedEdit = { readonly edit: JudgedEdit; readonly places: readonly Placed[] }

export type EnteredEdit = PlacedEdit & Pick<ShownEdit, 'kind'>

/**
 * Those in dispute in the order in which they are read, without a place last. In each further place of its words a change
 * is one of its own there, and follows from the first. Of those agreed to, the ones of a single place go first: what is said
 * of that alone is more than what is said of all.
 */
export function placedEdits(judged: readonly JudgedEdit[], sheets: readonly Sheet[]) {
  const placed = judged.map((edit) => {
    // One model alone leads nobody to a page.
    const text = edit.isAgreed ? edit.text : withoutLinks(edit.text)
    return { edit, places: placesFor(sheets, { ...edit, text }, edit.word?.fitsEverywhere) }
  })
  const disputed = placed.flatMap(({ edit, places }): readonly PlacedEdit[] => {
    if (edit.isAgreed) return []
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

/** `isTold`: what has no one place is told wherever its words stand. */
export function enterAgreed(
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
        own.places.some((place) => places.some((other) => overlap(other, place))) &&
        isAbout(differenceOf(edit).gone, differenceOf(own.edit).gone),
    )
  // What an author adds behind words of its own would say something else behind other ones, unless it is a sentence.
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
  return agreed.flatMap((each): readonly EnteredEdit[] => {
    const { edit, places } = each
    if (edit.isOwn && isTaken(each)) return []
    // Whether it still holds there, its reader can tell.
    if (edit.isOwn && isAdrift(each)) return [{ edit, place: null, kind: 'unplaced' }]
    const placed = places.filter((place) => changes.enter(place))
    if (placed.length === 0) {
      const [place = null] = places.length === 0 && isTold ? placesFor(sheets, edit, true) : []
      return [{ edit, place, kind: 'unplaced' }]
    }
    return placed.map((place, at) => {
      const id = `${edit.id}.${at}`
      return {
        edit: at === 0 ? edit : { ...edit, id, matter: id },
        place,
        kind: place.isAddition ? 'added' : 'corrected',
      }
    })
  })
}

/** Whether nothing else than these words goes with the sentence around them: another figure in it would. */
function isAbout(words: string, gone: string): boolean {
  return says(words, gone) || (says(gone, words) && !/\p{N}/u.test(gone.replace(words, '')))
}

/** A word that only goes in, such as "not", is about the one before it. */
function withLetterBefore({ sheet, start, end }: PlacedWords): PlacedWords {
  return { sheet, start: start === end ? start - 1 : start, end }
}

export function overlap(one: PlacedWords, other: PlacedWords): boolean {
  return one.sheet === other.sheet && one.start < other.end && other.start < one.end
}
