/**
 * Makes every seat of a question. A key is read, and a request leaves, only while the user's consent to the
 * vendor holds; both are looked at for every request, so that a change counts from the next one on.
 */
import { tableOf } from '../../shared/basics/tables'
import type { SeatSlot } from '../../shared/question/vocabulary'
import {
  SEAT_PROVIDER_UNSUPPORTED,
  SEAT_VENDORS,
  type SeatProvider,
  type SeatVendor,
} from '../../shared/seats/seat-providers'
import type { SeatSearchLimits } from '../../shared/seats/seat-search'
import type { MaterialSource } from '../materials/material-source'
import type { VendorEndpoint } from '../vendors/vendor-api'
import { VENDOR_APIS } from '../vendors/vendor-apis'
import { DEFAULT_ENDPOINTS } from '../vendors/vendor-catalogue'
import type { ApiSeatConfig } from './api-seat'
import { SearchLedgers } from './call/search-ledger'
import type { SeatFactory } from './chat-seat'
import type { ManagedSearchState } from './managed-search'
import { PictureApiSeat, type PictureSeatOptions, type PictureTools } from './pictures/picture-seat'
import { type ConsentGate, consentFailureOf, gateFetch, readKeyWhenConsented } from './transport/consent-gate'
import { createDirectTransport, type DirectTransportDeps } from './transport/direct-transport'
import { loggedVendorFetch, type VendorFetch } from './transport/vendor-network'

type SeatFactoryDeps = {
  readonly credentials: {
    /** Settles when a key can be had without a wait. */
    unlock?(): Promise<void>
    get(provider: string): string | null
  }
  readonly log: (message: string, fields: Readonly<Record<string, unknown>>) => void
  readonly consent: ConsentGate
  /** Reaches the vendors. */
  readonly fetch: VendorFetch
  /** Until they are given, every call is sent as text only. */
  readonly pictures?: PictureTools
}

/** The environment has no say in which seats there are. */
export function chatSeatFactoryFor(_environment: unknown, deps: SeatFactoryDeps): SeatFactory {
  const { credentials, log, consent, pictures } = deps
  // No type holds at run time, and nothing may leave without the gate.
  if (!consent) throw new Error('CONSENT_GATE_MISSING')

  const keyFor = async (provider: string): Promise<string | null> => {
    const key = readKeyWhenConsented(consent, provider, async () => {
      try {
        await credentials.unlock?.()
        return credentials.get(provider)
      } catch {
        log('direct seat: key unreadable', { provider, reason: 'credential_store' })
        return null
      }
    })
    if (!key.ok) throw consentFailureOf(key.reason)
    return key.value
  }
  const seatDeps: SeatDeps = {
    keyFor,
    // The gate is outermost: what a withdrawal cuts reaches the log as cancelled, and is not written there.
    fetch: gateFetch(consent, loggedVendorFetch(deps.fetch, log)),
    pictures,
    onFallback: (fallback) => log('direct seat: picture fallback', fallback),
  }
  return (slot, provider, workspace, materials, search, managedSearch, searchLedgers) =>
    createSeat(slot, provider, workspace, seatDeps, materials, search, managedSearch, searchLedgers)
}

type SeatDeps = Pick<DirectTransportDeps, 'keyFor' | 'fetch'> &
  PictureSeatOptions &
  Pick<ApiSeatConfig, 'timeouts' | 'now' | 'after'> & {
    readonly endpoints?: Readonly<Partial<Record<SeatVendor, VendorEndpoint>>>
  }

export function createSeat(
  slot: SeatSlot,
  provider: SeatProvider,
  _workspace: string,
  deps: SeatDeps,
  materials?: MaterialSource | null,
  search?: SeatSearchLimits | null,
  _managedSearch?: ManagedSearchState | null,
  searchLedgers?: SearchLedgers | null,
): PictureApiSeat {
  if (!isDirectSeatProvider(provider)) {
    throw new Error(`${SEAT_PROVIDER_UNSUPPORTED}: engine ${provider.engine} is not a direct seat`)
  }
  const { keyFor, fetch, endpoints = DEFAULT_ENDPOINTS, timeouts, now, after, ...options } = deps
  const { vendor, model } = provider
  const maySearch = search && VENDOR_APIS[vendor].webSearch !== null
  return new PictureApiSeat(
    {
      slot,
      vendor,
      model,
      displayName: directSeatName(provider),
      transport: createDirectTransport({ endpoints, keyFor, fetch, now }),
      endpoint: endpoints[vendor],
      materials,
      timeouts,
      now,
      after,
      ...(maySearch
        ? {
            search,
            searchLedgers: searchLedgers ?? new SearchLedgers(search),
          }
        : {}),
    },
    options,
  )
}

export function isDirectSeatProvider(provider: Pick<SeatProvider, 'engine'>): boolean {
  return provider.engine === 'direct'
}

/** The word by which users know each vendor's models. */
export const PRODUCT = tableOf(SEAT_VENDORS, (vendor) => VENDOR_APIS[vendor].seatName)

export function directSeatName({ vendor, model }: Pick<SeatProvider, 'vendor' | 'model'>): string {
  return `${PRODUCT[vendor]} · ${model}`
}
