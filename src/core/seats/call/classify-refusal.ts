/** What a vendor's refusal means for the seat: its status and error text as a cause and a detail word. */
import type { SeatFailureCause } from '../../../shared/seats/seat-failure-detail'

type StatusCause = { readonly cause: SeatFailureCause; readonly retry: boolean }
type Refusal = StatusCause & { readonly detail: string }

/** The vendor does not know the model. */
export const MODEL_UNKNOWN_DETAIL = 'http_4xx_model_unknown'
/** The request is longer than the model can take in. */
export const CONTEXT_TOO_LONG_DETAIL = 'http_400_context_too_long'
/** The vendor does not let the model see this content. */
export const CONTENT_REFUSED_DETAIL = 'content_refused'
/** The vendor does not let this organisation's models search the web. */
export const SEARCH_REFUSED_DETAIL = 'http_400_search_refused'

const BILLING_BODY =
  /credit balance|insufficient[_ ](?:quota|funds|balance)|billing|exceeded your current quota|out of (?:credit|balance)|account balance|usage limit/i
const CONTEXT_BODY = /prompt is too long|context[_ ]length|maximum context|too many tokens|context window/i
const CONTENT_BODY = /invalid_prompt|content[_ ]filter|content exists risk|considered high risk/i
const MODEL_BODY = /model_not_found|not_found_error|does not exist/i

/** Some models are streamed to verified organisations only. */
const UNVERIFIED_BODY = /must be verified/i
const SEARCH_BODY = /web[\s_-]*search/i

const BILLING_STATUSES: readonly number[] = [400, 402, 403, 429]

export function causeOfStatus(status: number): StatusCause {
  if (status === 401 || status === 403) return { cause: 'bad_key', retry: false }
  if (status === 402) return { cause: 'quota', retry: false }
  if (status === 429) return { cause: 'quota', retry: true }
  if (status === 408 || status === 504) return { cause: 'timeout', retry: true }
  if (status >= 500 && status <= 599) return { cause: 'unreachable', retry: true }
  return { cause: 'failed', retry: false }
}

export function isContentRefusal(text: string): boolean {
  return CONTENT_BODY.test(text)
}

export function classifyRefusal(status: number, body: string): Refusal {
  // Billing first: vendors report an empty account with the statuses of a bad key and of a rate limit.
  // An address is no reason: a rate limit names the page on which it can be raised.
  if (BILLING_STATUSES.includes(status) && BILLING_BODY.test(body.replace(/https?:[^\s"]+/g, ''))) {
    return { cause: 'quota', retry: false, detail: `http_${status}_billing` }
  }
  // A request above the allowance of a whole minute does not pass in the next one either.
  const isTooLong =
    status === 400 ? CONTEXT_BODY.test(body) : status === 429 && /request too large/i.test(body)
  if (isTooLong) {
    return { cause: 'failed', retry: false, detail: CONTEXT_TOO_LONG_DETAIL }
  }
  if (status === 400 && isContentRefusal(body)) {
    return { cause: 'refused', retry: false, detail: CONTENT_REFUSED_DETAIL }
  }
  if (status === 404 || (status === 400 && MODEL_BODY.test(body))) {
    return { cause: 'failed', retry: false, detail: MODEL_UNKNOWN_DETAIL }
  }
  if (status === 400 && UNVERIFIED_BODY.test(body)) {
    return { cause: 'failed', retry: false, detail: 'http_400_not_verified' }
  }
  if (status === 400 && SEARCH_BODY.test(body)) {
    return { cause: 'failed', retry: false, detail: SEARCH_REFUSED_DETAIL }
  }
  return { ...causeOfStatus(status), detail: `http_${status}` }
}
