/**
 * Who can take a seat: a vendor, the way it is reached, and a model. The window offers seats by the same
 * tables by which the main process accepts them.
 */
import { ownValue } from '../basics/own-value'
import { tableOf } from '../basics/tables'
import { SEAT_VENDORS, type SeatVendor, VENDORS } from './vendors'

export { SEAT_VENDORS, type SeatVendor } from './vendors'

export const SEAT_VENDOR_LABELS = tableOf(SEAT_VENDORS, (vendor) => VENDORS[vendor].label)

export const SEAT_ACCESS_MODES = ['api'] as const
export type SeatAccessMode = (typeof SEAT_ACCESS_MODES)[number]

export const SEAT_ENGINES = ['direct'] as const
type SeatEngine = (typeof SEAT_ENGINES)[number]

/** The word under which the window finds what an engine is capable of. */
export const ENGINE_KIND = Object.freeze({ direct: 'direct' } as const satisfies Record<SeatEngine, string>)

/** No caller at present, since there is one engine. */
export function engineKindOf(engine: string): string | undefined {
  return ownValue(ENGINE_KIND, engine)
}

export type SeatCombination = {
  readonly vendor: SeatVendor
  readonly access: SeatAccessMode
  readonly engine: SeatEngine
}

export type SeatProvider = SeatCombination & {
  /** In a stored setting it may be empty: the vendor's first listed model. */
  readonly model: string
  readonly effort?: string
  /** The name of a key store entry, never a key. */
  readonly credentialRef?: string
}

/** A model that the vendor no longer lists, and the one that took its place. */
export type SeatModelFallback = {
  readonly requested: string
  readonly used: string
  readonly reason: 'not_in_live_list'
}

/** What can be run at all. */
export const SEAT_PROVIDER_COMBINATIONS: readonly SeatCombination[] = Object.freeze(
  SEAT_VENDORS.map((vendor) => Object.freeze({ vendor, access: 'api', engine: 'direct' })),
)

/** Vendors offered for a new choice only while the user has switched experimental vendors on. */
export const EXPERIMENTAL_SEAT_VENDORS: readonly SeatVendor[] = Object.freeze(
  SEAT_VENDORS.filter((vendor) => VENDORS[vendor].experimental),
)

/** The vendors behind the agent kinds that earlier versions stored. */
export const KIND_VENDOR: Readonly<Record<string, SeatVendor>> = Object.freeze({
  claude: 'anthropic',
  codex: 'openai',
  kimi: 'moonshot',
})

export const SEAT_VENDOR_DUPLICATE = 'SEAT_VENDOR_DUPLICATE'
export const SEAT_PROVIDER_UNSUPPORTED = 'SEAT_PROVIDER_UNSUPPORTED'

export function isSeatVendor(value: unknown): value is SeatVendor {
  return SEAT_VENDORS.some((vendor) => vendor === value)
}

export function isExperimentalSeatVendor(vendor: SeatVendor): boolean {
  return EXPERIMENTAL_SEAT_VENDORS.includes(vendor)
}

export function seatVendorSelectable(vendor: SeatVendor, experimentalEnabled: boolean): boolean {
  return experimentalEnabled || !isExperimentalSeatVendor(vendor)
}

export function selectableSeatVendors(experimentalEnabled: boolean): readonly SeatVendor[] {
  return SEAT_VENDORS.filter((vendor) => seatVendorSelectable(vendor, experimentalEnabled))
}

export function isLegalSeatCombination(provider: SeatCombination): boolean {
  return SEAT_PROVIDER_COMBINATIONS.some(
    (row) =>
      row.vendor === provider.vendor && row.access === provider.access && row.engine === provider.engine,
  )
}

export function seatAccessModesOf(vendor: SeatVendor): readonly SeatAccessMode[] {
  return SEAT_ACCESS_MODES.filter((access) => seatEngineOf(vendor, access) !== null)
}

/** The engine that runs the vendor over this access; null when none does. */
export function seatEngineOf(vendor: SeatVendor, access: SeatAccessMode): SeatEngine | null {
  const row = SEAT_PROVIDER_COMBINATIONS.find((each) => each.vendor === vendor && each.access === access)
  return row?.engine ?? null
}

/**
 * The vendor that an identity stands for: a vendor name for itself, an older agent kind for its vendor, and
 * a kind qualified as "KIND:VENDOR" for the vendor named. What is not text comes back unchanged.
 */
export function vendorOfProviderIdentity(identity: string): string
export function vendorOfProviderIdentity(identity: unknown): unknown
export function vendorOfProviderIdentity(identity: unknown): unknown {
  if (typeof identity !== 'string') return identity
  const colon = identity.indexOf(':')
  const qualified = colon > 0
  if (qualified) {
    const vendor = identity.slice(colon + 1)
    if (isSeatVendor(vendor)) return vendor
  }
  const kind = qualified ? identity.slice(0, colon) : identity
  return ownValue(KIND_VENDOR, kind) ?? identity
}

/** Whether two identities share a vendor. A test seat ("mock") never counts as a duplicate. */
export function sameSeatVendor(a: unknown, b: unknown): boolean {
  const vendor = vendorOfProviderIdentity(a)
  return vendor === vendorOfProviderIdentity(b) && vendor !== 'mock'
}

export function seatCombinationMessage(provider: SeatCombination): string {
  return `${SEAT_PROVIDER_UNSUPPORTED}: ${provider.vendor} ${provider.access} does not run on ${provider.engine}`
}

export function seatVendorDuplicateMessage(vendor: SeatVendor): string {
  return `${SEAT_VENDOR_DUPLICATE}: both seats use ${vendor}; choose a different vendor for one seat`
}
