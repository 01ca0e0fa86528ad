/** Which AI is asked for a last word, and whose draft the user has before them until it has come. */
import type { PhaseRow } from '../../../question/timing'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { unfinishedAnswer } from '../../deep-answer'
import { firstInSight, unfinishedWriter, wasReadAt } from '../../what-was-read'
import { awaitsJudge, changesByOther, ownCorrections } from '../changes/proposed'
import { leadingSlot } from './leading-reply'
import { sayTheOpposite } from './order'

/**
 * The AIs that have something to judge: what the other AI changes in their reply, or corrects in its own.
 * - Both replies count if each AI would change the other's, or if they say the opposite.
 * - Else these replies count: the one that leads, the one below which the user has sent a further message, and one with a mistake
 *   that both AIs know or make. Put right, that one may come to lead.
 */
export function seatsToHear(version: VersionState): readonly SeatSlot[] {
  const areBothOpen =
    SEAT_SLOTS.every((slot) => changesByOther(version, slot).length > 0) || sayTheOpposite(version)
  // What both put right alike, or one of them has wrong in its own reply too, may bring a reply forward.
  const isOpen = (slot: SeatSlot) =>
    areBothOpen ||
    slot === leadingSlot(version) ||
    slot === version.readFrom ||
    changesByOther(version, slot).some(({ isByBoth, ownPassage }) => isByBoth || ownPassage)
  return SEAT_SLOTS.filter(
    (slot) =>
      (isOpen(slot) && changesByOther(version, slot).length > 0) ||
      (isOpen(otherSlot(slot)) && ownCorrections(version, otherSlot(slot)).length > 0),
  )
}

/** Those of them that have yet to speak. */
export function unheardSeats(version: VersionState): readonly SeatSlot[] {
  return seatsToHear(version).filter((slot) => awaitsJudge(version, slot))
}

/**
 * The version as the window shows it while the answer is still being made, so that no text jumps.
 * - Quick: as if there were no checks yet, if an AI has anything to judge.
 * - Deep: the draft that was read first stays first, unless it was refuted as a whole. The answer is made of both drafts
 *   anyway.
 */
export function asInView(version: VersionState): VersionState {
  const { snapshot, answer, checked, closedAs, synthesis } = version
  if (answer !== null || checked === null) return version
  if (snapshot.tier === 'quick')
    return seatsToHear(version).length > 0 ? { ...version, checked: null } : version
  const isLeft = closedAs !== null && closedAs !== 'committed' && synthesis === null
  const readFrom = version.readFrom ?? firstInSight(version)
  return isLeft || !readFrom ? version : { ...version, readFrom }
}

/** Whose draft stood there at that time to be read as a whole. */
export function draftReadAt(
  version: VersionState,
  phases: readonly PhaseRow[],
  at: number,
  isRunning: boolean,
): SeatSlot | undefined {
  // After a stop, what was written out of both replies has taken the place of the draft.
  const isReplaced = !isRunning && unfinishedAnswer(version) !== null
  const isDraft = version.answer === null && version.snapshot.tier !== 'single' && !isReplaced
  if (!isDraft || !wasReadAt(version, phases, at)) return undefined
  return unfinishedWriter(version, phases) ?? leadingSlot(isRunning ? asInView(version) : version)
}
