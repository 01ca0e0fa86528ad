/** Puts another seat in the place of one that failed, and finds the model that the user has chosen for it since. */
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { openFailures } from '../../../../shared/rules/seat-failures'
import type { ChatSeat } from '../../../seats/chat-seat'
import { type ResolvedSeat, resolveSeatOf } from '../../../seats/seat-choices'
import { annotateMaterials, newToSeat } from '../seat-materials'
import type { ServiceCore } from '../service-core'
import { settled } from '../settled'
import { type LiveQuestion, type RunState, type Seating, seatingOf } from './live-question'
import { makeSeat } from './seats'

type Replacement = {
  readonly slot: SeatSlot
  readonly seat: ResolvedSeat
  /** The detail of the old seat's failure. */
  readonly reason: string
}
type Replaced = Pick<LiveQuestion, keyof Seating | keyof RunState | 'materials' | 'seatSwitches'>

/** The failed seats for whose vendors the settings name another model by now. An answered question has none. */
export function modelsChosenSince({ deps }: ServiceCore, live: LiveQuestion): readonly Replacement[] {
  const version = live.engine.state.current
  if (version === null || version.committed) return []
  const failures = openFailures(version)
  return SEAT_SLOTS.flatMap((slot) => {
    const failure = failures.findLast((each) => each.slot === slot)
    const { vendor, model } = live.providers[slot]
    const seat = failure && resolveSeatOf(vendor, live.tier, deps)
    return seat && seat.provider.model !== model ? { slot, seat, reason: failure.detail } : []
  })
}

/** Nothing changes when it rejects. */
export async function replaceSeat(
  service: ServiceCore,
  live: LiveQuestion,
  { slot, seat: resolved, reason }: Replacement,
): Promise<void> {
  const seating = live.tier === 'single' ? seatingOf(resolved) : withSeat(live, slot, resolved)
  const materials = await materialsFor(live, slot, seating.providers)
  service.assertMayRun(live.questionId, live)
  const seatSwitches = live.seatSwitches.concat({
    slot,
    from: live.providers[slot],
    to: resolved.provider,
    reason,
    questionVersion: live.engine.state.snapshot.questionVersion,
    at: service.now(),
  })
  const seat = makeSeat(service, live, slot, resolved.provider, seatSwitches.length)
  // Written as still failed, with the old seat's failure gone, the question would read as an internal error.
  const status = live.status === 'committed' ? 'committed' : 'running'
  const run: RunState = { status, offers: [], failure: null }
  enterSeat(live, slot, seat, { ...seating, ...run, materials, seatSwitches })
}

function withSeat(
  { providers, fallbacks }: Seating,
  slot: SeatSlot,
  { provider, fallback }: ResolvedSeat,
): Seating {
  return { providers: { ...providers, [slot]: provider }, fallbacks: { ...fallbacks, [slot]: fallback } }
}

/** A message that arrives meanwhile may bring further files. */
async function materialsFor(
  live: LiveQuestion,
  slot: SeatSlot,
  providers: Seating['providers'],
): Promise<LiveQuestion['materials']> {
  const { materials, directory, tier } = live
  const annotated = await annotateMaterials(
    newToSeat(materials, slot),
    directory,
    providers,
    tier === 'single',
  )
  return live.materials === materials ? annotated : await materialsFor(live, slot, providers)
}

/** The engine's event is written with the record as it stands, so the record changes first, and back on a refusal. */
function enterSeat(live: LiveQuestion, slot: SeatSlot, seat: ChatSeat, replaced: Replaced): void {
  const { providers, fallbacks, status, offers, failure, materials, seatSwitches } = live
  const before: Replaced = { providers, fallbacks, status, offers, failure, materials, seatSwitches }
  const old = live.seats[slot]
  Object.assign(live, replaced)
  try {
    live.engine.replaceSeat(slot, seat)
  } catch (error) {
    Object.assign(live, before)
    void settled(() => seat.close?.())
    throw error
  }
  void settled(() => old?.close?.())
}
