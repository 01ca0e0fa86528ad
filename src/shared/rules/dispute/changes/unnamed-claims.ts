/** An AI is asked which claims each of its changes corrects, but may name none. */
import { differenceOf, says } from '../../../markdown/difference'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { isContested } from '../../verdicts/check-verdicts'
import { changesByOther } from './proposed'

/**
 * The claims of this author that the other AI had called wrong and that none of its changes names, if one of these `edits` names
 * none either. It may be about any of them, unless the words that it replaces stand in a claim. So those claims end with the
 * change, or are told with it.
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
  if (!edits.some(isUnnamed)) return []
  const named = changesByOther(version, author).flatMap(({ claimIds = [] }) => claimIds)
  return (version.checked ?? []).flatMap(({ owner, mark, claim: { claimId } }) =>
    owner === author && isContested(mark) && !named.includes(claimId) ? claimId : [],
  )
}
