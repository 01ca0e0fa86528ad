/** Keeps the folded form of the pages last quoted from, so that a page is folded once for all its quotes. */
import { RecentResults } from '../../tasks/recent-results'
import { runInSlices } from '../../tasks/steps'
import { locateSteps, type QuoteLocation } from './locate'
import { foldCaseAsync, type MatchText, normalizeForMatchAsync } from './match-text'

export class FoldedPages {
  readonly #pages: RecentResults<MatchText>
  readonly #caseFolds = new WeakMap<MatchText, Promise<string | null>>()

  constructor(size: number) {
    this.#pages = new RecentResults(size)
  }

  /** `hash` is that of `text`. */
  fold(hash: string, text: string): Promise<MatchText> {
    return this.#pages.get(hash, () => normalizeForMatchAsync(text))
  }

  async locate(hash: string, text: string, quote: string): Promise<QuoteLocation> {
    const page = await this.fold(hash, text)
    const exact = await runInSlices(locateSteps(text, quote, page, null))
    if (exact.status !== 'not_found') return exact

    const caseFold = this.#caseFolds.get(page) ?? foldCaseAsync(page.text)
    this.#caseFolds.set(page, caseFold)
    return runInSlices(locateSteps(text, quote, page, await caseFold))
  }
}
