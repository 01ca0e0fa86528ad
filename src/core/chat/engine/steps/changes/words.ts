/** What each seat says of the changes that the other one proposes, as it is kept with the checks that propose them. */
import type { AnswerEdit, AuthorsWord, CrossCheckRecord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { hasSpoken } from '../../../../../shared/rules/dispute'

export type Words = {
  /** By the place of each change in `editsOf`, from 0. Where the change is accepted, `news` is its own, put right. */
  readonly ofChanges: ReadonlyMap<number, Omit<AuthorsWord, 'news'> & Pick<AnswerEdit, 'news'>>
  /** Takes the place of what its check has said of the two replies; absent where it says nothing of them any more. */
  readonly better?: CrossCheckRecord['better']
}

/** The changes that the seat judges. */
export function editsOf({ crossChecks }: VersionState, judge: SeatSlot): readonly AnswerEdit[] {
  return crossChecks[otherSlot(judge)]?.edits ?? []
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

export function enterWords(version: VersionState, judge: SeatSlot, { ofChanges, ...final }: Words): void {
  const { [judge]: check } = version.crossChecks
  if (check) version.crossChecks[judge] = { ...check, ...final }
  amendEdits(version, judge, (edit, place) => {
    const said = hasSpoken(edit) ? undefined : ofChanges.get(place)
    if (said === undefined) return edit
    const { news, ...word } = said
    if (!edit.news || !news) return { ...edit, word }
    // A judge who does not accept the change writes to those who have followed its warning, not to those who acted on the draft.
    return word.right === 'text' ? { ...edit, news, word } : { ...edit, word: { ...word, news } }
  })
}

/** Once the reply is laid out, nobody is asked any more. */
export function closeWords(version: VersionState): void {
  for (const judge of SEAT_SLOTS) amendEdits(version, judge, withWord)
}

/** No seat is asked only about what it would put right itself. */
export function closeSharedChanges(version: VersionState): void {
  for (const judge of SEAT_SLOTS) {
    const isAlike = editsOf(version, judge).every(({ word, isByBoth }) => word !== undefined || isByBoth)
    if (isAlike) amendEdits(version, judge, withWord)
  }
}

function withWord(edit: AnswerEdit): AnswerEdit {
  const word: AuthorsWord = { right: edit.isByBoth ? 'text' : 'unsure', reason: '', follows: null }
  return edit.word ? edit : { ...edit, word }
}
