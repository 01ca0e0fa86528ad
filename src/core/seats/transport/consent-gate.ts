/**
 * No key is read and no request leaves for a vendor unless the user has consented to that vendor. The decisions
 * are the consent service's; here they are put in front of the seats' two ways out.
 */
import { parseUrl } from '../../../shared/basics/parse-url'
import type { VendorEndpoint } from '../../vendors/vendor-api'
import { DEFAULT_ENDPOINTS } from '../../vendors/vendor-catalogue'
import { SeatFailure } from '../seat-failure'
import type { VendorFetch } from './vendor-network'

/**
 * "needed": no consent, or withdrawn in this run. "outdated": given to an earlier wording. "unavailable": it
 * cannot be told.
 */
export type ConsentRefusalReason = 'needed' | 'outdated' | 'unavailable'

type ConsentRefusal = { readonly ok: false; readonly reason: ConsentRefusalReason }
export type ConsentDecision = { readonly ok: true } | ConsentRefusal

/** Held by one request from before it leaves until its reply has ended. */
export interface ConsentLease {
  /** Aborts with the request's own signal, and when the user withdraws the consent. */
  readonly signal: AbortSignal
  /** Whether a withdrawal cut this lease. */
  readonly revoked: boolean
  /** May be called more than once. */
  release(): void
}

/** What the seats need of the consent service. */
export interface ConsentGate {
  check(provider: string): ConsentDecision
  enter(
    provider: string,
    outerSignal?: AbortSignal,
  ): { readonly ok: true; readonly lease: ConsentLease } | ConsentRefusal
}

/** The detail words by which the window tells the user what to do. */
export const CONSENT_SEAT_TOKENS = Object.freeze({
  required: 'consent_required',
  unavailable: 'consent_unavailable',
  revoked: 'consent_revoked',
})
type ConsentToken = (typeof CONSENT_SEAT_TOKENS)[keyof typeof CONSENT_SEAT_TOKENS]

export function consentTokenOf(reason: ConsentRefusalReason): ConsentToken {
  return reason === 'unavailable' ? CONSENT_SEAT_TOKENS.unavailable : CONSENT_SEAT_TOKENS.required
}

function refusedWith(token: ConsentToken): SeatFailure {
  return new SeatFailure('failed', token, { retryable: false })
}

export function consentFailureOf(reason: ConsentRefusalReason): SeatFailure {
  return refusedWith(consentTokenOf(reason))
}

/** The key as it is stored now, or the refusal; without consent the store is not asked. */
export function readKeyWhenConsented<Key>(
  consent: Pick<ConsentGate, 'check'>,
  provider: string,
  readKey: () => Key,
): { readonly ok: true; readonly value: Key } | ConsentRefusal {
  const decision = consent.check(provider)
  return decision.ok ? { ok: true, value: readKey() } : decision
}

type Endpoints = Readonly<Record<string, Pick<VendorEndpoint, 'base'>>>

/** The first vendor whose API has the address's origin; null when none has. */
export function providerOf(address: string, endpoints: Endpoints): string | null {
  const origin = parseUrl(address)?.origin
  if (origin === undefined) return null
  const row = Object.entries(endpoints).find(([, { base }]) => parseUrl(base)?.origin === origin)
  return row?.[0] ?? null
}

/** The fetch behind the gate. A withdrawal ends its requests at once, also in the middle of a reply. */
export function gateFetch(
  consent: Pick<ConsentGate, 'enter'>,
  inner: VendorFetch,
  endpoints: Endpoints = DEFAULT_ENDPOINTS,
): VendorFetch {
  return async (address, init) => {
    const provider = providerOf(address, endpoints)
    if (provider === null) throw refusedWith(CONSENT_SEAT_TOKENS.unavailable)
    const entry = consent.enter(provider, init.signal)
    if (!entry.ok) throw consentFailureOf(entry.reason)

    const { lease } = entry
    try {
      const response = await inner(address, { ...init, signal: lease.signal })
      if (response.body !== null) {
        return { status: response.status, headers: response.headers, body: leased(response.body, lease) }
      }
      lease.release()
      return response
    } catch (error) {
      lease.release()
      throw lease.revoked ? refusedWith(CONSENT_SEAT_TOKENS.revoked) : error
    }
  }
}

/** The body, read through; the lease ends with it. */
export function leased(body: ReadableStream<Uint8Array>, lease: ConsentLease): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  return new ReadableStream<Uint8Array>(
    {
      pull: async (controller) => {
        try {
          const { done, value } = await reader.read()
          if (lease.revoked) {
            // What was on its way when the user withdrew is dropped.
            reader.cancel().catch(() => {})
            throw refusedWith(CONSENT_SEAT_TOKENS.revoked)
          }
          if (!done) {
            controller.enqueue(value)
            return
          }
          lease.release()
          controller.close()
        } catch (error) {
          lease.release()
          controller.error(lease.revoked ? refusedWith(CONSENT_SEAT_TOKENS.revoked) : error)
        }
      },
      cancel: async (reason) => {
        lease.release()
        await reader.cancel(reason)
      },
    },
    // Reading ahead would hold back a chunk that a withdrawal in between must drop.
    { highWaterMark: 0 },
  )
}
