/** Which model ids of a vendor's list can be new: the rest are built in, old, dated, or made for another task. */
import { tableOf } from '../../../shared/basics/tables'
import { seatCatalogModels } from '../../../shared/seats/static-models'
import { SEAT_VENDORS, type SeatVendor } from '../../../shared/seats/vendors'
import { CEILING_VENDORS } from '../../pricing/ceiling-price'
import { LISTED_PRICES_BY_VENDOR } from '../../pricing/price-table'
import { VENDOR_APIS } from '../../vendors/vendor-apis'

/** Who is asked for models. A new model of any other vendor would have no price. */
export const DISCOVERY_VENDORS = CEILING_VENDORS

const VALID_ID = /^[A-Za-z0-9._-]{1,128}$/

/** A model as it was on one day. */
const SNAPSHOT = /-(?:\d{8}|\d{4}-\d{2}-\d{2})$/

/** Models whose listed price also holds for every id that begins with theirs: those are variants, not new. */
const PREFIX_PRICED_KEYS = tableOf(SEAT_VENDORS, (vendor) =>
  Object.entries(LISTED_PRICES_BY_VENDOR[vendor])
    .filter(([, { snapshotsOnly }]) => snapshotsOnly !== true)
    .map(([model]) => model),
)

export function builtInIds(vendor: SeatVendor): readonly string[] {
  return seatCatalogModels({ vendor, access: 'api' }).map((model) => model.id)
}

/** Whether a model of that id would be new. */
export function eligible(vendor: SeatVendor, id: string, builtIn: readonly string[]): boolean {
  const { modelList } = VENDOR_APIS[vendor]
  return (
    modelList !== null &&
    VALID_ID.test(id) &&
    modelList.ids.test(id) &&
    !SNAPSHOT.test(id) &&
    !builtIn.includes(id) &&
    !modelList.olderModels.includes(id) &&
    !PREFIX_PRICED_KEYS[vendor].some((model) => id.startsWith(`${model}-`)) &&
    !id.split('-').some((segment) => modelList.excludedWords.includes(segment))
  )
}
