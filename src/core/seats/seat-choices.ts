/**
 * Fixes the seats of a question when it is asked, revived or given a new seat: the user's choice, held
 * against what can run and against the models that the vendor lists now.
 */
import type { QuestionTier, SeatSlot } from '../../shared/question/vocabulary'
import {
  CHAT_ORGANIZER_POLICY_SETTING_KEY,
  CHAT_SEATS_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  type ChatSeatsView,
  chatOrganizerPolicyFromSettings,
  chatSeatsFromSettings,
  chatSingleSeatFromSettings,
  organizerOf,
  type PairTier,
} from '../../shared/seats/chat-seats'
import {
  isLegalSeatCombination,
  type SeatAccessMode,
  type SeatModelFallback,
  type SeatProvider,
  type SeatVendor,
  sameSeatVendor,
  seatCombinationMessage,
  seatVendorDuplicateMessage,
} from '../../shared/seats/seat-providers'
import { seatCatalogModels } from '../../shared/seats/static-models'

export type SettingsReader = { get(key: string): unknown }

type SeatModelLists = {
  /** The model ids that the vendor lists now; undefined where only the built-in list is known. */
  readonly catalogModels?: (vendor: SeatVendor, access: SeatAccessMode) => readonly string[] | undefined
}

export type SeatChoiceDeps = SeatModelLists & { readonly settings: SettingsReader }

/** A seat with its model fixed; `fallback` tells that the chosen model had to be replaced. */
export type ResolvedSeat = {
  readonly provider: SeatProvider
  readonly fallback: SeatModelFallback | null
}

export type ResolvedSeatPair = Readonly<Record<SeatSlot, ResolvedSeat>> & { readonly organizer: SeatSlot }

/** Throws "CHAT_SEAT_MODEL_UNKNOWN: ..." when neither the seat nor the vendor's list names a model. */
export function namedSeat(provider: SeatProvider, deps: SeatModelLists): ResolvedSeat {
  const requested = provider.model.trim()
  const listed = modelIds(provider, deps)
  if (requested !== '' && (listed.length === 0 || listed.includes(requested))) {
    return { provider: { ...provider, model: requested }, fallback: null }
  }
  const used = listed[0]
  if (used === undefined) {
    throw new Error(`CHAT_SEAT_MODEL_UNKNOWN: ${provider.vendor} ${provider.engine} reports no model to run`)
  }
  return {
    provider: { ...provider, model: used },
    fallback: requested === '' ? null : { requested, used, reason: 'not_in_live_list' },
  }
}

function modelIds(provider: SeatProvider, deps: SeatModelLists): readonly string[] {
  const ids =
    deps.catalogModels?.(provider.vendor, provider.access) ??
    seatCatalogModels(provider).map((model) => model.id)
  return ids.filter((id) => id.trim() !== '')
}

/** Throws unless the seat can run at all and leaves the two seats of a pair with different vendors. */
export function assertSwitchable(seat: SeatProvider, other: SeatProvider): void {
  assertRunnable(seat)
  if (sameSeatVendor(seat.vendor, other.vendor)) throw new Error(seatVendorDuplicateMessage(seat.vendor))
}

/** Throws "SEAT_PROVIDER_UNSUPPORTED: ..." for a vendor, access and engine that do not go together. */
export function assertRunnable(seat: SeatProvider): void {
  if (!isLegalSeatCombination(seat)) throw new Error(seatCombinationMessage(seat))
}

export function resolveSeatPair(tier: PairTier, deps: SeatChoiceDeps): ResolvedSeatPair {
  const pair = chatSeatsFromSettings(deps.settings.get(CHAT_SEATS_SETTING_KEY)).seats[tier]
  assertSwitchable(pair.A, pair.B)
  return {
    A: namedSeat(pair.A, deps),
    B: namedSeat(pair.B, deps),
    organizer: organizerOf(pair, tier === 'deep' ? deepPolicy(deps.settings) : 'default'),
  }
}

export function resolveSingleSeat(deps: SeatChoiceDeps): ResolvedSeat {
  const { single } = chatSeatsView(deps.settings)
  assertRunnable(single)
  return namedSeat(single, deps)
}

/** The seat that the user has chosen by now on that vendor; null where the tier has none. */
export function resolveSeatOf(
  vendor: SeatVendor,
  tier: QuestionTier,
  deps: SeatChoiceDeps,
): ResolvedSeat | null {
  const chosen = chatSeatsView(deps.settings)
  const seats = tier === 'single' ? [chosen.single] : [chosen[tier].A, chosen[tier].B]
  const seat = seats.find((each) => each.vendor === vendor)
  return seat === undefined ? null : namedSeat(seat, deps)
}

/** The chosen seats of every tier, as the window shows them. */
export function chatSeatsView(settings: SettingsReader): ChatSeatsView {
  const { seats, source } = chatSeatsFromSettings(settings.get(CHAT_SEATS_SETTING_KEY))
  const single = chatSingleSeatFromSettings(settings.get(CHAT_SINGLE_SEAT_SETTING_KEY), seats).seat
  const quickOrganizer = organizerOf(seats.quick, 'default')
  return {
    quick: seats.quick,
    deep: seats.deep,
    source,
    organizer: quickOrganizer,
    organizerByTier: { quick: quickOrganizer, deep: organizerOf(seats.deep, deepPolicy(settings)) },
    single,
  }
}

/** The organiser can be set for the deep tier alone, and only by hand in the settings file: the window has no field for it. */
function deepPolicy(settings: SettingsReader) {
  return chatOrganizerPolicyFromSettings(settings.get(CHAT_ORGANIZER_POLICY_SETTING_KEY))
}
