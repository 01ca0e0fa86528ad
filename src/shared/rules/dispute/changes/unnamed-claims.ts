/** An AI is asked which claims each of its changes corrects, but may name none. */
import { splitSentences } from '../../../basics/sentences'
import { areSame, differenceOf, isEitherIn, says, wordsIn } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { changesByOther, writtenText } from './proposed'
import { mostAlike, termsIn } from './remarks'
import { remembered } from './remembered'

/**
 * The claims of this author that the other AI had called wrong, and that one of these `edits` is about though it names none. So
 * these claims end with the change, or are told with it.
 *
 * Such a change may be about any claim that no other change names, unless the words that it replaces stand in one. Of several
 * such changes the claim belongs to the one with which it shares most words.
 *
 * If it shares no word with any, the sentence of the reply that says the claim decides. The claim belongs to no change
 * - if none changes that sentence
 * - or if that sentence has a figure of the claim: "4 hours" between two tablets does not end with the litres to drink.
 */
export function claimsOfUnnamed(
  version: VersionState,
  author: SeatSlot,
  edits: readonly AnswerEdit[],
): readonly string[] {
  const claims = version.initial[author]?.claims ?? []
  const isUnnamed = ({ claimIds = [], ...edit }: AnswerEdit) => {
    const { gone } = differenceOf(edit)
    const isSaid = claims.some(({ text }) => says(text, edit.passage) || says(text, gone))
    return claimIds.length === 0 && gone !== '' && !isSaid
  }
  const proposed = changesByOther(version, author)
  const unnamed = proposed.filter(isUnnamed).map((edit) => ({ edit, terms: termsIn(edit.passage) }))
  if (unnamed.length === 0) return []
  const named = proposed.flatMap(({ claimIds = [] }) => claimIds)
  const left = (version.checked ?? []).flatMap(({ owner, mark, claim }) =>
    owner === author && isContested(mark) && !named.includes(claim.claimId) ? claim : [],
  )
  if (left.length === 0) return []
  const isAmong = ({ edit }: (typeof unnamed)[number]) =>
    edits.some((each) => !each.isOwn && areSame(each, edit))
  const passages = unnamed.map(({ edit }) => wordsIn(edit.passage))
  const isChanged = (sentence: string) => passages.some((passage) => isEitherIn(wordsIn(sentence), passage))
  return left.flatMap(({ claimId, text }) => {
    const [closest] = mostAlike(text, unnamed)
    if (closest) return isAmong(closest) ? claimId : []
    const saying = mostAlike(text, sentencesOf(version, author))
    // No change replaces that figure, or the claim would share it with the change.
    const sharesFigure = saying.some(({ shared }) => shared.some((term) => /\p{N}/u.test(term)))
    if (sharesFigure || (saying.length > 0 && !saying.some(({ sentence }) => isChanged(sentence)))) return []
    // It may belong to any of the changes or, if there are fewer of them than claims, to none.
    return left.length <= unnamed.length && unnamed.every(isAmong) ? claimId : []
  })
}

/** The sentences of the reply, with what they speak of. */
const sentencesOf = remembered((version, slot) =>
  splitSentences(writtenText(version, slot)).map((sentence) => ({ sentence, terms: termsIn(sentence) })),
)
