/**
 * The models that this build offers for each vendor, best choice first. A seat whose chosen model is not
 * listed falls back to the first.
 */
import { ownValue } from '../basics/own-value'
import { keysOf } from '../basics/tables'
import { VENDORS } from './vendors'

type StaticModel = {
  readonly id: string
  readonly displayName: string
  readonly efforts: readonly string[]
}

export const CLAUDE_CODE_EFFORTS: readonly string[] = Object.freeze(['low', 'medium', 'high'])

/** By vendor and access, joined by a colon. */
export const STATIC_MODELS: Readonly<Record<string, readonly StaticModel[]>> = Object.freeze(
  Object.fromEntries(
    keysOf(VENDORS).map((vendor) => [`${vendor}:api`, staticModels(VENDORS[vendor].models)]),
  ),
)

function staticModels(names: Readonly<Record<string, string>>): readonly StaticModel[] {
  return Object.freeze(
    Object.entries(names).map(([id, displayName]) =>
      Object.freeze({ id, displayName, efforts: CLAUDE_CODE_EFFORTS }),
    ),
  )
}

/** The models of a seat's vendor and access; empty where this build knows none. */
export function seatCatalogModels(seat: {
  readonly vendor: string
  readonly access: string
}): readonly StaticModel[] {
  return ownValue(STATIC_MODELS, `${seat.vendor}:${seat.access}`) ?? []
}
