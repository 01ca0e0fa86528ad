import { expect, test } from 'vitest'
import { DEEP_BUDGET, hardCapOf, QUICK_BUDGET, SINGLE_BUDGET } from './budget'

test.each([
  ['its own shorter cap', { ...DEEP_BUDGET, hardCapMs: 60_000 }, 60_000],
  ['never more than its tier', { ...DEEP_BUDGET, hardCapMs: 3_600_000 }, 1_800_000],
  ['the tier where its own is no length', { ...QUICK_BUDGET, hardCapMs: Number.NaN }, 300_000],
  ['the tier where its own is zero', { ...SINGLE_BUDGET, hardCapMs: 0 }, 300_000],
])('a window lasts as long as %s', (_name, budget, expected) => {
  expect(hardCapOf(budget)).toBe(expected)
})
