/** Sets the places of words apart that stand in a text more than once. */
import { splitSentences } from '../basics/sentences'
import { sumOf } from '../basics/sum-of'
import { placesOf } from './passages'
import { type Change, type Placed, placesFor } from './placing'
import type { Sheet } from './sheet'

/** Words that stand in more places than these say nothing by themselves. */
const PLACES_MAX = 4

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
  const { sheet, changed, start } = place
  const { text } = sheet
  const bounds = boundsIn(
    text,
    places.flatMap((each) => (each.sheet === sheet ? each.whole.start : [])),
  )
  let first = bounds.findLastIndex((at) => at <= place.whole.start)
  let last = bounds.findIndex((at) => at >= place.whole.end && at > start)
  const words = () => text.slice(bounds[first], bounds[last]).trim()
  while (sumOf(sheets, (each) => placesOf(words(), each.text).length) > 1) {
    if (last < bounds.length - 1) last += 1
    else if (first > 0) first -= 1
    else return null
  }
  const moved = changed.text.length - text.length
  return { passage: words(), text: changed.text.slice(bounds[first], (bounds[last] ?? 0) + moved).trim() }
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
