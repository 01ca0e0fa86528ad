/** What the window may send on the channels of the API keys. */
import { z } from 'zod'
import { boundedText } from '../../basics/bounded-text'
import {
  API_CREDENTIAL_PROVIDER_NAMES,
  CREDENTIAL_KEY_MAX_LENGTH,
  CREDENTIAL_KEY_MIN_LENGTH,
} from '../limits'
import { emptyInput } from './fields'

const credentialProviderSchema = z.enum(API_CREDENTIAL_PROVIDER_NAMES)

/**
 * The schema trims blanks around a pasted key, so the parsed value can be shorter than the text
 * sent.
 */
const apiKey = boundedText(
  { min: CREDENTIAL_KEY_MIN_LENGTH, max: CREDENTIAL_KEY_MAX_LENGTH },
  z.string().trim(),
)

/**
 * An empty value falls short of the minimum of 8, so `credentials.set` cannot blank a key;
 * `credentials.clear` is separate.
 */
export const credentialIpcSchemas = {
  'credentials.status': emptyInput,
  'credentials.set': z.strictObject({ provider: credentialProviderSchema, value: apiKey }),
  'credentials.clear': z.strictObject({ provider: credentialProviderSchema }),
} as const
