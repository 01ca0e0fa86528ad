/** Who may take over a seat that failed, and on which model. */
import type { ModelCatalogView } from '../../../shared/seats/model-catalog-view'
import {
  SEAT_PROVIDER_COMBINATIONS,
  type SeatCombination,
  type SeatProvider,
  type SeatVendor,
  sameSeatVendor,
  seatVendorSelectable,
} from '../../../shared/seats/seat-providers'
import { modelDisplayName } from '../../state/catalog/model-names'
import {
  defaultSeatModel,
  MINIMAX_LISTED,
  seatModelOptions,
  withModel,
} from '../../state/catalog/seat-models'
import { productOf } from '../../texts/labels/seat-names'

/** Whether a vendor's API key is stored. */
export type SwitchCredentials = Readonly<Partial<Record<SeatVendor, boolean>>>

type SeatSwitchInput = {
  /** The seat that failed. */
  readonly current: SeatProvider
  /** The other seat; in the single tier the same one. */
  readonly partner: SeatProvider
  readonly credentials: SwitchCredentials
  readonly catalog: ModelCatalogView | undefined
}

/** One seat for each vendor that has a key and a model, and sits in neither seat of the question. */
export function offerableSeatSwitchOptions(input: SeatSwitchInput): SeatProvider[] {
  const { current, partner, credentials } = input
  const isFree = ({ vendor }: SeatCombination) =>
    seatVendorSelectable(vendor, MINIMAX_LISTED) &&
    credentials[vendor] === true &&
    ![current, partner].some((seat) => sameSeatVendor(seat.vendor, vendor))
  return SEAT_PROVIDER_COMBINATIONS.filter(isFree).flatMap((row) => proposedSeat(row, input) ?? [])
}

/** On the vendor's default model while it still lists that one, and with the failed seat's effort where it can. */
function proposedSeat(row: SeatCombination, { current, catalog }: SeatSwitchInput): SeatProvider | null {
  const models = seatModelOptions(row, catalog)
  const model = models.find(({ id }) => id === defaultSeatModel(row)) ?? models[0]
  if (model === undefined) return null
  return withModel({ ...row, model: model.id, effort: current.effort }, model)
}

export function optionKey({ vendor, access }: SeatCombination): string {
  return `${vendor}:${access}`
}

/** As in "Claude · Sonnet 5.5 · New · API": the product word is not said twice. */
export function optionLabel(option: SeatProvider, access: string, newTag?: string): string {
  const product = productOf(option)
  const name = modelDisplayName({ id: option.model })
  const repeatsProduct = name.toLowerCase().startsWith(product.toLowerCase())
  const model = repeatsProduct ? name.slice(product.length).replace(/^[\s·-]+/, '') : name
  return [product, model, newTag, access].filter(Boolean).join(' · ')
}
