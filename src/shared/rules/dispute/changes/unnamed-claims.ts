/** An AI is asked which claims each of its changes corrects, but may name none. */
import { splitSentences } from '../../../basics/sentences'
import { areSame, differenceOf, isEitherIn, says, wordsIn } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { changesByOther, writtenText } from './proposed'
import { tellingOf, termsIn } from './remarks'

/**
 * The claims of this author that the other AI had called wrong, and that one of these `edits` is about though it names none. So
 * these claims end with the change, or are told with it.
 *
 * Such a change may be about any claim that no other change names, unless the words that it replaces stand in one. Of several
 * such changes the claim belongs to the one with which it shares most words. A claim that shares none belongs to no change if
 * another sentence of the reply says it, or other figures of the same one: "4 hours" between two tablets does not end with the
 * litres to drink.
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
  const sentences = splitSentences(writtenText(version, author)).map((sentence) => {
    const words = wordsIn(sentence)
    return { terms: termsIn(sentence), isChanged: passages.some((passage) => isEitherIn(words, passage)) }
  })
  return left.flatMap(({ claimId, text }) => {
    const said = tellingOf([...termsIn(text)])
    const [closest] = mostAlike(said, unnamed)
    if (closest) return isAmong(closest) ? claimId : []
    const saying = mostAlike(said, sentences)
    // No change replaces a figure that the claim and the sentence share.
    const sharesFigure = said.some(
      (term) => /\p{N}/u.test(term) && saying.some(({ terms }) => terms.has(term)),
    )
    if (sharesFigure || (saying.length > 0 && !saying.some(({ isChanged }) => isChanged))) return []
    // It may belong to any of the changes or, if there are fewer of them than claims, to none.
    return left.length <= unnamed.length && unnamed.every(isAmong) ? claimId : []
  })
}

/** Those that have most of these terms; none if no term is in any. */
function mostAlike<Each extends { readonly terms: ReadonlySet<string> }>(
  said: readonly string[],
  among: readonly Each[],
): readonly Each[] {
  const shared = among.map(({ terms }) => said.filter((term) => terms.has(term)).length)
  const most = Math.max(...shared)
  return most > 0 ? among.filter((_, at) => shared[at] === most) : []
}
