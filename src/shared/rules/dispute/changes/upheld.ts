/** The changes of a reply that still count once both AIs have spoken: they enter its text, or are told as a dispute. */
import { differenceOf, isEitherIn, says, wordsIn } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { fatesOf } from './fates'
import { areBothHarmful, warnsOfHarm } from './harm'
import { groupedByMatter, type InMatter } from './matters'
import { hasEveryChangeAWord } from './proposed'

export type JudgedEdit = AnswerEdit & InMatter & { readonly isAgreed: boolean }

/**
 * Of this reply, whichever AI proposed them. Left out are:
 * - what its proposer has taken back, even if the judge has yet to speak
 * - what the author would correct itself and the other AI refused, unless the old words could harm somebody
 */
export function upheldEdits(version: VersionState, slot: SeatSlot): readonly JudgedEdit[] {
  const isDecided = hasEveryChangeAWord(version)
  return [otherSlot(slot), slot].flatMap((proposer) =>
    groupedProposals(version, proposer).flatMap(({ fate, ...edit }) => {
      const { isOwn = false } = edit
      const isHarmful = warnsOfHarm(edit) || areBothHarmful(edit)
      const isLeftOut = isOwn && fate === 'refused' && isDecided && !isHarmful
      const isGivenUp = edit.held === 'passage' && !edit.word
      if (isOwn !== (proposer === slot) || fate === 'takenBack' || isGivenUp || isLeftOut) return []
      return { ...edit, isAgreed: fate === 'agreed' }
    }),
  )
}

/** All that the proposer would change in either reply, by matter. */
function groupedProposals(version: VersionState, proposer: SeatSlot) {
  const isDecided = hasEveryChangeAWord(version)
  const judged = fatesOf(version, proposer).map(([edit, fate]) => {
    const { word } = edit
    if (word?.right !== 'text' || fate === 'agreed' || !isDecided) return { ...edit, fate }
    // Two AIs that have swapped their versions are told as what they are: not sure.
    return { ...edit, held: 'unsure' as const, word: { ...word, right: 'unsure' as const }, fate }
  })
  return groupedByMatter(judged, ({ fate }) => fate === 'refused', proposer)
}

/**
 * Of these changes of the one reply, those whose mistake stands in the proposer's own reply too (`ownPassage`), where none of
 * the `changes` of that one puts it right.
 */
export function sharedButUncorrected<Edit extends AnswerEdit>(
  others: readonly Edit[],
  changes: readonly AnswerEdit[],
): readonly Edit[] {
  return others.filter(
    ({ isOwn, ownPassage }) =>
      !isOwn && ownPassage && !changes.some((change) => takesOut(change, wordsIn(ownPassage))),
  )
}

/** Whether the change takes out these words, or some of them. It may write a few of them anew, as the "hour" of "for an hour". */
function takesOut(change: AnswerEdit, words: string): boolean {
  const gone = wordsIn(differenceOf(change).gone)
  const isRewritten = says(wordsIn(change.passage), words) && !says(wordsIn(change.text), words)
  return isRewritten || (gone !== '' && isEitherIn(gone, words))
}
