/** Fetches one page, through its redirects and under one deadline. Whatever the network does becomes a status. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { sameSite } from '../../../shared/basics/same-site'
import { TaskSlots } from '../../../shared/basics/task-slots'
import type { SourceRedirect } from '../../../shared/question/sources'
import { exchange, type FailedExchange, sleep } from '../network/exchange'
import type { FetchDeps, PinnedResponse, ResponseHeaders } from '../network/fetch-deps'
import {
  challengeHeader,
  declaredLength,
  INVALID_MIME,
  isRedirect,
  isSuccess,
  locationOf,
  mimeOf,
  REQUEST_HEADERS,
  retryAfterMs,
} from '../network/headers'
import type { SourceLimits } from '../source-record'
import { type FetchTarget, planSourceUrl } from '../source-url'
import { bareOutcome, type OutcomePart, type SourceFetchOutcome } from './outcome'
import { isChallenge, PDF_TYPE, readPage } from './read-page'

type FetchObserver = {
  /** Hears of the feeds of a page that had too little text. */
  readonly feeds: (links: readonly string[]) => void
}

/**
 * The observer is called while the visit is still going on, and perhaps more than once when
 * refreshes lead through several pages, so a caller should collect the links rather than replace
 * them.
 */
export type PageFetcher = (url: string, observer?: FetchObserver) => Promise<SourceFetchOutcome>

/**
 * PDF is missing here because it is accepted only when the dependencies bring a `readPdf`.
 */
const ACCEPTED_TYPES = ['text/html', 'application/xhtml+xml', 'text/plain']
const LOGIN_STATUSES = [401, 407]
/** Their bodies are read to see whether they are a test for humans. */
const REFUSAL_STATUSES = [403, 429, 503]
/**
 * A test for humans may hide behind these too; without one they end as `http_error`.
 */
const INSPECTED_STATUSES = [404, 410]
const REFUSAL_BODY_BYTES = 262_144
const META_REFRESH_MAX_SECONDS = 5
/** A second try must have at least this long. */
const RETRY_RESERVE_MS = 500

/** Its pages share `maxConcurrent` slots; a page's time starts when it gets one. */
export function createFetcher(deps: FetchDeps, limits: SourceLimits): PageFetcher {
  const slots = new TaskSlots(limits.maxConcurrent)

  const visit = async (url: string, observer: FetchObserver | undefined): Promise<OutcomePart> => {
    // The order matters: a refused address and a missing network are answered without taking a
    // slot.
    const plan = planSourceUrl(url)
    if (!plan.ok) return blocked(plan.refusal, plan.detail)
    if (!deps.hasNetwork()) return { status: 'offline' }
    // The visit is created inside the callback because its constructor sets the deadline; created
    // outside, it would lose the time spent in the queue.
    return slots.run(() => new PageVisit(plan.target, deps, limits, observer).follow())
  }

  return async (url, observer) => {
    const askedAt = deps.now()
    const part = await visit(url, observer)
    // Later spreads win: the bare outcome fills whatever the visit left open. The elapsed time
    // includes the wait for a slot and is held at 0 if the clock was set back.
    return {
      ...bareOutcome(url, part.status, askedAt),
      ...part,
      elapsedMs: Math.max(0, deps.now() - askedAt),
    }
  }
}

/** A response ends the visit, or sends it on: to a new target, or to the same one again. */
const GO_ON = null

/**
 * Holds the state of one visit across its requests. A step that returns `GO_ON` must first have
 * changed that state, by a new target or by using up the retry, or the loop in `follow` would not
 * end.
 */
class PageVisit {
  readonly #deps: FetchDeps
  readonly #limits: SourceLimits
  readonly #observer: FetchObserver | undefined
  readonly #deadlineAt: number
  readonly #redirects: SourceRedirect[] = []
  #target: FetchTarget
  #protocolDowngraded = false
  /**
   * Counts for the whole visit: a move to another target does not grant a new retry.
   */
  #retried = false

  constructor(
    target: FetchTarget,
    deps: FetchDeps,
    limits: SourceLimits,
    observer: FetchObserver | undefined,
  ) {
    this.#target = target
    this.#deps = deps
    this.#limits = limits
    this.#observer = observer
    this.#deadlineAt = deps.now() + limits.timeoutMs
  }

  async follow(): Promise<OutcomePart> {
    let ending: OutcomePart | typeof GO_ON = GO_ON
    // Ends because moves are limited and the retry is single: with five redirects allowed there
    // are at most 1 + 5 + 1 = 7 requests.
    while (ending === GO_ON) ending = await this.#request()
    return {
      ...ending,
      redirects: this.#redirects,
      protocolDowngraded: this.#protocolDowngraded,
      networkTouched: true,
    }
  }

  async #request(): Promise<OutcomePart | typeof GO_ON> {
    const target = this.#target
    const result = await exchange(target, this.#deps, {
      headers: REQUEST_HEADERS,
      deadlineAt: this.#deadlineAt,
      maxBytes: this.#limits.maxBytes,
      acceptBody: (status, headers) => this.#wantsBody(status, headers),
    })
    if (!result.ok) return unanswered(target, result)
    const ending = await this.#meet(result.response)
    // `GO_ON` is null and passes through; a real ending gets the address and headers of the
    // response that caused it.
    return ending && { ...ending, ...answeredAt(target, result.response) }
  }

  /**
   * Decides from status and headers whether the body is worth downloading. Redirects and login
   * answers get none, and a missing content type is let through for the reader to judge.
   */
  #wantsBody(status: number, headers: ResponseHeaders): boolean {
    const length = declaredLength(headers)
    if (REFUSAL_STATUSES.includes(status) || INSPECTED_STATUSES.includes(status))
      return length <= REFUSAL_BODY_BYTES
    const mime = mimeOf(headers)
    const readable =
      mime === null || ACCEPTED_TYPES.includes(mime) || (mime === PDF_TYPE && !!this.#deps.readPdf)
    return isSuccess(status) && readable && length <= this.#limits.maxBytes
  }

  /**
   * The order of these checks decides the status. The challenge header is tested before success
   * because a challenge can come with 202, and `#unread` goes before `#read` so that a skipped
   * body is explained, not parsed.
   */
  async #meet(response: PinnedResponse): Promise<OutcomePart | typeof GO_ON> {
    const { status } = response
    if (isRedirect(status)) return this.#redirect(response)
    if (LOGIN_STATUSES.includes(status)) return { status: 'login_required' }
    if (REFUSAL_STATUSES.includes(status)) return this.#refused(response)
    if (INSPECTED_STATUSES.includes(status) && (await isChallenge(response, this.#limits.maxBytes)))
      return { status: 'blocked_by_site', detail: 'refusal disguised as 404' }
    if (challengeHeader(response.headers)) return { status: 'blocked_by_site', detail: 'challenge page' }
    return isSuccess(status) ? (this.#unread(response) ?? this.#read(response)) : { status: 'http_error' }
  }

  #redirect({ status, headers }: PinnedResponse): OutcomePart | typeof GO_ON {
    const location = locationOf(headers)
    if (!location) return { status: 'http_error', detail: 'redirect without location' }
    // A relative location is resolved against the current target, not the address first asked for.
    const next = parseUrl(location, this.#target.href)
    if (next === null) return blocked('redirect_invalid', 'unparseable location')
    if (!this.#mayMove()) return blocked('redirect_limit', `${this.#limits.maxRedirects} redirects`)
    // The target of a redirect passes the same rules as an address that is asked for directly.
    const plan = planSourceUrl(next.href)
    if (!plan.ok) return blocked(plan.refusal, plan.detail)
    this.#protocolDowngraded ||= this.#target.protocol === 'https:' && plan.target.protocol === 'http:'
    return this.#moveTo(plan.target, status)
  }

  async #refused(response: PinnedResponse): Promise<OutcomePart | typeof GO_ON> {
    const challenged = await isChallenge(response, this.#limits.maxBytes)
    if (challenged) return { status: 'blocked_by_site', detail: 'challenge page' }
    if (response.status === 403) return { status: 'blocked_by_site', detail: 'http 403' }

    const now = this.#deps.now()
    const wait = retryAfterMs(response.headers['retry-after'], now)
    // With 10,000 ms left, a wait of 2000 is taken as 2000 < 9500; with 2500 left it is not, as
    // 2000 < 2000 fails.
    if (!this.#retried && wait !== null && now + wait < this.#deadlineAt - RETRY_RESERVE_MS) {
      this.#retried = true
      await sleep(this.#deps, wait)
      return GO_ON
    }
    return response.status === 429
      ? { status: 'blocked_by_site', detail: 'http 429 rate limited' }
      : { status: 'http_error', detail: 'http 503' }
  }

  /** Why the body was not taken; undefined when it was. */
  #unread({ headers, bodySkipped }: PinnedResponse): OutcomePart | undefined {
    const length = declaredLength(headers)
    // Checked before `bodySkipped`, so an oversized body of an unsupported type is reported as too
    // large.
    if (length > this.#limits.maxBytes) return { status: 'too_large', detail: `content-length ${length}` }
    if (!bodySkipped) return undefined
    const mime = mimeOf(headers)
    return {
      status: 'unsupported_format',
      detail: mime === INVALID_MIME ? 'content-type invalid' : (mime ?? 'unknown'),
    }
  }

  async #read(response: PinnedResponse): Promise<OutcomePart | typeof GO_ON> {
    const { href, hostname } = this.#target
    const { outcome, refresh, feeds } = await readPage(
      response,
      mimeOf(response.headers),
      this.#limits.maxBytes,
      this.#deps,
      this.#deadlineAt,
      href,
    )
    // Reported before the refresh is looked at, so the feeds of a page that is then left are heard
    // of too.
    if (feeds !== undefined) this.#observer?.feeds(feeds)
    if (!refresh || refresh.delaySeconds > META_REFRESH_MAX_SECONDS) return outcome

    const plan = planSourceUrl(refresh.url)
    // A page that refreshes itself, or jumps to a place in itself, does not move.
    if (plan.ok && plan.target.href === href) return outcome
    // A refresh is followed only within the same site. One that is refused, leads elsewhere or
    // exceeds the limit does not block the visit, as a redirect would.
    if (plan.ok && sameSite(plan.target.hostname, hostname) && this.#mayMove()) {
      return this.#moveTo(plan.target, response.status)
    }
    // A page with text of its own stands as it is; otherwise the detail now names the refresh as
    // the reason.
    return outcome.status === 'fetched' ? outcome : { ...outcome, detail: 'meta refresh not followed' }
  }

  #mayMove(): boolean {
    return this.#redirects.length < this.#limits.maxRedirects
  }

  #moveTo(target: FetchTarget, status: number): typeof GO_ON {
    // Must come before the target is replaced, since `from` is read from it.
    this.#redirects.push({ from: this.#target.href, to: target.href, status })
    this.#target = target
    return GO_ON
  }
}

function blocked(refusal: string, detail: string): OutcomePart {
  return { status: 'blocked', refusal, detail }
}

function answeredAt({ href }: FetchTarget, { status, headers }: PinnedResponse): Partial<OutcomePart> {
  return { finalUrl: href, httpStatus: status, contentType: mimeOf(headers) }
}

function unanswered(target: FetchTarget, result: FailedExchange): OutcomePart {
  // With a wrong peer there was a response, so its address, status and type are recorded. After a
  // failed lookup nothing was reached and `finalUrl` stays null.
  if (result.stage === 'peer') return { ...result.failure, ...answeredAt(target, result.response) }
  return { ...result.failure, finalUrl: result.stage === 'lookup' ? null : target.href }
}
