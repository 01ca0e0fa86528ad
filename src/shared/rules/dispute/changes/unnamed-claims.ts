/** An AI is asked which claims each of its changes corrects, but may name none. */
import { differenceOf, says } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { changesByOther } from './proposed'
import { termsIn } from './remarks'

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
  return (version.checked ?? []).flatMap(({ owner, mark, claim: { claimId, text } }) => {
    if (owner !== author || !isContested(mark) || named.includes(claimId)) return []
    const said = [...termsIn(text)]
    const shared = unnamed.map(({ terms }) => said.filter((term) => terms.has(term)).length)
    const closest = unnamed[shared.indexOf(Math.max(...shared))]?.edit
    const isAmong = edits.some(
      (edit) => edit.passage === closest?.passage && edit.text === closest.text && !edit.isOwn,
    )
    return isAmong ? claimId : []
  })
}
