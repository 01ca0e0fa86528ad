/** Which models are sent pictures: every model of some vendors, unless it refused them a short while ago. */
import { ownValue } from '../../../shared/basics/own-value'
import { SEAT_VENDORS } from '../../../shared/seats/vendors'
import { modelRecordsOf, VENDOR_APIS } from '../../vendors/vendor-apis'

/** The models that are known to read pictures. Any other model of these vendors is on trial. */
export const PICTURE_MODELS: Readonly<Record<string, readonly string[]>> = Object.freeze(
  Object.fromEntries(
    SEAT_VENDORS.filter((vendor) => VENDOR_APIS[vendor].pictures === 'direct').map((vendor) => [
      vendor,
      modelRecordsOf(vendor).flatMap(([id, { pictures }]) => (pictures === 'direct' ? id : [])),
    ]),
  ),
)

/** How long a refusal is remembered. */
export const NO_IMAGES_TTL_MS = 30 * 60 * 1000

/** When a model refused pictures and then answered without them; for all questions of this run. */
const refusedAt = new Map<string, number>()

function keyOf(vendor: string, model: string): string {
  return `${vendor}\0${model}`
}

export function pictureModelVerified(vendor: string, model: string): boolean {
  return ownValue(PICTURE_MODELS, vendor)?.includes(model) === true
}

export function pictureModelAllowed(vendor: string, model: string, now = Date.now()): boolean {
  return ownValue(PICTURE_MODELS, vendor) !== undefined && !noImagesRemembered(vendor, model, now)
}

export function noImagesRemembered(vendor: string, model: string, now = Date.now()): boolean {
  const at = refusedAt.get(keyOf(vendor, model))
  return at !== undefined && now - at < NO_IMAGES_TTL_MS
}

export function rememberNoImages(vendor: string, model: string, now = Date.now()): void {
  for (const [key, at] of refusedAt) {
    if (now - at >= NO_IMAGES_TTL_MS) refusedAt.delete(key)
  }
  refusedAt.set(keyOf(vendor, model), now)
}
