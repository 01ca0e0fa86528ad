/**
 * The one place where an API key meets a request. Everything about the request is held against the endpoint
 * table before the key is read, and nothing that comes back is followed to another address.
 */
import { Blob } from 'node:buffer'
import { ownValue } from '../../../shared/basics/own-value'
import { parseUrl } from '../../../shared/basics/parse-url'
import { LOOPBACK_HOSTS } from '../../../shared/web-addresses'
import type { VendorEndpoint } from '../../vendors/vendor-api'
import { abortError, isAbort } from '../call/abort'
import { SeatFailure } from '../seat-failure'
import { boundedText, decoded } from '../stream/reply-body'
import { createLeakGuard } from './leak-guard'
import {
  bodyBytes,
  DIRECT_MAX_BODY_BYTES,
  MEDIA_TYPES,
  type MediaType,
  SeatBridgeError,
  type SeatTransport,
} from './seat-transport'
import { fixedFetchFailureWord, type VendorFetch, type VendorResponse } from './vendor-network'

export type DirectTransportDeps = {
  readonly endpoints: Readonly<Record<string, VendorEndpoint>>
  /** May throw a `SeatFailure`, which passes. */
  readonly keyFor: (provider: string) => string | null | undefined | Promise<string | null>
  readonly fetch: VendorFetch
  readonly maxBodyBytes?: number
  /** Milliseconds since the epoch. */
  readonly now?: () => number
  readonly allowLoopbackHttp?: boolean
}

/** What a header can carry. A pasted key may hold a line break or an invisible character. */
const HEADER_VALUE = /^[\t\x20-\x7e\x80-\xff]*$/

export function createDirectTransport(deps: DirectTransportDeps): SeatTransport {
  const { endpoints, keyFor, fetch, maxBodyBytes = DIRECT_MAX_BODY_BYTES, now = Date.now } = deps

  return async ({ provider, path, body }, { signal }) => {
    const isBody = typeof body === 'string' || body instanceof Blob
    if (!isBody || [provider, path].some((field) => typeof field !== 'string')) {
      throw new SeatBridgeError('bridge_request_invalid')
    }
    const endpoint = ownValue(endpoints, provider)
    if (endpoint === undefined || !endpointMayReceiveKey(endpoint.base, deps.allowLoopbackHttp === true)) {
      throw new SeatBridgeError('provider_not_allowed')
    }
    if (path !== endpoint.path) throw new SeatBridgeError('path_not_allowed')
    if (bodyBytes(body) > maxBodyBytes) throw new SeatBridgeError('body_too_large')
    const key = (await keyFor(provider))?.trim() ?? ''
    if (key === '') throw new SeatBridgeError('key_missing')
    if (!HEADER_VALUE.test(key)) throw new SeatBridgeError('key_malformed')

    let response: VendorResponse
    try {
      response = await fetch(endpoint.base.replace(/\/+$/, '') + endpoint.path, {
        method: 'POST',
        headers: headersFor(endpoint, key),
        body,
        signal,
      })
    } catch (error) {
      if (signal.aborted || isAbort(error)) throw abortError()
      if (error instanceof SeatFailure || error instanceof SeatBridgeError) throw error
      throw new SeatBridgeError('network', fixedFetchFailureWord(error))
    }

    const { status } = response
    const ok = status >= 200 && status <= 299
    // The log-in page of a network comes by a redirect, or in the vendor's place.
    if ((status >= 300 && status <= 399) || (ok && isPage(response))) {
      // Its failure changes nothing: the reply is refused either way.
      response.body?.cancel().catch(() => {})
      throw new SeatBridgeError('redirect_refused')
    }
    return {
      status,
      ok,
      contentType: mediaTypeOf(response.headers.get('content-type')),
      retryAfterMs: retryAfterMsOf(response.headers.get('retry-after'), now()),
      leak: createLeakGuard(key),
      body: decoded(ok ? response.body : null, signal),
      text: async () => (ok ? '' : await boundedText(response.body)),
    }
  }
}

function isPage({ headers }: Pick<VendorResponse, 'headers'>): boolean {
  return /^text\/html\b/i.test(headers.get('content-type') ?? '')
}

export function endpointMayReceiveKey(base: string, allowLoopbackHttp: boolean): boolean {
  const url = parseUrl(base)
  if (url === null || url.username !== '' || url.password !== '' || /[?#]/.test(base)) return false
  if (url.protocol === 'https:') return url.hostname !== ''
  return url.protocol === 'http:' && allowLoopbackHttp && LOOPBACK_HOSTS.includes(url.hostname)
}

export const ANTHROPIC_VERSION = '2023-06-01'

export function headersFor(endpoint: VendorEndpoint, key: string): Readonly<Record<string, string>> {
  return {
    'content-type': 'application/json',
    accept: 'text/event-stream',
    ...(endpoint.dialect === 'anthropic-messages' ? { 'anthropic-version': ANTHROPIC_VERSION } : {}),
    ...(endpoint.auth === 'x-api-key' ? { 'x-api-key': key } : { authorization: `Bearer ${key}` }),
  }
}

export function mediaTypeOf(header: string | null | undefined): MediaType | null {
  const type = header?.split(';', 1)[0]?.trim().toLowerCase()
  return MEDIA_TYPES.find((known) => known === type) ?? null
}

const SEVEN_DAYS_MS = 7 * 24 * 3600 * 1000

/** The wait that a Retry-After header asks for, in seconds or until a date; null when it names none in reach. */
export function retryAfterMsOf(header: string | null, now: number): number | null {
  const text = header?.trim() ?? ''
  if (text === '') return null
  const ms = /^\d+$/.test(text) ? Number(text) * 1000 : Date.parse(asUtc(text)) - now
  return ms >= 0 && ms <= SEVEN_DAYS_MS ? ms : null
}

/** The oldest form of an HTTP date ends with the year and names no zone; it is in UTC like the others. */
function asUtc(date: string): string {
  return /:\d\d \d{4}$/.test(date) ? `${date} GMT` : date
}
