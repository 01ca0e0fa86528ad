/**
 * The seats that the user has chosen for each tier, as the settings hold them, and which seat of a pair lays
 * out the answer. A missing or broken setting never fails: the defaults stand in.
 */
import { z } from 'zod'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../question/vocabulary'
import {
  SEAT_VENDOR_DUPLICATE,
  type SeatProvider,
  type SeatVendor,
  sameSeatVendor,
  seatVendorDuplicateMessage,
} from './seat-providers'
import { seatSettingProviderSchema } from './seat-schemas'

export const CHAT_SEATS_SETTING_KEY = 'chatSeats'
export const CHAT_SINGLE_SEAT_SETTING_KEY = 'chatSingleSeat'
export const CHAT_ORGANIZER_POLICY_SETTING_KEY = 'chatOrganizerPolicy'
export const SEAT_PROVIDERS_SETTING_KEY = 'seatProviders'

export type SeatPair = Readonly<Record<SeatSlot, SeatProvider>>

/** The tiers that put a question to two seats. */
export type PairTier = 'quick' | 'deep'
type ChatSeats = Readonly<Record<PairTier, SeatPair>>

type SeatsSource = 'stored' | 'default'

/** "peer" takes the seat that would not organise by default; a slot names it outright. */
export const CHAT_ORGANIZER_POLICIES = ['default', 'peer', ...SEAT_SLOTS] as const
type ChatOrganizerPolicy = (typeof CHAT_ORGANIZER_POLICIES)[number]

/** The seats as the window shows them. */
export type ChatSeatsView = ChatSeats & {
  readonly source: SeatsSource
  /** The organiser of the quick pair. */
  readonly organizer: SeatSlot
  readonly organizerByTier: Readonly<Record<PairTier, SeatSlot>>
  readonly single: SeatProvider
}

export const DEFAULT_CHAT_SEATS: ChatSeats = Object.freeze({
  quick: Object.freeze({
    A: defaultSeat('anthropic', 'claude-sonnet-5-5', 'low'),
    B: defaultSeat('openai', 'gpt-6.1-sol', 'low'),
  }),
  deep: Object.freeze({
    A: defaultSeat('anthropic', 'claude-opus-5-5', 'high'),
    B: defaultSeat('openai', 'gpt-6.1-sol', 'high'),
  }),
})

function defaultSeat(vendor: SeatVendor, model: string, effort: string): SeatProvider {
  return Object.freeze({ vendor, access: 'api', engine: 'direct', model, effort })
}

function pairWithMessage(duplicateMessage: (vendor: SeatVendor) => string) {
  return z
    .strictObject({ A: seatSettingProviderSchema, B: seatSettingProviderSchema })
    .superRefine(({ A, B }, context) => {
      if (!sameSeatVendor(A.vendor, B.vendor)) return
      context.addIssue({ code: 'custom', path: ['B', 'vendor'], message: duplicateMessage(B.vendor) })
    })
}

const pairSchema = pairWithMessage((vendor) => `${SEAT_VENDOR_DUPLICATE}: both Chat seats use ${vendor}`)
export const chatSeatsSchema = z.strictObject({ quick: pairSchema, deep: pairSchema })
export const chatSingleSeatSchema = seatSettingProviderSchema
export const seatProvidersSchema = pairWithMessage(seatVendorDuplicateMessage)

/** The stored pairs when all of them are sound; one bad field brings back every default. */
export function chatSeatsFromSettings(value: unknown): {
  readonly seats: ChatSeats
  readonly source: SeatsSource
} {
  const stored = chatSeatsSchema.safeParse(value)
  return stored.success
    ? { seats: stored.data, source: 'stored' }
    : { seats: structuredClone(DEFAULT_CHAT_SEATS), source: 'default' }
}

export function chatSingleSeatFromSettings(
  value: unknown,
  seats: ChatSeats,
): { readonly seat: SeatProvider; readonly source: SeatsSource } {
  const stored = chatSingleSeatSchema.safeParse(value)
  return stored.success
    ? { seat: stored.data, source: 'stored' }
    : { seat: { ...seats.quick.A }, source: 'default' }
}

export function chatOrganizerPolicyFromSettings(value: unknown): ChatOrganizerPolicy {
  return CHAT_ORGANIZER_POLICIES.find((policy) => policy === value) ?? 'default'
}

/** The seat of a pair that lays out the answer. */
export function organizerOf(pair: SeatPair, policy: ChatOrganizerPolicy): SeatSlot {
  const usual = pair.B.vendor === 'anthropic' && pair.A.vendor !== 'anthropic' ? 'B' : 'A'
  switch (policy) {
    case 'default':
      return usual
    case 'peer':
      return otherSlot(usual)
    case 'A':
    case 'B':
      return policy
  }
}
