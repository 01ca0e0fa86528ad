/** What each AI would change in the two replies, and whether the other AI has had its last word on that. */
import { splitSentences } from '../../../basics/sentences'
import { isEitherIn, timesIn, turnsRound, wordsIn } from '../../../markdown/difference'
import { plainWords, sheetOf } from '../../../markdown/sheet'
import type { Summary } from '../../../question/answer/first-answer'
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { summaryOf, textsOf } from '../../summaries'
import { allFindings, ISSUE_VERDICTS } from '../../verdicts/check-verdicts'
import { remembered } from './remembered'

/**
 * All that the proposer would change, in the other reply and in its own. None before both checks are in: the second check may
 * take back what the first one says.
 */
export function proposedBy(
  { checked, crossChecks }: VersionState,
  proposer: SeatSlot,
): readonly AnswerEdit[] {
  return (checked !== null && crossChecks[proposer]?.edits) || []
}

/** What the other AI would change in this author's reply. */
export function changesByOther(version: VersionState, author: SeatSlot): readonly AnswerEdit[] {
  return proposedBy(version, otherSlot(author)).filter(({ isOwn }) => !isOwn)
}

/** What the author would put right in its own reply, since it has seen the other one. */
export function ownCorrections(version: VersionState, author: SeatSlot): readonly AnswerEdit[] {
  return proposedBy(version, author).filter(({ isOwn }) => isOwn)
}

/** All changes of this author's reply, its own corrections last. */
export function allChanges(version: VersionState, author: SeatSlot): readonly AnswerEdit[] {
  return [...changesByOther(version, author), ...ownCorrections(version, author)]
}

/** The other AI's changes that turn this reply round from its first word on, as "No, don't" for "Yes, do". */
export const openingChanges = remembered((version, slot): readonly AnswerEdit[] => {
  const { lead } = writtenSummary(version, slot)
  return changesByOther(version, slot).filter((edit) => turnsRound(lead, edit))
})

/** Whether the change is about the first sentence of the reply, alone or with those behind it. */
export function isInBeginning(
  version: VersionState,
  slot: SeatSlot,
  { passage }: Pick<AnswerEdit, 'passage'>,
): boolean {
  return isEitherIn(firstSentence(version, slot), wordsIn(passage))
}

/** The words of the first sentence. */
export const firstSentence = remembered((version, slot) => {
  // A stop in bold ends a sentence too.
  const [first = ''] = splitSentences(plainWords(sheetOf(writtenSummary(version, slot).lead)))
  return wordsIn(first)
})

export function writtenSummary({ initial }: VersionState, slot: SeatSlot): Summary {
  const answer = initial[slot]
  return answer === undefined ? { lead: '', points: [] } : summaryOf(answer)
}

/** The whole reply as its author wrote it. */
export function writtenText(version: VersionState, slot: SeatSlot): string {
  return textsOf(writtenSummary(version, slot)).join('\n')
}

/** How often words stand there. */
export const timesWritten = remembered((version, slot) => timesIn(writtenText(version, slot)))

/** Whether the judge has yet to speak of a change that the other AI proposes. */
export function awaitsJudge(version: VersionState, judge: SeatSlot): boolean {
  return proposedBy(version, otherSlot(judge)).some(({ word }) => word === undefined)
}

/** Whether each change has its judge's word, be it the empty one of a judge that did not answer in time. */
export function hasEveryChangeAWord(version: VersionState): boolean {
  return !SEAT_SLOTS.some((slot) => awaitsJudge(version, slot))
}

/** Whether the judge has said something of the change. One that was not heard in time counts as unsure, without a reason. */
export function hasSpoken({ word }: Pick<AnswerEdit, 'word'>): boolean {
  return word !== undefined && (word.right !== 'unsure' || word.reason !== '')
}

/** Whether this AI has said anything with its last word. A correction that both propose alike tells nothing of that. */
export function wasHeard(version: VersionState, judge: SeatSlot): boolean {
  return proposedBy(version, otherSlot(judge)).some((edit) => !edit.isByBoth && hasSpoken(edit))
}

/** What this author's own check has held against the claims of the other AI on which a change of the author's reply rests. */
export function objectionsTo(
  version: VersionState,
  author: SeatSlot,
  { ownClaimIds = [] }: AnswerEdit,
): CheckFinding[] {
  const check = version.crossChecks[author]
  if (check === undefined) return []
  return allFindings(check).filter(
    ({ targetClaimId, verdict }) => ISSUE_VERDICTS.has(verdict) && ownClaimIds.includes(targetClaimId),
  )
}
