/** Puts another seat in the place of one that failed, and runs what that one left undone. */
import { otherSlot, type SeatSlot } from '../../../../shared/question/vocabulary'
import { latestFailure } from '../../../../shared/rules/seat-failures'
import type { SeatProvider } from '../../../../shared/seats/seat-providers'
import { assertRunnable, assertSwitchable, namedSeat } from '../../../seats/seat-choices'
import { replaceSeat } from '../live/replace-seat'
import { startRun } from '../live/run'
import { refreshLive } from '../live/write'
import { revive } from '../revive'
import { NOT_SAVED, type ServiceCore } from '../service-core'

/**
 * Runs as an action of the question and revives it first. A running question or a slot without a
 * failure gives switched: false with a reason, before anything is replaced.
 */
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
    // In the 'single' tier the other slot plays no part; otherwise the wanted seat is checked
    // against the provider there.
    if (live.tier === 'single') assertRunnable(wanted)
    else assertSwitchable(wanted, live.providers[otherSlot(slot)])
    const version = live.engine.state.current
    const failure = version && latestFailure(version.diagnostics, slot, version.seatDiagnosticStarts?.[slot])
    if (!failure) return { switched: false, reason: 'seat_not_failed', resumed: false }

    const seat = namedSeat(wanted, service.deps)
    await replaceSeat(service, live, { slot, seat, reason: failure.detail })
    // A committed version has nothing left to run: the seat is still replaced, and the answer is
    // switched: true with resumed: false.
    const resumed = live.status !== 'committed'
    if (resumed) startRun(service, live, () => live.engine.continueCheck())
    await refreshLive(service, live)
    // Tested after the awaited refresh. By then the seat is replaced and a run may have started,
    // so this error does not mean that nothing changed.
    if (live.persistenceError) throw new Error(NOT_SAVED)
    return { switched: true, reason: null, resumed }
  })
}
