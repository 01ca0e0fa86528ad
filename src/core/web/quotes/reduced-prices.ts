/**
 * A shop strikes its old price and sets the new one right behind it. A quote of both gives the offer as it is, also
 * without the marks of struck words. Any other struck words must not be quoted as if they were valid.
 */
import type { Steps } from '../../tasks/steps'

const CURRENCY = String.raw`(?:[a-z]{0,2}\p{Sc}|(?:eur|euros?|usd|gbp|chf|kr)(?!\p{L})|[元円원])`
const AMOUNT = String.raw`\d{1,9}(?:[.,' ]\d{3})*(?:[.,](?:\d\d|-))?(?!\d)`
const PRICE = String.raw`(?:${CURRENCY} ?${AMOUNT}|${AMOUNT} ?${CURRENCY}|\d{1,9}[.,]\d\d(?!\d))`
/** Room for "now only" in any language, but for no other figure and no other sentence. */
const RIGHT_BEHIND = String.raw`[^\d.;!?~]{0,16}?`

const HAS_PRICE = new RegExp(PRICE, 'iu')
const NEW_PRICE = new RegExp(RIGHT_BEHIND + PRICE, 'iuy')
const STRUCK = /~~([^~]{1,80})~~/g

/** The quote with the marks that the page has around old prices. Both are folded. */
export function* withStruckPrices(quote: string, page: string): Steps<string> {
  let marked = quote
  if (!HAS_PRICE.test(quote)) return marked
  const tried = new Set<string>()
  for (const [struck, words = ''] of page.matchAll(STRUCK)) {
    yield
    if (!quote.includes(words) || tried.has(struck) || !HAS_PRICE.test(words)) continue
    tried.add(struck)
    const isSpaced = page.includes(`${struck} `)
    for (let at = marked.indexOf(words); at !== -1; at = marked.indexOf(words, at + struck.length)) {
      const end = at + words.length
      NEW_PRICE.lastIndex = end
      // "149 €" stands in "1.149 €", too.
      if (!NEW_PRICE.test(marked) || /[\d.,]/.test(marked.charAt(at - 1))) continue
      marked = marked.slice(0, at) + struck + (isSpaced ? marked.slice(end) : marked.slice(end).trimStart())
    }
  }
  return marked
}
