/** A stop and the end of the application also cut the checks of the draft that the user has written on after. */
import { SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { sourcesNamedIn } from '../../../version/named-sources'
import { present } from '../../../version/version-state'
import type { Stage } from '../stage'
import { checkCall, checkMode } from './check-call'
import { recordCheck } from './finish-checks'
import { hearAuthors } from './last-word'

/** Whoever goes on, or writes again, learns of its correction after all. No step waits for that. */
export async function finishOvertaken(stage: Stage): Promise<void> {
  const { runner, registry, seating, hearings, history } = stage
  const state = history.findLast(({ readFrom, committed }) => readFrom !== undefined || committed)
  if (!state || state.committed || state.snapshot.tier !== 'quick') return
  if (present(state.initial).length < SEAT_SLOTS.length) return
  await hearings.get(state)
  // After a failure of the newer version they may still be running.
  if (runner.callsOf(state).some(({ outcome }) => outcome === 'running')) return
  hearings.delete(state)
  if (state.checked !== null) return hearAuthors(stage, state)

  const pages = await registry.seatSources(state.snapshot.questionVersion, { named: sourcesNamedIn(state) })
  const missing = SEAT_SLOTS.filter((slot) => state.crossChecks[slot] === undefined)
  const check = async (reviewer: SeatSlot) => {
    const call = await checkCall(stage, state, reviewer, pages, checkMode(state))
    const landed = call && (await runner.runAside(state, call))
    if (landed?.kind === 'check') {
      await recordCheck(stage, state, landed.check, seating.identityOf(reviewer))
    }
  }
  await Promise.all(missing.map(check))
}
