/** Which seat of a pair organises the answer. */
import { ownValue } from '../../../shared/basics/own-value'
import type { SeatSlot } from '../../../shared/question/vocabulary'

/** The vendor whose seat organises, by both vendors' names sorted and joined by "+". No pair has one so far. */
const ORGANIZER_BY_PAIR: Readonly<Record<string, string>> = Object.freeze({})

export function organizerFor(
  vendors: Readonly<Record<SeatSlot, string>>,
  override: SeatSlot | null = null,
): SeatSlot {
  if (override !== null) return override
  const preferred = ownValue(ORGANIZER_BY_PAIR, [vendors.A, vendors.B].sort().join('+'))
  return preferred === vendors.B && vendors.A !== vendors.B ? 'B' : 'A'
}
