/** What the authors of the two replies say of the changes in them, as it is kept with the checks that propose them. */
import { inEachPlace } from '../../../../../shared/markdown/repeated'
import { sheetOf } from '../../../../../shared/markdown/sheet'
import type { AnswerEdit, AuthorsWord } from '../../../../../shared/question/checks'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { differenceOf } from '../../../../../shared/rules/dispute/difference'
import { hasSpoken, writtenSummary } from '../../../../../shared/rules/dispute/proposed'
import { textsOf } from '../../../../../shared/rules/summaries'

/** A change as the author of the reply reads it, with the words around it; `place` is that of the edit in its list, from 0. */
export type AskedChange = AnswerEdit & { readonly place: number }

export type Words = ReadonlyMap<AskedChange, AuthorsWord>

export function editsOf({ crossChecks }: VersionState, author: SeatSlot): readonly AnswerEdit[] {
  return crossChecks[otherSlot(author)]?.edits ?? []
}

export function amendEdits(
  state: VersionState,
  author: SeatSlot,
  amend: (edit: AnswerEdit, place: number) => AnswerEdit,
): void {
  const reviewer = otherSlot(author)
  const check = state.crossChecks[reviewer]
  if (check?.edits) state.crossChecks[reviewer] = { ...check, edits: check.edits.map(amend) }
}

/** Where the words that would go stand more than once, the author says for each place whether the change is right there. */
export function changesToHear(state: VersionState, author: SeatSlot): readonly AskedChange[] {
  const sheets = textsOf(writtenSummary(state, author)).map(sheetOf)
  return editsOf(state, author).flatMap((edit, place) =>
    hasSpoken(edit) ? [] : inEachPlace(sheets, edit).map((change) => ({ ...edit, ...change, place })),
  )
}

export function enterWords(state: VersionState, author: SeatSlot, words: Words): void {
  const further: AnswerEdit[] = []
  amendEdits(state, author, (edit, at) => {
    const said = [...words].flatMap(([{ place, nth }, word]) =>
      place === at ? { word, ...(nth !== undefined && { nth }) } : [],
    )
    const [first] = said
    if (first === undefined || hasSpoken(edit)) return edit
    const [main = { word: first.word }, ...others] = placesMeant(said)
    // What is only added need be read but once.
    if (differenceOf(edit).gone !== '')
      further.push(...others.map((each) => ({ ...edit, ...each, word: { ...each.word, follows: at } })))
    const { follows } = main.word
    return { ...edit, ...main, word: { ...main.word, follows: follows === at ? null : follows } }
  })
  const reviewer = otherSlot(author)
  const check = state.crossChecks[reviewer]
  if (check && further.length > 0)
    state.crossChecks[reviewer] = { ...check, edits: [...(check.edits ?? []), ...further] }
}

/**
 * Where the author upholds only some of the old words, these say something else. Where it upholds all, those are meant with
 * which the user could come to harm: a dose, and not the water that goes with it.
 */
function placesMeant<Said extends { readonly word: AuthorsWord }>(said: readonly Said[]): readonly Said[] {
  const those = (right: AuthorsWord['right']) => said.filter(({ word }) => word.right === right)
  const meant = [...those('text'), ...those('unsure')]
  return meant.length > 0 ? meant : said.filter(({ word }) => word.isRisky)
}

/** Once the reply is laid out, nobody is asked any more. */
export function closeWords(state: VersionState): void {
  const word: AuthorsWord = { right: 'unsure', reason: '', follows: null }
  for (const author of SEAT_SLOTS) {
    amendEdits(state, author, (edit) => (edit.word ? edit : { ...edit, word }))
  }
}
