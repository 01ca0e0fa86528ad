/** Unites accepted statements that say the same, and drops those that contradict each other. */
import type {
  StatementConfirmation,
  StatementDecision,
  StatementMember,
} from '../../../../shared/question/statements'
import { statementKey } from '../../../seats/reply/source-statements'

/**
 * Once a decision is narrowed to this type, sameAs can be read without testing for a missing
 * confirmation.
 */
export type ConfirmedDecision = StatementDecision & { readonly confirmation: StatementConfirmation }

/**
 * The decisions in the same order, with the first statement id of a union standing for all of it. Decisions
 * that were resolved before come back as they are.
 */
export function resolveStatementConflicts(
  decisions: readonly StatementDecision[],
): readonly StatementDecision[] {
  // One decision with a mark of a union shows that the whole list was resolved, so the same array
  // goes back.
  if (decisions.some((decision) => decision.members !== undefined || decision.mergedInto !== undefined)) {
    return decisions
  }
  // Only confirmed decisions can unite, but the search for conflicts below takes in every decision
  // without a refusal reason.
  const confirmed = decisions.filter(isConfirmed)
  const groups = uniteEquivalents(confirmed)
  const groupOf = ({ statement: { statementId } }: StatementDecision) =>
    groups.get(statementId) ?? statementId
  // Needs the finished groups, because a contradiction takes down whole unions. If A1 and B1 are
  // united as A1 and A2 conflicts with B1, the set holds A1 and A2, and all three statements are
  // refused.
  const rejected = conflictingGroups(decisions, groupOf)

  return decisions.map((decision): StatementDecision => {
    if (decision.reason !== null) return decision
    const group = groupOf(decision)
    if (rejected.has(group)) return { ...decision, reason: 'conflict' }
    // Members keep the order of the decisions, not of their ids, so a union led by A2 can list B2
    // first.
    const united = confirmed.filter((other) => groupOf(other) === group)
    if (united.length < 2) return decision
    if (decision.statement.statementId !== group) return { ...decision, mergedInto: group }
    return { ...decision, members: united.map(memberOf) }
  })
}

/** The decisions whose statements stand in the answer, unions as one. */
export function adopted(decisions: readonly StatementDecision[]): ConfirmedDecision[] {
  return resolveStatementConflicts(decisions).filter(
    (decision): decision is ConfirmedDecision =>
      decision.reason === null &&
      decision.mergedInto === undefined &&
      decision.confirmation?.verdict === 'supported',
  )
}

/** Everything that a decision unites; the decision alone when it unites nothing. */
export function membersOf(decision: ConfirmedDecision): readonly StatementMember[] {
  return decision.members ?? [memberOf(decision)]
}

function memberOf({ statement, confirmation, quotes }: ConfirmedDecision): StatementMember {
  return { statement, confirmation, quotes }
}

/**
 * A confirmation counts only for the wording it was given for: once the text's key differs from
 * the confirmed one, the statement can no longer join others.
 */
function isConfirmed(decision: StatementDecision): decision is ConfirmedDecision {
  const { reason, confirmation, statement } = decision
  return (
    reason === null &&
    confirmation?.verdict === 'supported' &&
    confirmation.statementKey === statementKey(statement)
  )
}

/** By statement id, the smallest id of everything that was declared to say the same. */
function uniteEquivalents(confirmed: readonly ConfirmedDecision[]): ReadonlyMap<string, string> {
  const groups = new Map(confirmed.map(({ statement: { statementId } }) => [statementId, statementId]))
  for (const decision of confirmed) {
    const { statement, confirmation } = decision
    // Finds nothing when sameAs is unset, or names the statement itself or one that is not
    // confirmed; the statement then starts no union.
    const same = confirmed.find(
      (other) => other !== decision && other.statement.statementId === confirmation.sameAs,
    )
    if (same === undefined || contradict(decision, same)) continue
    const isSameVersion =
      same.statement.questionId === statement.questionId &&
      same.statement.questionVersion === statement.questionVersion
    if (!isSameVersion) continue

    // The smaller id of the two groups wins. With B2 same as A2, B2 moves to A2; with A2 same as
    // B1, B1 moves to A2 as well, and all three share one group.
    const [group = '', joining = ''] = [statement, same.statement]
      .map(({ statementId }) => groups.get(statementId) ?? statementId)
      .sort()
    // Moves every id of the joining group, not just the one named, or statements united earlier
    // would be left behind.
    for (const [statementId, current] of groups) if (current === joining) groups.set(statementId, group)
  }
  return groups
}

/**
 * It is enough that one side declares the conflict.
 */
function contradict(one: StatementDecision, other: StatementDecision): boolean {
  return (
    one.confirmation?.conflictsWith?.includes(other.statement.statementId) === true ||
    other.confirmation?.conflictsWith?.includes(one.statement.statementId) === true
  )
}

function conflictingGroups(
  decisions: readonly StatementDecision[],
  groupOf: (decision: StatementDecision) => string,
): ReadonlySet<string> {
  const accepted = decisions.filter((decision) => decision.reason === null)
  const rejected = new Set<string>()
  for (const [index, one] of accepted.entries()) {
    for (const other of accepted.slice(index + 1)) {
      const correctOneClaim =
        one.statement.replaces !== null && one.statement.replaces === other.statement.replaces
      // Two corrections of one claim are rivals only if they differ in text and were not united; a
      // declared contradiction counts even within one group.
      const disagree =
        groupOf(one) !== groupOf(other) && correctOneClaim && one.statement.text !== other.statement.text
      if (disagree || contradict(one, other)) rejected.add(groupOf(one)).add(groupOf(other))
    }
  }
  return rejected
}
