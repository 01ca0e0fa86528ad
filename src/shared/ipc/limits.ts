/**
 * Names and bounds that the window knows before it sends anything. Apart from the schemas that hold them, since
 * the window's first script does without the schema library.
 */
import { keysOf } from '../basics/tables'
import { EXPERIMENTAL_SEAT_VENDORS } from '../seats/seat-providers'
import { SEAT_VENDORS, VENDORS } from '../seats/vendors'

/** The longest question or added message, in UTF-16 units. */
export const MESSAGE_MAX_CHARS = 20_000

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
