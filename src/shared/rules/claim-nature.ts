/** Which claims can be fact-checked. The checks go by this rule, and the window counts by it. */
import type { ClaimKind } from '../question/answer/first-answer'

/** A fact is true or false by itself; a view is the seat's own and stands on its reasoning. */
export function claimNature(kind: ClaimKind): 'fact' | 'view' {
  return kind === 'fact' || kind === 'calculation' ? 'fact' : 'view'
}
