/*
 * Pins which of a claim's scope and uncertainty become notes: equal ones once, and blanks, bare
 * identifiers or the claim's own words not at all.
 */
import { expect, it } from 'vitest'
import { claimExtras } from './claim-notes'

it.each([
  ['In winter', 'May vary', ['In winter', 'May vary']],
  ['In winter', 'In winter', ['In winter']],
  [' not_applicable ', '', []],
  ['older homes', 'low', ['low']],
])('notes the scope %j and the uncertainty %j as %j', (scope, uncertainty, extras) => {
  expect(claimExtras({ text: 'It works in older homes.', scope, uncertainty })).toEqual(extras)
})
