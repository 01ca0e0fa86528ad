/**
 * Prices for models that the program found at their vendor and that no price is listed for: more than any listed
 * model costs, so that the spend line holds sooner rather than later.
 */
import { keysOf } from '../../shared/basics/tables'
import { VENDORS } from '../../shared/seats/vendors'
import { VENDOR_APIS } from '../vendors/vendor-apis'
import { isSnapshotOf, type PricedTokens, TOKENS_PER_PRICE } from './listed-price'

/** US dollars for 1,000,000 tokens. */
const UNLISTED_MODEL_CEILING = Object.freeze({ input: 60, output: 270 })

/** The vendors that are asked for new models. */
export const CEILING_VENDORS = keysOf(VENDORS).filter((vendor) => VENDOR_APIS[vendor].modelList !== null)

/** Of the whole process. Nothing is ever removed: a model may have been used before its vendor dropped it. */
const ceilingPricedModels = new Map<string, Set<string>>()

/** Gives models a ceiling price until the program ends. Does nothing for a vendor that has no such prices. */
export function registerCeilingPricedModels(vendor: string, modelIds: readonly string[]): void {
  if (!CEILING_VENDORS.some((each) => each === vendor)) return
  const known = ceilingPricedModels.get(vendor) ?? new Set()
  ceilingPricedModels.set(vendor, known)
  for (const id of modelIds) if (id !== '') known.add(id)
}

export function ceilingPriced(vendor: string, modelId: string): boolean {
  const known = ceilingPricedModels.get(vendor)
  if (known === undefined) return false
  return known.has(modelId) || [...known].some((model) => isSnapshotOf(modelId, model))
}

/** Cache reads get no discount. */
export function ceilingCostUsd({ input, output, cacheWrite = 0 }: PricedTokens): number {
  const { input: inputRate, output: outputRate } = UNLISTED_MODEL_CEILING
  return ((input + cacheWrite) * inputRate + output * outputRate) / TOKENS_PER_PRICE
}
