/**
 * What an AI has put right in its own reply since it saw the other one. That only enters the text: no rule that tells which
 * reply leads, or what is in dispute, knows of it.
 */
import type { AnswerEdit, CheckFinding } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { type Difference, differenceOf, says } from './difference'
import { areAllHeard, changesOf, hasSpoken, ownChangesOf } from './proposed'
import { editsThatAre, groundsOf } from './second-thoughts'

/** A correction, and the corrections without which it would make no sense. */
export type OwnCorrection = { readonly edit: AnswerEdit; readonly grounds: readonly AnswerEdit[] }

/**
 * Those by which the author stands. One goes, with what hangs on it, where the other AI upholds the old words: it has found them
 * right, or refuses the same change in its own reply, and was not convinced since.
 */
export function ownCorrections(version: VersionState, slot: SeatSlot): readonly OwnCorrection[] {
  const own = ownChangesOf(version, slot)
  if (own.length === 0 || !areAllHeard(version)) return []
  const other = otherSlot(slot)
  const others = changesOf(version, slot)
  const agreed = editsThatAre('agreed', version, slot)
  const refused = changesOf(version, other).filter(isRefused)
  // Whoever would have taken over the old words, and gives that up, has come back to the new ones.
  const givenUp = ownChangesOf(version, other).filter(isRefused)
  const accepted = [
    ...editsThatAre('agreed', version, other),
    ...givenUp.map(({ passage, text }) => ({ passage: text, text: passage })),
  ]
  const isRight = (edit: AnswerEdit) => {
    if (others.includes(edit)) return agreed.includes(edit)
    // Whoever could not be asked again has said so last.
    if (edit.word?.right !== 'text' && hasSpoken(edit)) return false
    const isAmong = (changes: readonly Proposal[]) => changes.some((each) => saySame(each, edit))
    const isOpposed = isAmong(refused) || oldWordsFoundRight(version, slot, edit).length > 0
    return isAmong(accepted) || !isOpposed
  }
  return own.flatMap((edit) => {
    const grounds = groundsOf(edit, [...others, ...own])
    return grounds.every(isRight) ? { edit, grounds } : []
  })
}

function isRefused({ word }: AnswerEdit): boolean {
  return word?.right === 'passage'
}

/** What the other AI's check says for the words that would go. */
export function oldWordsFoundRight(
  version: VersionState,
  slot: SeatSlot,
  { claimIds = [] }: AnswerEdit,
): readonly CheckFinding[] {
  const { findings = [] } = version.crossChecks[otherSlot(slot)] ?? {}
  return findings.filter(
    ({ targetClaimId, verdict }) => verdict === 'supported' && claimIds.includes(targetClaimId),
  )
}

type Proposal = Pick<AnswerEdit, 'passage' | 'text' | 'quote'> & Partial<Pick<AnswerEdit, 'reason'>>

/** Whether both have the same reason or quote, or write the same in the place of the same, as "2026" and "January 2026". */
function saySame(one: Proposal, other: Proposal): boolean {
  if (one.reason && one.reason === other.reason) return true
  if (one.quote && one.quote.text === other.quote?.text) return true
  const [a, b] = [differenceOf(one), differenceOf(other)]
  const isIn = (less: Difference, more: Difference) =>
    says(more.gone, less.gone) && says(more.fresh, less.fresh)
  return isIn(a, b) || isIn(b, a)
}
