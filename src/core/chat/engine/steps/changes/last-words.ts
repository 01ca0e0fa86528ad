/**
 * What each seat, as the judge, says of the changes that the other seat proposes, and what it holds by now of its own
 * proposals. Both are kept with the changes, in the check that proposes them.
 */
import type { AnswerEdit, CrossCheckRecord, JudgesWord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { hasSpoken } from '../../../../../shared/rules/dispute'

/** If the judge accepts the change, its `news` replaces that of the change. */
type Word = Omit<JudgesWord, 'news'> & Pick<AnswerEdit, 'news'>

export type LastWords = {
  /** By the place of each change in `editsOf`, from 0. */
  readonly ofChanges: ReadonlyMap<number, Word>
  /** What the judge says of its own proposals, by their place in `ownEditsOf`, from 0. */
  readonly ofOwn: ReadonlyMap<number, Pick<AnswerEdit, 'held' | 'sameAs'>>
  /**
   * Which of the two replies the judge prefers by now, in place of what its own check said. Absent where it says nothing new.
   */
  readonly better?: CrossCheckRecord['better']
}

/** The changes that the seat judges. */
export function editsOf({ crossChecks }: VersionState, judge: SeatSlot): readonly AnswerEdit[] {
  return crossChecks[otherSlot(judge)]?.edits ?? []
}

/** The changes that the seat has proposed itself. */
export function ownEditsOf(version: VersionState, judge: SeatSlot): readonly AnswerEdit[] {
  return editsOf(version, otherSlot(judge))
}

export function amendEdits(
  version: VersionState,
  judge: SeatSlot,
  amend: (edit: AnswerEdit, place: number) => AnswerEdit,
): void {
  const reviewer = otherSlot(judge)
  const { [reviewer]: check } = version.crossChecks
  if (check?.edits) version.crossChecks[reviewer] = { ...check, edits: check.edits.map(amend) }
}

export function enterLastWords(version: VersionState, judge: SeatSlot, words: LastWords): void {
  const { ofChanges, ofOwn, ...final } = words
  const { [judge]: check } = version.crossChecks
  if (check) version.crossChecks[judge] = { ...check, ...final }
  amendEdits(version, otherSlot(judge), (edit, place) => ({ ...edit, ...ofOwn.get(place) }))
  amendEdits(version, judge, (edit, place) => {
    const said = hasSpoken(edit) ? undefined : ofChanges.get(place)
    if (said === undefined) return edit
    const { news, ...word } = said
    if (!edit.news || !news) return { ...edit, word }
    // If the judge does not accept the change, its sentence is for users who have followed the change's warning, and not for
    // those who have acted on the draft.
    return word.right === 'text' ? { ...edit, news, word } : { ...edit, word: { ...word, news } }
  })
}

/** Closes the changes on which no judge has spoken: once the reply is laid out, no judge is asked any more. */
export function closeLastWords(version: VersionState): void {
  for (const judge of SEAT_SLOTS) amendEdits(version, judge, withWord)
}

/** A judge that would be asked only about corrections that it proposed itself too is not asked: it agrees. */
export function closeSharedChanges(version: VersionState): void {
  for (const judge of SEAT_SLOTS) {
    const isAlike = editsOf(version, judge).every(({ word, isByBoth }) => word !== undefined || isByBoth)
    if (isAlike) amendEdits(version, judge, withWord)
  }
}

function withWord(edit: AnswerEdit): AnswerEdit {
  const word: JudgesWord = { right: edit.isByBoth ? 'text' : 'unsure', reason: '', follows: null }
  return edit.word ? edit : { ...edit, word }
}
