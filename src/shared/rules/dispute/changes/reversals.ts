/** What an AI had held against the other one, and has accepted since. */
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { refutes } from '../../verdicts/check-verdicts'
import { editsThatAre } from './fates'
import { hasSpoken, objectionsTo } from './proposed'

type Reversal = {
  /** Who thought again. */
  readonly slot: SeatSlot
  /** What it had called wrong, or without a basis. */
  readonly objection: CheckFinding
  /** The change of its own reply that convinced it. */
  readonly edit: AnswerEdit
}

/** Each objection and each change comes once. */
export function reversalsOf(version: VersionState): Reversal[] {
  // Changes that only follow from another one come last: it was that one which convinced the AI.
  const isConsequence = ({ word }: AnswerEdit) => Number((word?.follows ?? null) !== null)
  // Nor has an AI accepted a claim on which it still upholds a change, or that its author has given up itself.
  const notAccepted = SEAT_SLOTS.flatMap((slot) => [
    ...editsThatAre('refused', version, slot).flatMap(({ claimIds = [] }) => claimIds),
    ...claimsGivenUp(version, slot),
  ])
  const reversals = SEAT_SLOTS.flatMap((slot) =>
    editsThatAre('agreed', version, slot)
      // Where the AI could not be asked, a page has decided, and it has accepted nothing.
      .filter(hasSpoken)
      .sort((one, other) => isConsequence(one) - isConsequence(other))
      .flatMap((edit) =>
        objectionsTo(version, slot, edit)
          .filter((objection) => refutes(objection) && !notAccepted.includes(objection.targetClaimId))
          .map((objection) => ({ slot, objection, edit })),
      ),
  )
  const told: Reversal[] = []
  for (const next of reversals) {
    const isKnown = told.some(({ objection, edit }) => objection === next.objection || edit === next.edit)
    if (!isKnown) told.push(next)
  }
  return told
}

/** The claims of this author that it has not upheld itself, though the other AI has taken back what it held against them. */
export function claimsGivenUp(version: VersionState, slot: SeatSlot): readonly string[] {
  return editsThatAre('takenBack', version, slot)
    .filter(({ word }) => word?.right !== 'passage')
    .flatMap(({ claimIds = [] }) => claimIds)
}
