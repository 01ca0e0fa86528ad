/** Asks each origin's robots.txt before anything else is asked of it, and remembers the answer for a while. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { exchange, type FailedExchange } from '../network/exchange'
import type { FetchDeps, RequestFailure, RobotsGate, RobotsVerdict } from '../network/fetch-deps'
import { isRedirect, isSuccess, locationOf, REQUEST_HEADERS } from '../network/headers'
import { type FetchTarget, planSourceUrl } from '../source-url'
import { parseRobots, type RobotsFile, robotsAllows } from './robots-file'

/**
 * An answer exactly `ttlMs` old still counts, so it is replaced only from 600,001 ms on. Five
 * redirects mean at most six requests for one file.
 */
const ROBOTS = Object.freeze({ maxBytes: 512_000, ttlMs: 600_000, maxRedirects: 5, origins: 256 })
/**
 * The body is read as UTF-8 without any decompression, so the server is asked to send it
 * unencoded.
 */
const ROBOTS_HEADERS = { ...REQUEST_HEADERS, accept: 'text/plain, */*;q=0.1', 'accept-encoding': 'identity' }

/** A site's rules, or what holds for all its pages because they could not be read. */
type RobotsAnswer =
  | { readonly kind: 'file'; readonly file: RobotsFile }
  | { readonly kind: 'verdict'; readonly verdict: RobotsVerdict; readonly cache: boolean }

/**
 * With no groups to match, `robotsAllows` falls back on its empty allowing rule, so every path
 * passes.
 */
const NO_RULES: RobotsAnswer = { kind: 'file', file: { groups: [] } }

/** `timeoutMs` bounds the fetch of one robots file. */
export function createRobotsGate(deps: FetchDeps, timeoutMs: number): RobotsGate {
  // Holds promises, not answers: pages that ask while a file is still on its way wait for that one
  // fetch.
  const cache = new Map<string, { readonly at: number; readonly fetched: Promise<RobotsAnswer> }>()

  const entryOf = (origin: string) => {
    const at = deps.now()
    const known = cache.get(origin)
    if (known !== undefined && at - known.at <= ROBOTS.ttlMs) return known
    const entry = { at, fetched: fetchRobots(`${origin}/robots.txt`, deps, at + timeoutMs) }
    cache.set(origin, entry)
    // A map keeps insertion order, and setting a known key again does not move it. The first key
    // is thus the origin that entered earliest, and whoever already awaits its entry still gets
    // the answer.
    const [first] = cache.keys()
    if (first !== undefined && cache.size > ROBOTS.origins) cache.delete(first)
    return entry
  }

  return async (target) => {
    const origin = originOf(target)
    const entry = entryOf(origin)
    const answer = await entry.fetched
    if (answer.kind === 'verdict') {
      // While this answer was awaited, another caller may have put a newer entry in its place,
      // which must stay.
      if (!answer.cache && cache.get(origin) === entry) cache.delete(origin)
      return answer.verdict
    }
    return (await robotsAllows(answer.file, target.path))
      ? { allowed: true }
      : { allowed: false, status: 'robots_disallowed', detail: 'robots.txt disallows this path' }
  }
}

function originOf({ protocol, hostname }: FetchTarget): string {
  return `${protocol}//${hostname.includes(':') ? `[${hostname}]` : hostname}`
}

/**
 * Follows redirects by hand, so that each address passes `planSourceUrl` before it is asked. One
 * deadline covers all the hops. Running out of redirects ends as if there were no rules.
 */
export async function fetchRobots(href: string, deps: FetchDeps, deadlineAt: number): Promise<RobotsAnswer> {
  const terms = { headers: ROBOTS_HEADERS, deadlineAt, maxBytes: ROBOTS.maxBytes, acceptBody: isSuccess }
  let address = href
  for (let redirects = 0; redirects <= ROBOTS.maxRedirects; redirects += 1) {
    const plan = planSourceUrl(address)
    if (!plan.ok)
      return refusing({ status: 'blocked', refusal: plan.refusal, detail: `robots.txt: ${plan.detail}` })
    // The gate is taken out of the dependencies, or the request for the rules could end up waiting
    // for its own cache entry.
    const result = await exchange(plan.target, { ...deps, robots: undefined }, terms)
    if (!result.ok) return unfetched(result)

    const { status, headers, body } = result.response
    if (isSuccess(status)) return { kind: 'file', file: await parseRobots(body.toString('utf8')) }
    // A client error such as 404 or 403 counts as having no rules, whereas a 503 falls through to
    // the refusal below.
    if (status >= 400 && status < 500) return NO_RULES
    const location = locationOf(headers)
    if (!isRedirect(status) || !location) {
      return refusing({ status: 'robots_disallowed', detail: `robots.txt answered HTTP ${status}` })
    }
    const next = parseUrl(location, plan.target.href)
    if (next === null) break
    address = next.href
  }
  return NO_RULES
}

/**
 * Keeps the failure's status, since `refusing` decides by it whether the verdict is remembered.
 */
function unfetched({ stage, failure }: FailedExchange): RobotsAnswer {
  const detail = stage === 'connect' ? 'robots.txt could not be fetched' : `robots.txt: ${failure.detail}`
  return refusing({ ...failure, detail })
}

/** A failure of the network may be over at the next page; a refusal stays. */
function refusing(failure: RequestFailure): RobotsAnswer {
  const cache = failure.status !== 'timeout' && failure.status !== 'unreachable'
  return { kind: 'verdict', verdict: { allowed: false, ...failure }, cache }
}
