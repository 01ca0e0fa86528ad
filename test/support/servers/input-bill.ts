/**
 * What a vendor counts as the input of its replies, as it is published. What a prompt begins with is written down where
 * a mark ends it, and read for less by the next request that begins in the same way, to the letter:
 * - Claude writes only what a mark ends, and, in a request that has one, also what came before a search.
 * - GPT marks the end of every prompt by itself.
 */
import { sumOf } from '../../../src/shared/basics/sum-of'
import type { SeatVendor } from '../../../src/shared/seats/seat-providers'
import { type Block, sentTurns } from './sent-content'

/** A shorter beginning is not kept. */
const LEAST_TOKENS = 1_024

/** `input` holds what was read for less, and nothing of what was written. */
export type BilledInput = { readonly input: number; readonly cached: number; readonly cacheWrite: number }

/** `found` are the tokens that one search finds. */
type InputAfter = (searches: number, found: number) => BilledInput

export class InputBill {
  readonly #kept = new Set<string>()

  constructor(private readonly vendor: SeatVendor) {}

  /** What a request costs, by the searches that its reply makes. `coarseness` is that of the model's tokens. */
  open(body: Readonly<Record<string, unknown>>, coarseness = 0.3): InputAfter {
    const blocks = sentTurns(body).flat()
    const lengths = blocks.map(({ text = '' }) => tokensOf(text, coarseness))
    const lengthUntil = (end: number) => sumOf(lengths.slice(0, end), (length) => length)
    const ends = blocks.flatMap((block, index) =>
      this.isMarked(block, index === blocks.length - 1) ? [index + 1] : [],
    )
    const beginnings = ends
      .map((end) => ({
        name: JSON.stringify([body['tools'], blocks.slice(0, end)]),
        length: lengthUntil(end),
      }))
      .filter(({ length }) => length >= LEAST_TOKENS)
    const longest = (among: typeof beginnings) => Math.max(0, ...among.map(({ length }) => length))
    const read = longest(beginnings.filter(({ name }) => this.#kept.has(name)))
    const marked = longest(beginnings)
    for (const { name } of beginnings) this.#kept.add(name)

    const prompt = lengthUntil(blocks.length)
    return (searches, found) => {
      // After each search the model reads the prompt once more, with all that was found before.
      const again = searches * prompt + (found * searches * (searches - 1)) / 2
      if (ends.length === 0) return { input: prompt + again + searches * found, cached: 0, cacheWrite: 0 }
      const written = (searches > 0 ? prompt : marked) - read
      return {
        input: prompt + again - written,
        cached: read + again,
        cacheWrite: written + searches * found,
      }
    }
  }

  /** As after five minutes in which nobody asked. */
  forget(): void {
    this.#kept.clear()
  }

  private isMarked(block: Block, isLast: boolean): boolean {
    return (
      'cache_control' in block || 'prompt_cache_breakpoint' in block || (isLast && this.vendor === 'openai')
    )
  }
}

/**
 * `coarseness` is between 0 and 1. Words are read in parts of two letters and more, figures and signs one by one or
 * in small groups: prose comes to between 2 and 5 characters a token, and a table to 1.6 at its finest.
 */
function tokensOf(text: string, coarseness: number): number {
  const words = text.replace(/[^a-z ]+/gi, '').length
  return Math.floor(words / (2 + 3 * coarseness) + (text.length - words) / (1 + 2 * coarseness))
}
