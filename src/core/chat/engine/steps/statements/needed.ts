/** Which source statements can still put something right that the user reads. */
import type { SourceStatement } from '../../../../../shared/question/statements'
import type { VersionState } from '../../../../../shared/question/version-state'
import { ownerOfClaim } from '../../../../../shared/rules/claim-ids'
import { leadingReplies, settledTargets } from '../../../../../shared/rules/dispute'
import { present } from '../../../version/version-state'

/**
 * A quick reply waits until its statements are confirmed, so only those are confirmed that can still change it. Left out are
 * statements that would take the place of a claim
 * - whose reply is not read,
 * - that is settled already,
 * - that a proposed change names, since a judge is asked about it anyway.
 */
export function neededStatements(version: VersionState): readonly SourceStatement[] {
  const statements = version.sourceStatements ?? []
  if (version.snapshot.tier !== 'quick' || statements.length === 0) return statements
  const settled = settledTargets(version)
  const read = leadingReplies(version).map(({ slot }) => slot)
  const changed = present(version.crossChecks)
    .flatMap(({ edits = [] }) => edits)
    .flatMap(({ claimIds = [] }) => claimIds)
  return statements.filter(
    ({ replaces }) =>
      replaces === null ||
      (read.includes(ownerOfClaim(replaces)) && !settled.has(replaces) && !changed.includes(replaces)),
  )
}
