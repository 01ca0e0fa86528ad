/**
 * The one road by which a request leaves, for pages, robots files, site interfaces and pictures alike: ask the
 * robots gate, look the name up, check its addresses, connect to one of them, and see that this one answered.
 */
import { setTimeout as timerSleep } from 'node:timers/promises'
import { errorCode } from '../../../shared/basics/error-code'
import { messageOf } from '../../../shared/basics/message-of'
import { resultWithin } from '../../tasks/after'
import { classifyAddress } from '../address-policy'
import { type PinResult, pinAddress } from '../pin-address'
import type { FetchTarget } from '../source-url'
import {
  type FetchDeps,
  PinnedError,
  type PinnedRequest,
  type PinnedResponse,
  type RequestFailure,
} from './fetch-deps'
import { ACCEPT_LANGUAGE } from './headers'

type ExchangeTerms = Pick<PinnedRequest, 'headers' | 'deadlineAt' | 'maxBytes' | 'acceptBody'>

export type FailedExchange =
  | { readonly ok: false; readonly stage: 'robots' | 'lookup' | 'connect'; readonly failure: RequestFailure }
  | {
      readonly ok: false
      readonly stage: 'peer'
      readonly failure: RequestFailure
      readonly response: PinnedResponse
    }

type Exchange = { readonly ok: true; readonly response: PinnedResponse } | FailedExchange

export const DETAIL_CHARS = 200

const LOOKUP_TIMEOUT = { ok: false, outcome: 'timeout', detail: 'lookup' } as const

/** Never rejects, and ends by the deadline. Redirects are the caller's to follow. */
export async function exchange(
  target: FetchTarget,
  deps: FetchDeps,
  terms: ExchangeTerms,
): Promise<Exchange> {
  if (deps.robots !== undefined) {
    // Others may be waiting for the same robots file, so its fetch runs on when this request's time is up.
    const verdict = await resultWithin(terms.deadlineAt - deps.now(), deps.robots(target))
    if (verdict === null) return lookupFailed(LOOKUP_TIMEOUT)
    if (!verdict.allowed) {
      const { allowed: _, ...failure } = verdict
      return { ok: false, stage: 'robots', failure }
    }
  }

  const pinned = await pin(target, deps, terms.deadlineAt)
  if (!pinned.ok) return lookupFailed(pinned)

  const { address, family } = pinned
  const headers = { ...terms.headers, 'accept-language': ACCEPT_LANGUAGE[deps.language?.() ?? 'en'] }
  try {
    return checkPeer(
      await deps.connect({ ...terms, headers, target, address, family, now: deps.now }),
      address,
    )
  } catch (error) {
    const status = error instanceof PinnedError ? error.kind : 'unreachable'
    return {
      ok: false,
      stage: 'connect',
      failure: { status, detail: messageOf(error).slice(0, DETAIL_CHARS) },
    }
  }
}

/** The address that a request for the target may connect to. */
export async function pin(target: FetchTarget, deps: FetchDeps, deadlineAt: number): Promise<PinResult> {
  const { hostname, literal } = target
  if (literal !== undefined) return pinAddress(hostname, [literal], true, deps.isOwnNetwork)
  const timeLeft = deadlineAt - deps.now()
  if (timeLeft <= 0) return LOOKUP_TIMEOUT
  try {
    const addresses = (await resultWithin(timeLeft, deps.resolve(hostname)))?.map(({ address }) => address)
    return addresses === undefined
      ? LOOKUP_TIMEOUT
      : pinAddress(hostname, addresses, false, deps.isOwnNetwork)
  } catch (error) {
    return {
      ok: false,
      outcome: 'unreachable',
      detail: `dns: ${errorCode(error) ?? (messageOf(error) || 'failed')}`,
    }
  }
}

export function sleep(deps: FetchDeps, ms: number): Promise<void> {
  return (deps.sleep ?? timerSleep)(ms)
}

function lookupFailed(result: Extract<PinResult, { ok: false }>): FailedExchange {
  const { ok: _, outcome: status, ...reason } = result
  return { ok: false, stage: 'lookup', failure: { status, ...reason } }
}

function checkPeer(response: PinnedResponse, pinned: string): Exchange {
  const peer = classifyAddress(response.remoteAddress ?? '')
  if (peer.ok && peer.canonical === pinned) return { ok: true, response }
  const detail = `connected to ${response.remoteAddress || 'unknown'}, pinned ${pinned}`
  return {
    ok: false,
    stage: 'peer',
    failure: { status: 'blocked', refusal: 'peer_mismatch', detail },
    response,
  }
}
