/*
 * Checks `quotesWithin` against plain `includes` on small random texts, then on large inputs built
 * to make a search slow.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../../../../test/support/mangle'
import { quotesWithin } from './quote-search'

test('finds exactly the quotes that stand in the text', () => {
  const random = seededRandom(3)
  // Three characters and short lengths make chance matches frequent; quotes stay under 8
  // characters, so no search bound cuts in.
  const word = (longest: number) =>
    Array.from({ length: random() * longest }, () => 'ab\0'.charAt(random() * 3)).join('')
  let found = 0
  for (let run = 0; run < 300; run++) {
    const text = word(60)
    const quotes = new Set(Array.from({ length: 12 }, () => word(8)))
    const expected = [...quotes].filter((quote) => text.includes(quote))
    expect([...quotesWithin(text, quotes)]).toEqual(expected)
    found += expected.length
  }
  // Guards against runs that agree merely because nothing was found.
  expect(found).toBeGreaterThan(500)
})

test('takes no longer for quotes that nearly match everywhere', () => {
  const text = 'a'.repeat(300_000)
  // The second quote's opening fits nearly everywhere, so only the limit on places ends its
  // search.
  const long = new Set([`b${'a'.repeat(90_000)}`, `${'a'.repeat(90_000)}b${'a'.repeat(300)}`])
  const many = new Set(Array.from({ length: 5_000 }, (_, index) => `${'a'.repeat(24)}${index}`))
  // An unbounded search would compare thousands of millions of characters.
  expect(quotesWithin(text, long).size + quotesWithin(text, many).size).toBe(0)
})
