/** Whether the words that a reply puts in the seats' mouths stand in what the seats wrote. */
import { foldSpace } from '../../../../shared/basics/fold-space'
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { inLinkTarget } from '../../../../shared/web-addresses'
import { quotesWithin } from '../text/quote-search'
import { HAN } from '../text/user-text'
import type { SeatTexts } from './synthesis-context'

export type SeatQuote = { readonly slot: SeatSlot; readonly quote: string }

/** Marks of Markdown and cites, which a seat that copies a passage often leaves out. No run is searched twice. */
const MARKS = new RegExp(String.raw`[*_\`~#>|]+| ?\[[SM]\d+\]|\]\(${inLinkTarget()}*\)|\[`, 'g')

/**
 * Looks for all the quotes at once, white space and marks of Markdown aside. What it gives back answers for each of
 * them whether it stands in its seat's text.
 */
export function locateQuotes(quotes: readonly SeatQuote[], texts: SeatTexts): (quote: SeatQuote) => boolean {
  const located = new Map(
    SEAT_SLOTS.map((slot) => {
      const ofSeat = quotes.filter((quote) => quote.slot === slot).map(({ quote }) => words(quote))
      return [slot, quotesWithin(words(texts[slot] ?? ''), new Set(ofSeat))]
    }),
  )
  return ({ slot, quote }) => located.get(slot)?.has(words(quote)) === true
}

function words(text: string): string {
  return foldSpace(foldSpace(text).replace(MARKS, ''))
}

/** Whether a quote is long enough to show that a seat proposed an item. */
export function carriesAnItem(quote: string): boolean {
  return hasLength(quote, 12, 5)
}

/** Whether a quote is long enough to show a seat's stance. */
export function carriesAStance(quote: string): boolean {
  return hasLength(quote, 8, 4)
}

/** Lengths are code points. A Han character says as much as a short word. */
function hasLength(quote: string, least: number, leastWithHan: number): boolean {
  const folded = words(quote)
  return [...folded].length >= (HAN.test(folded) ? leastWithHan : least)
}
