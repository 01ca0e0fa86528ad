/** The host's decision on each source statement, from its own tests and the other seat's word. */
import type {
  SourceStatement,
  StatementConfirmation,
  StatementDecision,
  StatementRefusal,
} from '../../../../../shared/question/statements'
import type { VersionState } from '../../../../../shared/question/version-state'
import { statementKey } from '../../../../seats/reply/source-statements'
import { acceptedStatementContext } from '../../../answer/statements/accepted-statements'
import { resolveStatementConflicts } from '../../../answer/statements/statement-merge'
import { invalidateSynthesisInputs } from '../../../version/synthesis-state'

/** For a statement that there was no time to look at. */
export function undecided(statement: SourceStatement): StatementDecision {
  return { statement, confirmation: null, quotes: [], numbers: 'none', reason: 'confirm_missing' }
}

/** Whether only the other seat's word is missing. */
export function awaitsConfirmation(decision: StatementDecision): boolean {
  return decision.reason === 'confirm_missing'
}

/**
 * A decision that the host's own tests have refused keeps its reason, whatever the other seat
 * says, and one without a confirmation stays at confirm_missing. Conflicts are resolved last, over
 * the whole list, when the confirmations have been worked into the reasons.
 */
export function decideStatements(
  tested: readonly StatementDecision[],
  confirmations: readonly StatementConfirmation[],
  deadline: number,
): readonly StatementDecision[] {
  const decisions = tested.map((decision) => {
    const { statement } = decision
    const confirmation = confirmations.find((each) => each.statementId === statement.statementId)
    if (!awaitsConfirmation(decision) || confirmation === undefined) return decision
    return { ...decision, confirmation, reason: refusalOf(statement, confirmation, deadline) }
  })
  return resolveStatementConflicts(decisions)
}

function refusalOf(
  statement: SourceStatement,
  confirmation: StatementConfirmation,
  deadline: number,
): StatementRefusal | null {
  const { receivedAt, confirmer, verdict } = confirmation
  // Lateness is looked at first, so even a rejection that comes late is confirm_missing. A word
  // received exactly at the deadline still counts.
  if (receivedAt > deadline) return 'confirm_missing'
  // A matching id is not enough: the key must equal the one worked out from the statement now, and
  // an author cannot confirm its own statement.
  const isBound = confirmation.statementKey === statementKey(statement) && confirmer !== statement.author
  return isBound && verdict === 'supported' ? null : 'confirm_rejected'
}

/** Stores the decisions, and makes checked claims of the accepted statements. */
export function applyDecisions(version: VersionState, decisions: readonly StatementDecision[]): void {
  version.sourceDecisions = decisions
  for (const { statement, reason } of decisions) {
    if (reason === null) continue
    const detail = `${statement.statementId}: ${reason}`
    version.diagnostics.push({ code: 'source_statement_rejected', slot: statement.author, detail })
  }
  // Built from the base and not from version.checked, so a second run does not stack statements on
  // those of the first.
  const checked = acceptedStatementContext(version.sourceBaseChecked ?? [], decisions)
  // Has to come before version.checked is overwritten, or the two would be equal and a synthesis
  // written from the old claims would stay.
  if (JSON.stringify(checked) !== JSON.stringify(version.checked)) invalidateSynthesisInputs(version)
  version.checked = checked
  // An empty list counts as done; a single confirm_missing keeps it open.
  version.sourceConfirmationDone = !decisions.some(awaitsConfirmation)
}
