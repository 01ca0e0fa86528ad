/** Finds a model in the price table, and applies a listed price to the tokens of one turn. */
import { ownValue } from '../../shared/basics/own-value'
import type { ModelPrice, Rates } from '../vendors/vendor-api'
import { LISTED_PRICES_BY_VENDOR } from './price-table'

/** The tokens of one turn. */
export type PricedTokens = {
  /** Cache reads included. */
  readonly input: number
  readonly output: number
  readonly cached: number
  /** Absent when the vendor did not say what it wrote to its cache. */
  readonly cacheWrite?: number
}

export const TOKENS_PER_PRICE = 1_000_000

/** What follows a model id and "-" in the id of one of its dated snapshots. */
const SNAPSHOT_SUFFIX = /^\d{4}-?\d{2}-?\d{2}$/

export function isSnapshotOf(modelId: string, model: string): boolean {
  return modelId.startsWith(`${model}-`) && SNAPSHOT_SUFFIX.test(modelId.slice(model.length + 1))
}

/** Null for a model whose price is not listed. */
export function listedPrice(vendor: string, modelId: string): ModelPrice | null {
  const listed = Object.entries(ownValue(LISTED_PRICES_BY_VENDOR, vendor) ?? {}).find(
    ([model, { snapshotsOnly }]) =>
      modelId === model ||
      (snapshotsOnly === true ? isSnapshotOf(modelId, model) : modelId.startsWith(`${model}-`)),
  )
  return listed?.[1] ?? null
}

/** The rates in force for a prompt of that many tokens. */
export function priceTier(price: ModelPrice, promptTokens: number): Rates {
  const { longPrompt } = price
  return longPrompt !== undefined && promptTokens > longPrompt.aboveInputTokens ? longPrompt : price
}

export function costUsd(price: ModelPrice, tokens: PricedTokens): number {
  const cached = Math.min(tokens.cached, tokens.input)
  // Written tokens are not part of the input. Where they cost more, not knowing them must not hide spending.
  const dearer = (price.cacheWrite ?? 0) > price.input
  const written = tokens.cacheWrite ?? (dearer ? tokens.input - cached : 0)
  const rates = priceTier(price, tokens.input + written)
  return (
    ((tokens.input - cached) * rates.input +
      cached * rates.cachedInput +
      tokens.output * rates.output +
      written * (rates.cacheWrite ?? rates.input)) /
    TOKENS_PER_PRICE
  )
}
