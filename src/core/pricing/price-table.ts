/** What the vendors charge for their models, out of the vendors' records. */
import { keysOf, tableOf } from '../../shared/basics/tables'
import type { ModelPrice } from '../vendors/vendor-api'
import { modelRecordsOf, VENDOR_APIS } from '../vendors/vendor-apis'

/** By vendor and model id; of a vendor's prices the first that fits counts. */
export const LISTED_PRICES_BY_VENDOR = tableOf(
  keysOf(VENDOR_APIS),
  (vendor): Readonly<Record<string, ModelPrice>> =>
    Object.fromEntries(
      modelRecordsOf(vendor).flatMap(([id, { price }]) => (price === null ? [] : [[id, price]])),
    ),
)
