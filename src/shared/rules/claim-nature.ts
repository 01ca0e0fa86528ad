/** Which claims can be fact-checked. The checks go by this rule, and the window counts by it. */
import type { AnswerClaim, ClaimKind } from '../question/answer/first-answer'

/** A fact is true or false by itself; a view is the seat's own and stands on its reasoning. */
export function claimNature(kind: ClaimKind): 'fact' | 'view' {
  return kind === 'fact' || kind === 'calculation' ? 'fact' : 'view'
}

export function isFact(claim: Pick<AnswerClaim, 'kind'> | undefined): boolean {
  return claim !== undefined && claimNature(claim.kind) === 'fact'
}
