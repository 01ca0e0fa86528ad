/** How many tokens a model takes in, and the parts of them that a question's materials may use. */
import { ownValue } from '../../../shared/basics/own-value'

const DEFAULT_CONTEXT_WINDOW_TOKENS = 200_000
const MATERIAL_WINDOW_SHARE = 0.4
const PICTURE_WINDOW_SHARE = 0.15

/** Only the models whose window differs from the default. */
const SEAT_MODEL_CONTEXT_WINDOW: Readonly<Record<string, number>> = Object.freeze({
  'deepseek-v4-pro': 128_000,
  'deepseek-flash': 128_000,
  'MiniMax-M3.1-Flash-Preview': 1_000_000,
  'MiniMax-M3': 1_000_000,
  'MiniMax-M2.7': 204_800,
  'MiniMax-M2.7-highspeed': 204_800,
  'MiniMax-M2.5': 204_800,
  'MiniMax-M2.1': 204_800,
  'MiniMax-M2': 204_800,
})

/** The model's own window; null for a model that is not listed. */
export function seatContextWindow(model: string): number | null {
  return ownValue(SEAT_MODEL_CONTEXT_WINDOW, model) ?? null
}

export function seatMaterialBudgetTokens(model: string): number {
  return windowShare(model, MATERIAL_WINDOW_SHARE)
}

export function seatPictureBudgetTokens(model: string): number {
  return windowShare(model, PICTURE_WINDOW_SHARE)
}

function windowShare(model: string, share: number): number {
  return Math.floor((seatContextWindow(model) ?? DEFAULT_CONTEXT_WINDOW_TOKENS) * share)
}
