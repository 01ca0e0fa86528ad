/** The seats of a live question. None of them starts a call for a question that is gone. */
import { mkdirSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatProvider } from '../../../../shared/seats/seat-providers'
import type { ChatSeat } from '../../../seats/chat-seat'
import { SEATS_DIRECTORY } from '../../store/question-folders'
import { liveMaterialSource } from '../seat-materials'
import type { ServiceCore } from '../service-core'
import { settled } from '../settled'
import type { QuestionRecord } from './live-question'

/**
 * Builds the seat for one slot and returns it only inside the guard, so no caller holds the bare
 * seat. The material source gets the record itself, so files added later reach this seat without a
 * new one.
 */
export function makeSeat(
  service: ServiceCore,
  live: QuestionRecord,
  slot: SeatSlot,
  provider: SeatProvider,
  generation = 0,
): ChatSeat {
  const { seatFactory, userData, managedSearchFactory } = service.deps
  const seat = seatFactory(
    slot,
    provider,
    workspace(userData, live.questionId, slot, generation),
    liveMaterialSource(live),
    live.search,
    managedSearchFactory === undefined ? null : live.managedSearch,
    live.searchLedgers,
  )
  return guardSeat(service, live, seat)
}

/** A seat's own folder, made if it is missing. Each switch of a seat begins a new generation. */
function workspace(userData: string, questionId: string, slot: SeatSlot, generation: number): string {
  // Generation 0 of slot A works in `A`, generation 2 in `A-2`, so a later seat does not find the
  // files of an earlier one.
  const folder = join(
    userData,
    SEATS_DIRECTORY,
    questionId,
    generation === 0 ? slot : `${slot}-${generation}`,
  )
  // With `recursive`, a folder that already exists is no error; the mode counts only for folders
  // made here.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  // Resolves symbolic links, which works only once the folder exists.
  return realpathSync(folder)
}

/**
 * Optional methods are copied only if the seat has them, so a caller can still test for their
 * presence.
 */
export function guardSeat(service: ServiceCore, live: QuestionRecord, seat: ChatSeat): ChatSeat {
  return {
    slot: seat.slot,
    identity: () => seat.identity(),
    capabilities: () => seat.capabilities(),
    ...(seat.identityFor && { identityFor: seat.identityFor.bind(seat) }),
    ...(seat.searchedAddresses && { searchedAddresses: seat.searchedAddresses.bind(seat) }),
    ...(seat.lacksSearch && { lacksSearch: seat.lacksSearch.bind(seat) }),
    ...(seat.replyFailure && { replyFailure: seat.replyFailure.bind(seat) }),
    call: async (request, marks, signal) => {
      // Checked at each call, since the question may have gone after the seat was made. A throw
      // here rejects the call before the seat is reached.
      service.assertMayRun(live.questionId, live)
      return await seat.call(request, marks, signal)
    },
    close: async () => await seat.close?.(),
    idle: async () => await seat.idle?.(),
  }
}

export async function closeSeats({ seats }: QuestionRecord): Promise<void> {
  await Promise.all(Object.values(seats).map((seat) => settled(() => seat.close?.())))
}

/**
 * `startRun` awaits this before a run's last write. A seat without `idle` counts as idle at once,
 * and one that fails does not hold up the others.
 */
export async function seatsIdle({ seats }: QuestionRecord): Promise<void> {
  await Promise.all(Object.values(seats).map((seat) => settled(() => seat.idle?.())))
}
