/** Which model ids of a vendor's list can be new: the rest are built in, old, dated, or made for another task. */
import { tableOf } from '../../../shared/basics/tables'
import { seatCatalogModels } from '../../../shared/seats/static-models'
import { CEILING_VENDORS } from '../../pricing/ceiling-price'
import { LISTED_PRICES_BY_VENDOR } from '../../pricing/price-table'
import type { ModelList } from '../vendors/vendor-api'
import { VENDOR_APIS } from '../vendors/vendor-apis'

/** Who is asked for models. A new model of any other vendor would have no price. */
export const DISCOVERY_VENDORS = CEILING_VENDORS
export type DiscoveryVendor = (typeof DISCOVERY_VENDORS)[number]

const VALID_ID = /^[A-Za-z0-9._-]{1,128}$/

/** A model as it was on one day. */
const SNAPSHOT = /-(?:\d{8}|\d{4}-\d{2}-\d{2})$/

/** Models whose listed price also holds for every id that begins with theirs: those are variants, not new. */
const PREFIX_PRICED_KEYS = tableOf(DISCOVERY_VENDORS, (vendor) =>
  Object.entries(LISTED_PRICES_BY_VENDOR[vendor])
    .filter(([, { snapshotsOnly }]) => snapshotsOnly !== true)
    .map(([model]) => model),
)

export function builtInIds(vendor: DiscoveryVendor): readonly string[] {
  return seatCatalogModels({ vendor, access: 'api' }).map((model) => model.id)
}

/** Whether a model of that id would be new. */
export function eligible(vendor: DiscoveryVendor, id: string, builtIn: readonly string[]): boolean {
  const { ids, olderModels, excludedWords }: ModelList = VENDOR_APIS[vendor].modelList
  return (
    VALID_ID.test(id) &&
    ids.test(id) &&
    !SNAPSHOT.test(id) &&
    !builtIn.includes(id) &&
    !olderModels.includes(id) &&
    !PREFIX_PRICED_KEYS[vendor].some((model) => id.startsWith(`${model}-`)) &&
    !id.split('-').some((segment) => excludedWords.includes(segment))
  )
}
