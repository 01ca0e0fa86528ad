/** Sets the places of words apart that stand in a text more than once. */
import { splitSentences } from '../basics/sentences'
import { sumOf } from '../basics/sum-of'
import { placesOf } from './passages'
import { type Change, type Placed, placesFor, versionsOf, wordsStartOf } from './placing'
import type { Sheet } from './sheet'

/** Whoever needs more letters than these to tell the places apart is asked about none of them. */
const LONGEST = 500

/**
 * Where the passage stands in several places, the change for each of them, with as many of the sentences around it as stand
 * there only once; else the change as it is.
 */
export function inEachPlace(sheets: readonly Sheet[], change: Change): readonly Change[] {
  const places = placesFor(sheets, change)
  const apart = sheets.flatMap((sheet) => {
    const here = places.filter((place) => place.sheet === sheet)
    const starts = here.map(({ whole }) => whole.start)
    const bounds = here.length > 0 ? boundsIn(sheet.text, starts) : []
    return here.flatMap((place) => setApart(sheets, bounds, place) ?? [])
  })
  // With one of them left out, the text would say both.
  const areAll = apart.length > 1 && apart.length === places.length
  return areAll ? apart.map((each, nth) => ({ ...each, nth })) : [change]
}

function setApart(sheets: readonly Sheet[], bounds: readonly number[], place: Placed): Change | null {
  const { start, whole } = place
  const { text } = place.sheet
  let first = bounds.findLastIndex((at) => at <= whole.start)
  let last = bounds.findIndex((at) => at >= whole.end && at > start)
  for (;;) {
    const [begin = 0, end = text.length] = [bounds[first], bounds[last]]
    // What makes a line an item says nothing about the change, unless it goes too.
    const from = Math.min(start, Math.max(begin, wordsStartOf(text, begin)))
    const words = text.slice(from, end).trim()
    if (sumOf(sheets, (each) => placesOf(words, each.text).length) === 1) {
      const [passage, fresh] = versionsOf(place, { start: from, end })
      return { passage: passage.trim(), text: fresh.trim() }
    }
    if (words.length > LONGEST) return null
    // What a step belongs to stands before it.
    if (first > 0) first -= 1
    else if (last < bounds.length - 1) last += 1
    else return null
  }
}

/** Between the sentences, and before each further place in one of them. */
function boundsIn(text: string, starts: readonly number[]): readonly number[] {
  const bounds = [0]
  let end = 0
  for (const sentence of splitSentences(text)) {
    const begin = end
    end += sentence.length
    const [, ...further] = starts.filter((at) => begin <= at && at < end)
    bounds.push(...further, end)
  }
  return bounds
}
