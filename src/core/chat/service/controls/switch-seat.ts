/** Puts another seat in the place of one that failed, and runs what that one left undone. */
import { otherSlot, type SeatSlot } from '../../../../shared/question/vocabulary'
import { latestFailure } from '../../../../shared/rules/seat-failures'
import type { SeatProvider } from '../../../../shared/seats/seat-providers'
import { annotateMaterials, newToSeat } from '../../../materials/intake/seat-materials'
import type { ChatSeat } from '../../../seats/chat-seat'
import { assertRunnable, assertSwitchable, namedSeat, type ResolvedSeat } from '../../../seats/seat-choices'
import { type LiveQuestion, type RunState, type Seating, seatingOf } from '../live/live-question'
import { startRun } from '../live/run'
import { makeSeat } from '../live/seats'
import { refreshLive } from '../live/write'
import { revive } from '../revive'
import { NOT_SAVED, type ServiceCore } from '../service-core'
import { settled } from '../settled'

type Switched = Pick<LiveQuestion, keyof Seating | keyof RunState | 'materials' | 'seatSwitches'>

export function switchSeat(
  service: ServiceCore,
  questionId: string,
  slot: SeatSlot,
  wanted: SeatProvider,
): Promise<{ readonly switched: boolean; readonly reason: string | null; readonly resumed: boolean }> {
  return service.action(questionId, async () => {
    const live = await revive(service, questionId)
    service.assertAvailable(questionId, live)
    if (live.running !== null) return { switched: false, reason: 'running', resumed: false }
    const single = live.tier === 'single'
    if (single) assertRunnable(wanted)
    else assertSwitchable(wanted, live.providers[otherSlot(slot)])
    const version = live.engine.state.current
    const failure = version && latestFailure(version.diagnostics, slot, version.seatDiagnosticStarts?.[slot])
    if (!failure) return { switched: false, reason: 'seat_not_failed', resumed: false }

    const resolved = namedSeat(wanted, service.deps)
    const seating = single ? seatingOf(resolved) : withSeat(live, slot, resolved)
    const materials = await annotateMaterials(
      newToSeat(live.materials, slot),
      live.directory,
      seating.providers,
      single,
    )
    service.assertMayRun(questionId, live)
    const seatSwitches = live.seatSwitches.concat({
      slot,
      from: live.providers[slot],
      to: resolved.provider,
      reason: failure.detail,
      questionVersion: version.snapshot.questionVersion,
      at: service.now(),
    })
    const seat = makeSeat(service, live, slot, resolved.provider, seatSwitches.length)
    const resumed = live.status !== 'committed'
    // Written as still failed, with the old seat's failure gone, the question would read as an internal error.
    const run: RunState = { status: resumed ? 'running' : 'committed', offers: [], failure: null }
    replaceSeat(live, slot, seat, { ...seating, ...run, materials, seatSwitches })

    if (resumed) startRun(service, live, () => live.engine.continueCheck())
    await refreshLive(service, live)
    if (live.persistenceError) throw new Error(NOT_SAVED)
    return { switched: true, reason: null, resumed }
  })
}

function withSeat(
  { providers, fallbacks }: Seating,
  slot: SeatSlot,
  { provider, fallback }: ResolvedSeat,
): Seating {
  return { providers: { ...providers, [slot]: provider }, fallbacks: { ...fallbacks, [slot]: fallback } }
}

/** The engine's event is written with the record as it stands, so the record changes first, and back on a refusal. */
function replaceSeat(live: LiveQuestion, slot: SeatSlot, seat: ChatSeat, switched: Switched): void {
  const { providers, fallbacks, status, offers, failure, materials, seatSwitches } = live
  const before: Switched = { providers, fallbacks, status, offers, failure, materials, seatSwitches }
  const old = live.seats[slot]
  Object.assign(live, switched)
  try {
    live.engine.replaceSeat(slot, seat)
  } catch (error) {
    Object.assign(live, before)
    void settled(() => seat.close?.())
    throw error
  }
  void settled(() => old?.close?.())
}
