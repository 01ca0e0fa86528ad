/** How many tokens a model takes in, and the parts of them that a question's materials may use. */
import { SEAT_VENDORS } from '../../shared/seats/vendors'
import { modelRecordsOf } from './vendor-apis'

const DEFAULT_CONTEXT_WINDOW_TOKENS = 200_000
const MATERIAL_WINDOW_SHARE = 0.4
const PICTURE_WINDOW_SHARE = 0.15

/** Only the models whose window differs from the default. */
const SEAT_MODEL_CONTEXT_WINDOW: ReadonlyMap<string, number> = new Map(
  SEAT_VENDORS.flatMap(modelRecordsOf).flatMap(([id, { contextWindow }]) =>
    contextWindow === null ? [] : [[id, contextWindow]],
  ),
)

/** The model's own window; null for a model that is not listed. */
export function seatContextWindow(model: string): number | null {
  return SEAT_MODEL_CONTEXT_WINDOW.get(model) ?? null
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
