/*
 * Pins when a writer's answer counts for an objection: the copied words must begin it in whole
 * words and figures, and where several answers fit, the longest copied beginning wins.
 */
import { expect, test } from 'vitest'
import { keptAmong } from './deep-answer'

const FEE = 'The fee is 50 €.'

test.each([
  ['the very objection', FEE, FEE],
  ['one that says more by now', `${FEE} The tariff of May says so.`, FEE],
  ['one copied with other signs', `${FEE} The tariff of May says so.`, '“The fee is 50 €”'],
  ['not one that begins with another figure', FEE, 'The fee is 5'],
  ['not one that goes on within the figure', 'The fee is 5.50 €.', 'The fee is 5'],
  ['not one without words', FEE, ' … '],
])('a writer answers %s', (name, objection, copied) => {
  const reason = 'It was waived.'
  const kept = keptAmong([objection], [{ objection: copied, reason }])
  // Rows named "not …" expect no answer; in the others the result carries the objection as it
  // stands now, not the words that the writer copied.
  expect(kept).toEqual(name.startsWith('not') ? [] : [{ objection, reason }])
})

test('of two objections that begin alike, each gets its own answer', () => {
  const items = [FEE, `${FEE} It rises in May.`]
  const given = items.map((objection, place) => ({ objection, reason: `Reason ${place}` }))
  expect(keptAmong(items, given)).toEqual(given)
})
