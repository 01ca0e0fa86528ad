/*
 * Pins the arithmetic of lines and raises with a default line of 2 dollars, including fractional,
 * negative and unusable input.
 */
import { expect, test } from 'vitest'
import { nextLineAbove, raisedLineUsd, raisesReaching, userLineBase } from './spend-line'

test('lines rise by the base, in cents, up to 1,000 dollars', () => {
  expect([0, 1, 2, 2.9, -1].map((raises) => raisedLineUsd(2.5, raises))).toEqual([2.5, 5, 7.5, 7.5, 2.5])
  expect([1, 2].map((raises) => raisedLineUsd(0, raises))).toEqual([2, 4])
  // Unrounded, 0.1 + 0.1 + 0.1 gives 0.30000000000000004, which `toBe` would reject.
  expect(raisedLineUsd(0.1, 2)).toBe(0.3)
  expect(raisedLineUsd(999, 1)).toBe(1_000)
})

test('the line that is offered lies above what was spent', () => {
  expect(nextLineAbove(2.5, 1, 7.1)).toBe(7.5)
  // Spending exactly the line counts as reaching it.
  expect(nextLineAbove(2.5, 1, 7.5)).toBe(10)
  expect(nextLineAbove(2.5, 0, 5_000)).toBe(1_000)
})

test('the raises that reach a line lead to it', () => {
  expect(raisesReaching(2.5, 7.5)).toBe(2)
  expect(raisesReaching(2.5, 2)).toBe(0)
  // 400 rises to 800, then stops at 1,000.
  expect(raisesReaching(400, 5_000)).toBe(2)
})

test.each([
  [undefined, 2],
  [0, 0],
  [1_000, 1_000],
  [1_001, 2],
  [Number.NaN, 2],
])('a user line of %s counts as %s', (line, base) => {
  expect(userLineBase(line === undefined ? {} : { usdLineFor: () => line }, 'openai')).toBe(base)
})
