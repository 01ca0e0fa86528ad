/** The schemas of a seat. */
import { z } from 'zod'
import { boundedText } from '../basics/bounded-text'
import {
  isLegalSeatCombination,
  SEAT_ACCESS_MODES,
  SEAT_ENGINES,
  SEAT_PROVIDER_UNSUPPORTED,
  SEAT_VENDORS,
  seatCombinationMessage,
} from './seat-providers'

/** A key pasted where the name of one belongs begins like this. */
const API_KEY_PREFIX = 'sk-'

const credentialRefSchema = z
  .string()
  .regex(
    /^[a-z][a-z0-9-]{0,62}$/,
    `${SEAT_PROVIDER_UNSUPPORTED}: credentialRef must be a keychain entry name`,
  )
  .refine(
    (name) => !name.startsWith(API_KEY_PREFIX),
    `${SEAT_PROVIDER_UNSUPPORTED}: credentialRef must name a keychain entry, never hold a key`,
  )

/** The schema of a seat around a rule for its model. */
function seatProviderObject<Model extends z.ZodType<string>>(model: Model) {
  return z
    .strictObject({
      vendor: z.enum(SEAT_VENDORS),
      access: z.enum(SEAT_ACCESS_MODES),
      engine: z.enum(SEAT_ENGINES),
      model,
      effort: boundedText({ min: 1, max: 40 }).optional(),
      credentialRef: credentialRefSchema.optional(),
    })
    .superRefine((provider, context) => {
      if (isLegalSeatCombination(provider)) return
      context.addIssue({ code: 'custom', path: ['engine'], message: seatCombinationMessage(provider) })
    })
}

/** A seat that names its model. */
export const seatProviderSchema = seatProviderObject(boundedText({ min: 1, max: 200 }, z.string().trim()))

/** A seat as the settings hold it: an empty model means the vendor's first listed one. */
export const seatSettingProviderSchema = seatProviderObject(
  boundedText({ max: 200 })
    .refine(
      (model) => model === '' || model.trim() !== '',
      `${SEAT_PROVIDER_UNSUPPORTED}: a model must be a name, not blank padding`,
    )
    .transform((model) => model.trim()),
)
