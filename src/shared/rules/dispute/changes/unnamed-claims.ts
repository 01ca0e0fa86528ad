/** An AI is asked which claims each of its changes corrects, but may name none. */
import { differenceOf, says } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { changesByOther } from './proposed'
import { tellingOf, termsIn } from './remarks'

/**
 * The claims of this author that the other AI had called wrong, and that one of these `edits` is about though it names none. So
 * these claims end with the change, or are told with it.
 *
 * Such a change may be about any claim that no other change names, unless the words that it replaces stand in one. Of several
 * such changes the claim belongs to the one with which it shares most words.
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
  const isAmong = ({ edit }: (typeof unnamed)[number]) =>
    edits.some(({ isOwn, passage, text }) => !isOwn && passage === edit.passage && text === edit.text)
  return left.flatMap(({ claimId, text }) => {
    const said = tellingOf([...termsIn(text)])
    const shared = unnamed.map(({ terms }) => said.filter((term) => terms.has(term)).length)
    const most = Math.max(...shared)
    // Without a word in common it may belong to any of them or, if there are fewer changes than claims, to none.
    const likely = unnamed.filter((_, at) => most === 0 || at === shared.indexOf(most))
    return (most > 0 || left.length <= unnamed.length) && likely.every(isAmong) ? claimId : []
  })
}
