/** Sets the places of words apart that stand in a text more than once. */
import { splitSentences } from '../basics/sentences'
import { sumOf } from '../basics/sum-of'
import { placesOf } from './passages'
import { type Change, type Placed, placesFor, wordsStartOf } from './placing'
import type { Sheet } from './sheet'

/** Words that stand in more places than these say nothing by themselves. */
const PLACES_MAX = 8

/**
 * Where the passage stands in several places, the change for each of them, with as many of the sentences around it as stand
 * there only once; else the change as it is.
 */
export function inEachPlace(sheets: readonly Sheet[], change: Change): readonly Change[] {
  const places = placesFor(sheets, change, PLACES_MAX)
  const apart = places.flatMap((place) => setApart(sheets, places, place) ?? [])
  // With one of them left out, the text would say both.
  return apart.length > 1 && apart.length === places.length ? apart : [change]
}

function setApart(sheets: readonly Sheet[], places: readonly Placed[], place: Placed): Change | null {
  const { sheet, changed, start, whole } = place
  const { text } = sheet
  const starts = places.flatMap((each) => (each.sheet === sheet ? each.whole.start : []))
  const bounds = boundsIn(text, starts)
  let first = bounds.findLastIndex((at) => at <= whole.start)
  let last = bounds.findIndex((at) => at >= whole.end && at > start)
  for (;;) {
    const [begin = 0, end = text.length] = [bounds[first], bounds[last]]
    // What makes a line an item says nothing about the change, unless it goes too.
    const from = Math.min(start, Math.max(begin, wordsStartOf(text, begin)))
    const passage = text.slice(from, end).trim()
    if (sumOf(sheets, (each) => placesOf(passage, each.text).length) === 1)
      return { passage, text: changed.text.slice(from, end + changed.text.length - text.length).trim() }
    if (last < bounds.length - 1) last += 1
    else if (first > 0) first -= 1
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
