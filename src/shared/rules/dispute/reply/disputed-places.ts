/**
 * What becomes of the places in a reply on which the two seats stay apart: what is read there, and what the small line under
 * its paragraph tells.
 */
import { besidePassage } from '../../../markdown/beside'
import type { Changes } from '../../../markdown/changes'
import { lineOf, lineStartOf, type Placed, wordsStartOf } from '../../../markdown/placing'
import type { EditKind } from '../../../question/checks'
import { withoutAddresses } from '../../../web-addresses'
import { areBothHarmful } from '../changes/harm'
import { matterOf } from '../changes/matters'
import type { JudgedEdit } from '../changes/upheld'

/** A change with its place in the reply. */
export type PlacedEdit = { readonly edit: JudgedEdit; readonly place: Placed | null }

/** What the seats are called beside their words. */
export type Voices = {
  readonly author: string
  readonly reviewer: string
  /** Of the source that an address leads to, or that has this id. */
  readonly idOf: (name: string) => string | null
}

/** Whoever corrects itself speaks for the new words, and the other one for the old ones. */
export function voicesOn({ isOwn }: Pick<JudgedEdit, 'isOwn'>, voices: Voices): Voices {
  return isOwn ? { ...voices, author: voices.reviewer, reviewer: voices.author } : voices
}

/**
 * - `view`: the other seat's view of a matter, told where that is read first.
 * - `words`: only its few words, for a further step that it would change as a whole.
 */
type Told = 'view' | 'words'

export type DisputedPlace = PlacedEdit & {
  /** With which its matter ends. */
  readonly matter: JudgedEdit
  readonly kind: Extract<EditKind, 'open' | 'careful' | 'below'>
  /** In the line under its paragraph, if there is one for it. */
  readonly told: Told | null
}

/**
 * Of all changes of a reply, `placed` are those in dispute, in the order in which they are read. Without the seats' names
 * all of them are told below.
 */
export function disputedPlaces(
  edits: readonly JudgedEdit[],
  placed: readonly PlacedEdit[],
  voices: Voices | null,
  isChinese: boolean,
  changes: Changes,
): readonly DisputedPlace[] {
  /** Where the view of a matter is told. */
  const firsts = new Map<JudgedEdit, Placed>()
  /** What follows fits the words that are read first. */
  const kept = new Set<JudgedEdit>()

  return placed.map(({ edit, place }, at) => {
    // Whoever changes the same words twice, once with those around them, is told once.
    const isTold = placed.slice(0, at).some((other) => place && other.place && areSame(place, other.place))
    const matter = matterOf(edit, edits)
    const first = firsts.get(matter)
    const { isRisky = false, isTextRisky = false } = matter.word ?? {}
    // Neither version is the careful one where both could do harm.
    const isCareful = isRisky && !isTextRisky && !kept.has(matter)
    const speakers = voices && voicesOn(edit, voices)
    const canEnter = place !== null && speakers !== null && isFit(place, speakers.author)
    const disputed = { edit, place, matter }
    if (canEnter && isCareful && changes.enter(place)) {
      if (first === undefined) firsts.set(matter, place)
      return { ...disputed, kind: 'careful', told: first === undefined ? 'view' : null }
    }
    // Where another change has taken the place, the old words are not read either.
    if (place && !first && !(canEnter && isCareful)) kept.add(matter)
    // Nothing in the text tells of its matter yet, or its own words are the careful ones.
    const lacksPlace = place === null && (!first || isCareful)
    // The old words say nothing else there: the new ones go on from them, or number an item otherwise.
    const contradictsNothing = place !== null && !isCareful && (place.isAddition || onlyCounts(place))
    if (speakers === null || lacksPlace || contradictsNothing)
      return { ...disputed, kind: 'below', told: null }
    if (place === null) return { ...disputed, kind: 'open', told: null }
    const beside = canEnter && !isTextRisky && besidePassage(place, speakers.reviewer, isChinese)
    if (beside && changes.enter(place, beside)) return { ...disputed, kind: 'open', told: null }
    if (first === undefined) firsts.set(matter, place)
    // Under the author's own careful version a line would only say it again, or talk the reader out of it.
    if (isTold || (isTextRisky && !areBothHarmful(matter))) return { ...disputed, kind: 'open', told: null }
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

/** What a tag or a character reference would draw, or where a link leads, nobody can tell. */
const HIDES = /<[/!?a-z]|&#?\w+;|\]\(/i

/** No word of the one may speak for the other, lead the reader elsewhere, or cost a row its cells. */
function isFit({ sheet, start, end, fresh }: Placed, author: string): boolean {
  const bars = (words: string) => words.split('|').length
  const gone = sheet.text.slice(start, end)
  const isPlain = !fresh.includes(author) && !HIDES.test(fresh) && withoutAddresses(fresh) === fresh
  return isPlain && bars(gone) === bars(fresh)
}

/** Whether another step than the first would say something else for the most part. */
function isWholeStep({ sheet, start, end }: Placed, first: Placed): boolean {
  const line = lineStartOf(sheet.text, start)
  const isSameLine = first.sheet === sheet && lineStartOf(sheet.text, first.start) === line
  return !isSameLine && 2 * (end - start) > lineOf(sheet.text, line).length
}
