/** What the vendors charge for their models. Data only; how it is read stands in listed-price.ts. */
import type { SeatVendor } from '../../shared/seats/seat-providers'

/** US dollars for 1,000,000 tokens. */
export type Rates = {
  readonly input: number
  readonly cachedInput: number
  readonly output: number
  /** Absent where the vendor does not sell cache writes. */
  readonly cacheWrite?: number
}

export type ModelPrice = Rates & {
  /** The rates of a turn whose prompt has more tokens than that. */
  readonly longPrompt?: Rates & { readonly aboveInputTokens: number }
  /** Whether the price holds, beside the model itself, only for its dated snapshots. */
  readonly snapshotsOnly?: boolean
}

/** By model id. The first that fits counts, so one that begins with another stands before it. */
type PriceList = Readonly<Record<string, ModelPrice>>

/** DeepSeek's. */
const LISTED_PRICES: PriceList = Object.freeze({
  'deepseek-v4-pro': { input: 1.32, cachedInput: 0.044, output: 3.96 },
  'deepseek-flash': { input: 0.3, cachedInput: 0.006, output: 1.2 },
})

export const LISTED_PRICES_BY_VENDOR: Readonly<Record<SeatVendor, PriceList>> = Object.freeze({
  deepseek: LISTED_PRICES,

  // The cache-write rate is the one for writes that are kept for an hour.
  anthropic: {
    'claude-fable-5-1': { input: 10, cachedInput: 0.25, output: 50, cacheWrite: 20, snapshotsOnly: true },
    'claude-opus-5-5': { input: 4, cachedInput: 0.2, output: 20, cacheWrite: 8, snapshotsOnly: true },
    'claude-sonnet-5-5': { input: 2, cachedInput: 0.1, output: 10, cacheWrite: 4, snapshotsOnly: true },
    'claude-haiku-5-5': {
      input: 0.1,
      cachedInput: 0.01,
      output: 0.5,
      cacheWrite: 0.2,
      longPrompt: { aboveInputTokens: 100_000, input: 0.5, cachedInput: 0.05, output: 2.5, cacheWrite: 1 },
      snapshotsOnly: true,
    },
  },

  // From GPT-5.6 on, writing to the cache costs a quarter more than reading.
  openai: {
    'gpt-6.1-sol': {
      input: 2,
      cachedInput: 0.1,
      output: 10,
      cacheWrite: 2.5,
      longPrompt: { aboveInputTokens: 272_000, input: 4, cachedInput: 0.2, output: 15, cacheWrite: 5 },
      snapshotsOnly: true,
    },
    'gpt-6-astra': {
      input: 10,
      cachedInput: 1,
      output: 50,
      cacheWrite: 12.5,
      longPrompt: { aboveInputTokens: 272_000, input: 20, cachedInput: 2, output: 75, cacheWrite: 25 },
      snapshotsOnly: true,
    },
    'gpt-6-sol': {
      input: 2,
      cachedInput: 0.2,
      output: 10,
      cacheWrite: 2.5,
      longPrompt: { aboveInputTokens: 272_000, input: 4, cachedInput: 0.4, output: 15, cacheWrite: 5 },
      snapshotsOnly: true,
    },
    'gpt-6-luna': {
      input: 0.1,
      cachedInput: 0.01,
      output: 0.5,
      cacheWrite: 0.125,
      longPrompt: {
        aboveInputTokens: 272_000,
        input: 0.2,
        cachedInput: 0.02,
        output: 0.75,
        cacheWrite: 0.25,
      },
      snapshotsOnly: true,
    },
    'gpt-5.6-sol': { input: 4, cachedInput: 0.4, output: 20, cacheWrite: 5 },
    'gpt-5.6-terra': { input: 2, cachedInput: 0.2, output: 12, cacheWrite: 2.5 },
    'gpt-5.6-luna': { input: 0.2, cachedInput: 0.02, output: 1.2, cacheWrite: 0.25 },
    'gpt-5.3-codex': { input: 1.75, cachedInput: 0.175, output: 14 },
    'gpt-5.5': {
      input: 5,
      cachedInput: 0.5,
      output: 30,
      longPrompt: { aboveInputTokens: 272_000, input: 10, cachedInput: 1, output: 45 },
      snapshotsOnly: true,
    },
  },

  moonshot: {
    // The cache-write rate is the one for writes that are kept for five minutes.
    'kimi-k3': { input: 3, cachedInput: 0.3, output: 15, cacheWrite: 3 },
    'kimi-k2.7-code-highspeed': { input: 1.9, cachedInput: 0.38, output: 8 },
    'kimi-k2.7-code': { input: 0.95, cachedInput: 0.19, output: 4 },
    'kimi-k2.6': { input: 0.95, cachedInput: 0.16, output: 4 },
  },

  minimax: {
    'MiniMax-M2.7-highspeed': { input: 0.6, cachedInput: 0.06, output: 2.4 },
    'MiniMax-M2.7': { input: 0.3, cachedInput: 0.06, output: 1.2 },
    'MiniMax-M3': { input: 0.3, cachedInput: 0.06, output: 1.2 },
  },
})
