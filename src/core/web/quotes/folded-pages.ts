/** Keeps the folded form of the pages last quoted from, so that a page is folded once for all its quotes. */
import { RecentResults } from '../../tasks/recent-results'
import { runInSlices } from '../../tasks/steps'
import { type BareText, bareTextSteps } from './bare-text'
import { locateSteps, type QuoteLocation } from './locate'
import { foldCaseAsync, type MatchText, normalizeForMatchAsync } from './match-text'

type LooserForms = { readonly caseless: string | null; readonly bare: BareText }

export class FoldedPages {
  readonly #pages: RecentResults<MatchText>
  /**
   * Keyed by the folded page itself, so these forms can be freed together with it.
   */
  readonly #looserForms = new WeakMap<MatchText, Promise<LooserForms>>()

  constructor(size: number) {
    this.#pages = new RecentResults(size)
  }

  /** `hash` is that of `text`. */
  fold(hash: string, text: string): Promise<MatchText> {
    return this.#pages.get(hash, () => normalizeForMatchAsync(text))
  }

  async locate(hash: string, text: string, quote: string): Promise<QuoteLocation> {
    const page = await this.fold(hash, text)
    // Null in place of the case fold ends the search after the exact pass, so a quote found as it
    // stands never waits for the looser forms.
    const exact = await runInSlices(locateSteps(text, quote, page, null))
    if (exact.start !== undefined) return exact

    const looserForms = this.#looserForms.get(page) ?? looserFormsOf(page)
    // Stored before it is awaited, so that quotes looked for at the same time share one promise.
    this.#looserForms.set(page, looserForms)
    const { caseless, bare } = await looserForms
    return runInSlices(locateSteps(text, quote, page, caseless, bare))
  }
}

async function looserFormsOf({ text }: MatchText): Promise<LooserForms> {
  const caseless = await foldCaseAsync(text)
  // Without a case fold this bare form is not read, as `locateSteps` then gives up after its exact
  // pass.
  return { caseless, bare: await runInSlices(bareTextSteps(caseless ?? '')) }
}
