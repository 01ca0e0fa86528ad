/** What the window may send on the channels of the API keys. */
import { z } from 'zod'
import { boundedText } from '../../basics/bounded-text'
import { keysOf } from '../../basics/tables'
import { EXPERIMENTAL_SEAT_VENDORS } from '../../seats/seat-providers'
import { SEAT_VENDORS, VENDORS } from '../../seats/vendors'
import { emptyInput } from './fields'

export const CREDENTIAL_KEY_MIN_LENGTH = 8
export const CREDENTIAL_KEY_MAX_LENGTH = 1_000

/** A vendor's API key has the name of the vendor. */
export const CREDENTIAL_PROVIDER_NAMES = keysOf(VENDORS).filter((vendor) => !VENDORS[vendor].experimental)
export const MINIMAX_API_CREDENTIAL = 'minimax'
export const MINIMAX_SUBSCRIPTION_CREDENTIAL = 'minimax-subscription'

/** No caller at present, since no experimental vendor is offered. */
export const EXPERIMENTAL_CREDENTIAL_PROVIDER_NAMES = [
  MINIMAX_API_CREDENTIAL,
  MINIMAX_SUBSCRIPTION_CREDENTIAL,
] as const

export const API_CREDENTIAL_PROVIDER_NAMES = [...CREDENTIAL_PROVIDER_NAMES, ...EXPERIMENTAL_SEAT_VENDORS]

/** Every name under which a key may be stored. */
export const KEY_NAMES = [...SEAT_VENDORS, MINIMAX_SUBSCRIPTION_CREDENTIAL] as const
export type KeyName = (typeof KEY_NAMES)[number]

const credentialProviderSchema = z.enum(API_CREDENTIAL_PROVIDER_NAMES)

const apiKey = boundedText(
  { min: CREDENTIAL_KEY_MIN_LENGTH, max: CREDENTIAL_KEY_MAX_LENGTH },
  z.string().trim(),
)

export const credentialIpcSchemas = {
  'credentials.status': emptyInput,
  'credentials.set': z.strictObject({ provider: credentialProviderSchema, value: apiKey }),
  'credentials.clear': z.strictObject({ provider: credentialProviderSchema }),
} as const
