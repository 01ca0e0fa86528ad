/** What the window may send on the channels of the API keys. */
import { z } from 'zod'
import { emptyInput } from './fields'

export const CREDENTIAL_KEY_MIN_LENGTH = 8
export const CREDENTIAL_KEY_MAX_LENGTH = 1_000

export const API_CREDENTIAL_PROVIDER_NAMES = [
  'anthropic',
  'openai',
  'deepseek',
  'moonshot',
  'minimax',
] as const

export const credentialProviderSchema = z.enum(API_CREDENTIAL_PROVIDER_NAMES)

const apiKey = z.string().trim().min(CREDENTIAL_KEY_MIN_LENGTH).max(CREDENTIAL_KEY_MAX_LENGTH)

export const credentialIpcSchemas = {
  'credentials.status': emptyInput,
  'credentials.set': z.strictObject({ provider: credentialProviderSchema, value: apiKey }),
  'credentials.clear': z.strictObject({ provider: credentialProviderSchema }),
} as const
