/** What the user can do that is right whichever AI is, where more than a detail is in dispute. */
import { differenceOf, says, turnsRound } from '../../../markdown/difference'
import type { AnswerEdit, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot } from '../../../question/vocabulary'
import { editsThatAre } from '../changes/fates'
import { areBothHarmful, isHarmlessAddition, isOldHarmful, isOnlyNewHarmful } from '../changes/harm'
import { hasEveryChangeAWord, hasSpoken, writtenSummary } from '../changes/proposed'
import { DIFFERING } from './edited-reply'
import { leadingReplies } from './leading-reply'

/**
 * It is read before all else, so it speaks of what turns the reply round rather than of a step. If only the other AI's words are
 * dangerous, it says nothing of them: "The two AIs disagree whether an open window helps" would invite the user to try.
 */
export function settlingOf(version: VersionState): string | null {
  if (!hasEveryChangeAWord(version)) return null
  // If nobody has judged the disputes of the first reply, those of the opposite one count.
  const disputed = leadingReplies(version)
    .map(({ edits }) =>
      edits.filter((edit) => DIFFERING.has(edit.kind) && hasSpoken(edit) && !isHarmlessAddition(edit)),
    )
    .find((edits) => edits.length > 0)
  const settling = disputed?.filter(({ word }) => word?.settle) ?? []
  const turning = settling.find((edit) => turnsRound(writtenSummary(version, edit.slot).lead, edit))
  const isInviting = turning !== undefined && isOnlyNewHarmful(turning)
  const harmful = disputed?.find(areBothHarmful)
  // Beside such a dispute only a step is worth telling that keeps somebody from harm.
  const step = settling.find((edit) => (isInviting ? isOldHarmful(edit) : !isOnlyNewHarmful(edit)))
  const settled = (isInviting ? null : turning) ?? step ?? (harmful && settledByOther(version, harmful))
  return settled?.word?.settle ?? null
}

/**
 * An AI that is sure of its own dose sees nothing to settle. But the other one may have, of the same dose in its own reply.
 */
function settledByOther(version: VersionState, harmful: ShownEdit): AnswerEdit | undefined {
  return editsThatAre('refused', version, otherSlot(harmful.slot)).find(
    (edit) => edit.word?.settle && says(harmful.passage, differenceOf(edit).fresh),
  )
}
