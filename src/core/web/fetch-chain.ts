/** Reads one page by every means there is: the page itself under the robots rules, then an alternate. */
import { findAlternate } from './alternates/find-alternate'
import type { SourceFetchOutcome } from './fetch/outcome'
import { createFetcher } from './fetch/page-fetcher'
import { createRobotsGate } from './fetch/robots-gate'
import type { FetchDeps } from './network/fetch-deps'
import { withPlainFacts } from './plain-facts'
import type { SourceLimits } from './source-record'

export type FetchLayers = { readonly robots: boolean; readonly alternates: boolean }

type FetchChainBudget = {
  /** Whether the question has room for an alternate's record too. */
  readonly alternate: boolean
}

export type FetchChainResult = {
  readonly primary: SourceFetchOutcome
  readonly alternate?: SourceFetchOutcome
}

export type FetchChain = (url: string, budget: FetchChainBudget) => Promise<FetchChainResult>

/** For the lookups of the search, from the end of the page's own fetch. */
const ALTERNATE_TIMEOUT_MS = 10_000

export function createFetchChain(given: FetchDeps, limits: SourceLimits, layers: FetchLayers): FetchChain {
  const deps = layers.robots ? { ...given, robots: createRobotsGate(given, limits.timeoutMs) } : given
  const fetcher = createFetcher(deps, limits)

  return async (url, budget) => {
    const feeds: string[] = []
    const primary = withPlainFacts(await fetcher(url, { feeds: (links) => feeds.push(...links) }))
    if (primary.status === 'fetched' || !layers.alternates || !budget.alternate) return { primary }
    const alternate = await findAlternate(primary, feeds, deps, fetcher, deps.now() + ALTERNATE_TIMEOUT_MS)
    if (alternate === null) return { primary }
    const redirected = primary.redirects.length > 0
    return {
      primary,
      alternate: {
        ...withPlainFacts(alternate),
        ...(redirected && { redirectedFrom: primary.requestUrl }),
      },
    }
  }
}
