/*
 * Checks both token budgets for listed models and for ids without a window.
 */
import { expect, test } from 'vitest'
import { seatMaterialBudgetTokens, seatPictureBudgetTokens } from './context-window'

// A plain object would find an inherited member under constructor; the Map finds none, so 200,000
// gives 80,000 and 30,000.
test.each([
  ['', 80_000, 30_000],
  ['deepseek-flash', 51_200, 19_200],
  ['MiniMax-M2', 81_920, 30_720],
  ['MiniMax-M3', 400_000, 150_000],
  ['constructor', 80_000, 30_000],
])('the model %j takes %i tokens of text and %i of pictures', (model, text, pictures) => {
  expect(seatMaterialBudgetTokens(model)).toBe(text)
  expect(seatPictureBudgetTokens(model)).toBe(pictures)
})
