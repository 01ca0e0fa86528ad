/**
 * Finds quotes in a text. Both come from models and may be made to be confused with each other, so the search is
 * bounded far above any honest reply; what lies beyond a bound counts as not found.
 */

const SEARCH_LIMITS = Object.freeze({
  textChars: 200_000,
  quotes: 100,
  /** The built-in search is quick for a short pattern in any text, and can take quadratic time for a long one. */
  openingChars: 24,
  /** Places at which the opening of one quote is followed up. */
  places: 16,
})

/** Those of the quotes that stand in the text, character for character. */
export function quotesWithin(text: string, quotes: ReadonlySet<string>): Set<string> {
  const searched = text.slice(0, SEARCH_LIMITS.textChars)
  return new Set([...quotes].slice(0, SEARCH_LIMITS.quotes).filter((quote) => standsIn(searched, quote)))
}

function standsIn(text: string, quote: string): boolean {
  const opening = quote.slice(0, SEARCH_LIMITS.openingChars)
  let at = text.indexOf(opening)
  for (let tried = 0; at !== -1 && tried < SEARCH_LIMITS.places; tried += 1) {
    if (text.slice(at, at + quote.length) === quote) return true
    at = text.indexOf(opening, at + 1)
  }
  return false
}
