/** What is read in the places of a reply that stay in dispute, and what the small line under their paragraph tells. */
import { besidePassage } from '../../../markdown/beside'
import type { Changes } from '../../../markdown/changes'
import { lineOf, lineStartOf, type Placed, wordsStartOf } from '../../../markdown/placing'
import type { EditKind } from '../../../question/checks'
import { withoutAddresses } from '../../../web-addresses'
import { isOnlyNewHarmful } from '../changes/harm'
import { matterOf } from '../changes/matters'
import type { JudgedEdit } from '../changes/upheld'

/** A change with its place in the reply. */
export type PlacedEdit = { readonly edit: JudgedEdit; readonly place: Placed | null }

/** What the two AIs are called beside their words. */
export type Speakers = {
  readonly author: string
  readonly reviewer: string
  /** Of the source that an address leads to, or that has this id. */
  readonly idOf: (name: string) => string | null
}

/** An author that corrects itself speaks for the new words, and the other AI for the old ones. */
export function speakersOn({ isOwn }: Pick<JudgedEdit, 'isOwn'>, voices: Speakers): Speakers {
  return isOwn ? { ...voices, author: voices.reviewer, reviewer: voices.author } : voices
}

/**
 * What the small line tells:
 * - `view`: the other AI's version, with its reason. That is told once for each matter, where it is read first.
 * - `words`: only its version, for a further step that it would change as a whole.
 */
type Told = 'view' | 'words'

export type DisputedPlace = PlacedEdit & {
  /** The change that its matter starts from. */
  readonly matter: JudgedEdit
  readonly kind: Extract<EditKind, 'open' | 'careful' | 'below'>
  /** In the line under its paragraph, if there is one for it. */
  readonly told: Told | null
}

/**
 * Decides for each disputed place which version is read (`kind`), and makes that change in the text. The first place of a
 * matter decides for the later ones. `edits` are all changes of the reply, `placed` the disputed ones in the order in which
 * they are read. Without the names of the AIs all of them are told below the reply.
 */
export function disputedPlaces(
  edits: readonly JudgedEdit[],
  placed: readonly PlacedEdit[],
  voices: Speakers | null,
  isChinese: boolean,
  changes: Changes,
): readonly DisputedPlace[] {
  /** The first place of each matter in the text, whether or not a line tells of it. */
  const firsts = new Map<JudgedEdit, Placed>()
  /** Matters of which the old words are read in one place. Their further places keep the old words too. */
  const kept = new Set<JudgedEdit>()

  return placed.map(({ edit, place }, at) => {
    // An AI may change the same words twice, once alone and once with the words around them. That is told once.
    const isRepeated = placed
      .slice(0, at)
      .some((other) => place && other.place && areSame(place, other.place))
    const matter = matterOf(edit, edits)
    const first = firsts.get(matter)
    const { isRisky = false, isTextRisky = false } = matter.word ?? {}
    // If both versions could do harm, neither is the careful one.
    const isCareful = isRisky && !isTextRisky && !kept.has(matter)
    const speakers = voices && speakersOn(edit, voices)
    const canEnter = place !== null && speakers !== null && isFit(place, speakers.author)
    const disputed = { edit, place, matter }
    if (canEnter && isCareful && changes.enter(place)) {
      if (first === undefined) firsts.set(matter, place)
      return { ...disputed, kind: 'careful', told: first === undefined ? 'view' : null }
    }
    // Where another change has taken the place, the old words are not read either.
    if (place && !first && !(canEnter && isCareful)) kept.add(matter)
    // It has no place, and nothing in the text tells of its matter yet, or its own words are the careful ones.
    const lacksPlace = place === null && (!first || isCareful)
    // The new words don't contradict the old ones: they go on from them, or only number an item otherwise.
    const contradictsNothing = place !== null && !isCareful && (place.isAddition || onlyCounts(place))
    if (speakers === null || lacksPlace || contradictsNothing)
      return { ...disputed, kind: 'below', told: null }
    if (place === null) return { ...disputed, kind: 'open', told: null }
    const isUpheld = edit.held !== 'passage'
    const beside = canEnter && !isTextRisky && isUpheld && besidePassage(place, speakers.reviewer, isChinese)
    if (beside && changes.enter(place, beside)) return { ...disputed, kind: 'open', told: null }
    if (first === undefined) firsts.set(matter, place)
    // Here the old words are the careful ones. A line would only say them again, or talk the user out of them.
    if (isRepeated || isOnlyNewHarmful(matter)) return { ...disputed, kind: 'open', told: null }
    const isOwnStep = first && (isCareful || (!isTextRisky && isWholeStep(place, first)))
    return { ...disputed, kind: 'open', told: first === undefined ? 'view' : isOwnStep ? 'words' : null }
  })
}

function areSame(one: Placed, other: Placed): boolean {
  const isThere = one.sheet === other.sheet && one.start === other.start && one.end === other.end
  return isThere && one.fresh === other.fresh
}

/** Whether nothing but the number of an item changes. */
function onlyCounts({ sheet: { text }, start, end }: Placed): boolean {
  return start < end && end <= wordsStartOf(text, start)
}

/** New words with a tag, a character reference or a link may show something else than they say. */
const HIDES = /<[/!?a-z]|&#?\w+;|\]\(/i

/**
 * Whether one AI's words may stand in the other's text. They must not name the author as if it spoke, lead the user to
 * another page, or change the number of cells in a table's row.
 */
function isFit({ sheet, start, end, fresh }: Placed, author: string): boolean {
  const bars = (words: string) => words.split('|').length
  const gone = sheet.text.slice(start, end)
  const isPlain = !fresh.includes(author) && !HIDES.test(fresh) && withoutAddresses(fresh) === fresh
  return isPlain && bars(gone) === bars(fresh)
}

/** Whether the change is in another line than the first one of its matter, and replaces more than half of it. */
function isWholeStep({ sheet, start, end }: Placed, first: Placed): boolean {
  const line = lineStartOf(sheet.text, start)
  const isSameLine = first.sheet === sheet && lineStartOf(sheet.text, first.start) === line
  return !isSameLine && 2 * (end - start) > lineOf(sheet.text, line).length
}
