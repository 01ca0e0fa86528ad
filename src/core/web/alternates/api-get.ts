/** One request to a site's interface, a feed or the archive, at the pace that the service asks for. */
import { parseUrl } from '../../../shared/basics/parse-url'
import type { SourceFetchStatus } from '../../../shared/question/sources'
import { decodeText } from '../../html/charset'
import { type ApiTerms, OFFICIAL_API_TERMS } from '../hosts'
import { contentEncodingOf, decodeBody } from '../network/decode-body'
import { exchange, type FailedExchange, sleep } from '../network/exchange'
import type { FetchDeps, PinnedResponse } from '../network/fetch-deps'
import { isRedirect, isSuccess, locationOf, mimeOf, REQUEST_HEADERS } from '../network/headers'
import { planSourceUrl } from '../source-url'

type ApiAnswer = {
  readonly status: number
  readonly body: string
  readonly contentType: string | null
  readonly finalUrl: string
}

export type ApiReply =
  ApiAnswer | { readonly failed: { readonly status: SourceFetchStatus; readonly detail: string } }

const ALTERNATE_MAX_BYTES = 2_000_000
const MAX_REDIRECTS = 3
/** A request that cannot start this long before the deadline is not worth a slot. */
const PACE_RESERVE_MS = 1000
const API_HEADERS = {
  ...REQUEST_HEADERS,
  accept:
    'application/json, application/atom+xml, application/xml;q=0.9, text/xml;q=0.9, text/html;q=0.8, text/plain;q=0.7',
}

/** By host, when its next request may start. The terms bind the whole process, whichever question asks. */
const nextSlot = new Map<string, number>()

/** True once the request may start; false at once when it could not start in time. */
export async function pace(
  host: string,
  terms: ApiTerms,
  deps: FetchDeps,
  deadlineAt: number,
): Promise<boolean> {
  const now = deps.now()
  const slot = Math.max(now, nextSlot.get(host) ?? now)
  if (slot > deadlineAt - PACE_RESERVE_MS) return false
  // Reserved before the wait, so that requests that come meanwhile line up behind this one.
  nextSlot.set(host, slot + terms.minIntervalMs)
  if (slot > now) await sleep(deps, slot - now)
  return true
}

export async function apiGet(href: string, deps: FetchDeps, deadlineAt: number): Promise<ApiReply> {
  const request = { headers: API_HEADERS, deadlineAt, maxBytes: ALTERNATE_MAX_BYTES, acceptBody: isSuccess }
  let address = href
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects += 1) {
    const plan = planSourceUrl(address)
    if (!plan.ok) return failed('blocked', `${plan.refusal}: ${plan.detail}`)
    const { target } = plan
    const terms = OFFICIAL_API_TERMS.get(target.hostname)
    if (terms && !(await pace(target.hostname, terms, deps, deadlineAt)))
      return failed('timeout', 'official API pacing')

    const result = await exchange(target, terms ? { ...deps, robots: undefined } : deps, request)
    if (!result.ok) return failed(result.failure.status, detailOf(result))
    const location = locationOf(result.response.headers)
    if (!isRedirect(result.response.status) || !location) return replyOf(result.response, target.href)
    const next = parseUrl(location, target.href)
    if (next === null) return failed('http_error', 'alternate redirect')
    address = next.href
  }
  return failed('blocked', 'redirect_limit')
}

async function replyOf(response: PinnedResponse, finalUrl: string): Promise<ApiReply> {
  const { status, headers, truncated } = response
  if (!isSuccess(status)) {
    return failed(
      status === 403 || status === 429 ? 'blocked_by_site' : 'http_error',
      `alternate http ${status}`,
    )
  }
  if (truncated) return failed('too_large', 'alternate over 2 MB')
  const isCompressed = ['gzip', 'br'].includes(contentEncodingOf(response))
  const body = isCompressed ? await decodeBody(response, ALTERNATE_MAX_BYTES) : { bytes: response.body }
  if ('failed' in body) return failed('too_large', 'alternate decompressed')
  return { status, body: decodeText(body.bytes, 'utf-8'), contentType: mimeOf(headers), finalUrl }
}

function detailOf({ stage, failure }: FailedExchange): string {
  if (stage === 'connect') return 'alternate connect'
  return stage === 'robots' ? `alternate ${failure.detail}` : failure.detail
}

function failed(status: SourceFetchStatus, detail: string): ApiReply {
  return { failed: { status, detail } }
}
