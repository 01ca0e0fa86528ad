/** The names of the models whose words a version holds. */
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import { isAnswerPhase, type SeatPhase, type SeatSlot } from '../../../shared/question/vocabulary'
import { SEAT_VENDOR_LABELS } from '../../../shared/seats/seat-providers'

/** By slot, the models that answered and that checked there, under the names that the window gives them. */
export type Voices = Readonly<Record<'authors' | 'reviewers', Readonly<Record<SeatSlot, string>>>>

/** A seat may have been switched since, even between its answer and its check. */
export function voicesOf({ snapshot }: VersionState, phases: readonly PhaseRow[]): Voices {
  const voice = (slot: SeatSlot, spokeIn: (phase: SeatPhase) => boolean) => {
    const speaker = phases.findLast(
      (row) =>
        row.questionVersion === snapshot.questionVersion &&
        row.slot === slot &&
        row.outcome === 'completed' &&
        spokeIn(row.phase),
    )?.identity
    return speaker ? SEAT_VENDOR_LABELS[speaker.vendor].product : `Model ${slot}`
  }
  const inBothSlots = (spokeIn: (phase: SeatPhase) => boolean) => ({
    A: voice('A', spokeIn),
    B: voice('B', spokeIn),
  })
  return { authors: inBothSlots(isAnswerPhase), reviewers: inBothSlots((phase) => phase === 'cross_check') }
}
