/**
 * What an AI has put right in its own reply since it saw the other one. That only enters the text: no rule that tells which
 * reply leads, or what is in dispute, knows of it.
 */
import type { AnswerEdit, CheckFinding } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, type SeatSlot } from '../../question/vocabulary'
import { differenceOf, says } from './difference'
import { areAllHeard, changesOf, hasSpoken, ownChangesOf } from './proposed'
import { editsThatAre, groundsOf } from './second-thoughts'

/** A correction, and the corrections without which it would make no sense. */
export type OwnCorrection = { readonly edit: AnswerEdit; readonly grounds: readonly AnswerEdit[] }

/**
 * Those by which the author stands. One goes, with what hangs on it, where the other AI has found the old words right and was
 * not convinced since.
 */
export function ownCorrections(version: VersionState, slot: SeatSlot): readonly OwnCorrection[] {
  const own = ownChangesOf(version, slot)
  if (own.length === 0 || !areAllHeard(version)) return []
  const others = changesOf(version, slot)
  const agreed = [slot, otherSlot(slot)].map((each) => editsThatAre('agreed', version, each))
  const [inReply = [], inOther = []] = agreed
  const isRight = (edit: AnswerEdit) => {
    if (others.includes(edit)) return inReply.includes(edit)
    // Whoever could not be asked again has said so last.
    const isUpheld = edit.word?.right === 'text' || !hasSpoken(edit)
    return (
      isUpheld &&
      (oldWordsFoundRight(version, slot, edit).length === 0 || inOther.some((each) => saysSame(each, edit)))
    )
  }
  return own.flatMap((edit) => {
    const grounds = groundsOf(edit, [...others, ...own])
    return grounds.every(isRight) ? { edit, grounds } : []
  })
}

/** What the other AI's check says for the words that would go. */
export function oldWordsFoundRight(
  version: VersionState,
  slot: SeatSlot,
  { claimIds = [], ...change }: AnswerEdit,
): readonly CheckFinding[] {
  const { gone } = differenceOf(change)
  if (gone === '') return []
  const claims = version.initial[slot]?.claims ?? []
  const named = claims.filter(({ claimId, text }) =>
    claimIds.length > 0 ? claimIds.includes(claimId) : says(text, gone),
  )
  const { findings = [] } = version.crossChecks[otherSlot(slot)] ?? {}
  return findings.filter(
    ({ targetClaimId, verdict }) =>
      verdict === 'supported' && named.some(({ claimId }) => claimId === targetClaimId),
  )
}

/** Whether both have the same reason or quote, or write the same in the place of the same. */
function saysSame(one: AnswerEdit, other: AnswerEdit): boolean {
  if (one.reason !== '' && one.reason === other.reason) return true
  if (one.quote && one.quote.text === other.quote?.text) return true
  const [a, b] = [differenceOf(one), differenceOf(other)]
  return a.gone.toLowerCase() === b.gone.toLowerCase() && a.fresh.toLowerCase() === b.fresh.toLowerCase()
}
