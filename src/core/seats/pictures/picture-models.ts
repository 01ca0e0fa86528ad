/** Which models are sent pictures: every model of two vendors, unless it refused them a short while ago. */
import { ownValue } from '../../../shared/basics/own-value'

/** The models that are known to read pictures. Any other model of these vendors is on trial. */
export const PICTURE_MODELS: Readonly<Record<string, readonly string[]>> = Object.freeze({
  anthropic: ['claude-fable-5-1', 'claude-opus-5-5', 'claude-sonnet-5-5', 'claude-haiku-5-5'],
  openai: [
    'gpt-6.1-sol',
    'gpt-6-astra',
    'gpt-6-sol',
    'gpt-6-luna',
    'gpt-5.6-sol',
    'gpt-5.6-terra',
    'gpt-5.6-luna',
    'gpt-5.5',
  ],
})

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
