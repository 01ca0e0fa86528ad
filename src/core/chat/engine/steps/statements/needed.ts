/** Which source statements can still put something right that the user reads. */
import type { SourceStatement } from '../../../../../shared/question/statements'
import type { VersionState } from '../../../../../shared/question/version-state'
import { leadingConclusions } from '../../../../../shared/rules/conclusions'
import { settledTargets } from '../../../../../shared/rules/settled'
import { isPutRight } from '../../../../../shared/rules/told-in-text'

/**
 * A quick reply is there when its statements are confirmed, and waits for them. So none is confirmed in the place of a
 * claim that is not in the reply, or that a correction there has put right already.
 */
export function neededStatements(state: VersionState): readonly SourceStatement[] {
  const statements = state.sourceStatements ?? []
  if (state.snapshot.tier !== 'quick' || statements.length === 0) return statements
  const settled = settledTargets(state)
  const replies = leadingConclusions(state, () => '')
  const isRight = (claimId: string) =>
    replies.some(({ answer, edits }) =>
      answer.claims.some((claim) => claim.claimId === claimId && isPutRight(claim.text, edits)),
    )
  return statements.filter(
    ({ replaces }) => replaces === null || !(settled.has(replaces) || isRight(replaces)),
  )
}
