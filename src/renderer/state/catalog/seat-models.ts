/** What can be chosen for a seat, and the seat that a choice makes. */
import { type KeyName, MINIMAX_SUBSCRIPTION_CREDENTIAL } from '../../../shared/ipc/limits'
import type { ModelCatalogView } from '../../../shared/seats/model-catalog-view'
import {
  SEAT_VENDORS,
  type SeatAccessMode,
  type SeatProvider,
  type SeatVendor,
  seatAccessModesOf,
  seatEngineOf,
  seatVendorSelectable,
} from '../../../shared/seats/seat-providers'
import { seatCatalogModels } from '../../../shared/seats/static-models'
import { liveCatalogModels } from './catalog-view'
import { catalogModelDisplayName } from './model-names'

type SeatKind = { readonly vendor: SeatVendor; readonly access: string }

export type SeatModelOption = {
  readonly id: string
  readonly displayName?: string
  readonly efforts: readonly string[]
}

/** Whether this build offers the experimental vendors for a new choice. */
export const MINIMAX_LISTED = false

/** The vendors to choose from. Those in `keep` are in use, and stay listed even when they are experimental. */
export function seatVendorOrder(
  experimentalEnabled: boolean,
  keep: readonly SeatVendor[] = [],
): readonly SeatVendor[] {
  return SEAT_VENDORS.filter(
    (vendor) => seatVendorSelectable(vendor, experimentalEnabled) || keep.includes(vendor),
  )
}

/** The vendor's own list when there is one, else the built-in list. */
export function seatModelOptions(
  seat: SeatKind,
  view: ModelCatalogView | undefined,
): readonly SeatModelOption[] {
  const builtIn = seatCatalogModels(seat)
  return (liveCatalogModels(view, seat.vendor, seat.access) ?? builtIn).map(({ id, displayName }) => ({
    id,
    displayName: catalogModelDisplayName(id) ?? displayName,
    efforts: (builtIn.find((model) => model.id === id) ?? builtIn[0])?.efforts ?? [],
  }))
}

export function defaultSeatModel(seat: SeatKind): string {
  return seatCatalogModels(seat)[0]?.id ?? ''
}

/** The id as the built-in list spells it, which may be with a prefix and a slash. */
export function canonicalSeatModelId(seat: SeatKind, id: string): string {
  const listed = seatCatalogModels(seat).map((model) => model.id)
  if (id === '' || listed.includes(id)) return id
  const [only, another] = listed.filter((each) => each.endsWith(`/${id}`))
  return only !== undefined && another === undefined ? only : id
}

/** The seat with another model; its effort stays when that model has it. */
export function withModel(
  { effort: before, ...seat }: SeatProvider,
  { id, efforts }: SeatModelOption,
): SeatProvider {
  const effort = efforts.find((each) => each === before) ?? efforts[0]
  return { ...seat, model: id, ...(effort !== undefined && { effort }) }
}

/** The seat with another vendor or access. It starts on the first built-in model and keeps only its effort. */
export function reseat(
  seat: SeatProvider,
  patch: { readonly vendor?: SeatVendor; readonly access?: SeatAccessMode },
): SeatProvider {
  const vendor = patch.vendor ?? seat.vendor
  const modes = seatAccessModesOf(vendor)
  const wanted = [patch.access, patch.vendor === undefined ? seat.access : undefined, modes[0]]
  const access = wanted.find((mode) => mode !== undefined && modes.includes(mode)) ?? seat.access
  const unchanged = vendor === seat.vendor && access === seat.access
  return {
    vendor,
    access,
    engine: seatEngineOf(vendor, access) ?? seat.engine,
    model: unchanged ? seat.model : defaultSeatModel({ vendor, access }),
    ...(seat.effort !== undefined && { effort: seat.effort }),
  }
}

/**
 * The name of the key that the seat needs, if it needs one. No caller at present, like the way back below, since every
 * key in use has the name of its vendor.
 */
export function seatCredentialProvider({ vendor, access }: SeatKind): KeyName | undefined {
  if (access === 'api') return vendor
  return vendor === 'minimax' ? MINIMAX_SUBSCRIPTION_CREDENTIAL : undefined
}

export function credentialProviderVendor(name: KeyName): SeatVendor {
  return name === MINIMAX_SUBSCRIPTION_CREDENTIAL ? 'minimax' : name
}
