/** What each seat would change in the two replies, and whether the other one has spoken of it. */
import { splitSentences } from '../../../basics/sentences'
import { isEitherIn, timesIn, turnsRound, wordsIn } from '../../../markdown/difference'
import type { Summary } from '../../../question/answer/first-answer'
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { summaryOf, textsOf } from '../../summaries'
import { allFindings, ISSUE_VERDICTS } from '../../verdicts/check-verdicts'
import { remembered } from './remembered'

/**
 * All that a seat would change in the two replies, on which the other one has the last word. Nothing before both checks are in:
 * a change that the next moment takes back would only confuse.
 */
export function proposedBy({ checked, crossChecks }: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return (checked !== null && crossChecks[slot]?.edits) || []
}

/** What the other seat would change in the reply. */
export function changesByOther(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return proposedBy(version, otherSlot(slot)).filter(({ isOwn }) => !isOwn)
}

/** What its author would put right in the reply since it has seen the other one. */
export function ownCorrections(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return proposedBy(version, slot).filter(({ isOwn }) => isOwn)
}

/** Whoever proposes them. */
export function allChanges(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  return [...changesByOther(version, slot), ...ownCorrections(version, slot)]
}

/** The changes that turn the reply round from its first word on. */
export const openingChanges = remembered((version, slot): readonly AnswerEdit[] => {
  const { lead } = writtenSummary(version, slot)
  return changesByOther(version, slot).filter((edit) => turnsRound(lead, edit))
})

/** Whether the change is one of the sentence with which the reply begins, and perhaps of those behind it. */
export function isInBeginning(
  version: VersionState,
  slot: SeatSlot,
  { passage }: Pick<AnswerEdit, 'passage'>,
): boolean {
  const [beginning, words] = [firstWords(version, slot), wordsIn(passage)]
  return isEitherIn(beginning, words)
}

const firstWords = remembered((version, slot) => {
  const [first = ''] = splitSentences(writtenSummary(version, slot).lead)
  return wordsIn(first)
})

export function writtenSummary({ initial }: VersionState, slot: SeatSlot): Summary {
  const answer = initial[slot]
  return answer === undefined ? { lead: '', points: [] } : summaryOf(answer)
}

/** How often words stand in the reply as its author wrote it. */
export const timesWritten = remembered((version, slot) =>
  timesIn(textsOf(writtenSummary(version, slot)).join('\n')),
)

/** Whether the seat still has to say what it makes of a change that the other one proposes. */
export function awaitsSeat(version: VersionState, slot: SeatSlot): boolean {
  return proposedBy(version, otherSlot(slot)).some(({ word }) => word === undefined)
}

/** Whether both seats have spoken of every change. */
export function areAllHeard(version: VersionState): boolean {
  return !SEAT_SLOTS.some((slot) => awaitsSeat(version, slot))
}

/** Whoever was not heard in time counts as unsure, but never said so. */
export function hasSpoken({ word }: Pick<AnswerEdit, 'word'>): boolean {
  return word !== undefined && (word.right !== 'unsure' || word.reason !== '')
}

/** What the author's own check held against the claims that a change of its reply rests on. */
export function objectionsTo(
  version: VersionState,
  slot: SeatSlot,
  { ownClaimIds = [] }: AnswerEdit,
): CheckFinding[] {
  const check = version.crossChecks[slot]
  if (check === undefined) return []
  return allFindings(check).filter(
    ({ targetClaimId, verdict }) => ISSUE_VERDICTS.has(verdict) && ownClaimIds.includes(targetClaimId),
  )
}
