/** Source statements as two seats make and confirm them. */
import { statementKey } from '../../../src/core/seats/reply/source-statements'
import type { CheckedClaim } from '../../../src/shared/question/checks'
import type {
  SourceStatement,
  StatementConfirmation,
  StatementDecision,
} from '../../../src/shared/question/statements'
import { otherSlot, type SeatSlot } from '../../../src/shared/question/vocabulary'

/**
 * The author comes from the first letter of the id: "A1" is by A, and an id that starts with
 * anything else is by B. An `author` in `more` wins over that.
 */
function sourceStatement(statementId: string, more: Partial<SourceStatement> = {}): SourceStatement {
  return {
    statementId,
    questionId: 'q1',
    questionVersion: 1,
    author: statementId.startsWith('A') ? 'A' : 'B',
    text: `text of ${statementId}`,
    replaces: null,
    quotes: [{ sourceId: 'S1', text: `quote of ${statementId}`, kind: 'verbatim' }],
    ...more,
  }
}

/** A statement that the other seat confirmed. */
export function acceptedDecision(
  statementId: string,
  more: Partial<SourceStatement> = {},
  confirmation: Partial<StatementConfirmation> = {},
): StatementDecision {
  // Merged first, because the confirmation and the quotes are derived from the result. With two
  // quotes in `more`, there are two entries in `sourceSupport` and two located quotes; with "B1",
  // the confirmer is A. The statement key is computed from the changed statement as well, so it
  // fits unless `confirmation` overrides it.
  const statement = sourceStatement(statementId, more)
  return {
    statement,
    confirmation: {
      statementId,
      verdict: 'supported',
      reason: `reason for ${statementId}`,
      sameAs: null,
      conflictsWith: [],
      sourceSupport: statement.quotes.map(({ sourceId }) => ({ sourceId, judgement: 'supports' })),
      supersedes: [],
      questionId: statement.questionId,
      questionVersion: statement.questionVersion,
      statementKey: statementKey(statement),
      confirmer: otherSlot(statement.author),
      receivedAt: 1,
      ...confirmation,
    },
    quotes: statement.quotes.map(({ sourceId, text }) => ({
      sourceId,
      quote: text,
      status: 'verbatim',
      snapshotSha256: 'hash',
      matched: text,
    })),
    numbers: 'none',
    reason: null,
  }
}

/** A claim of a first answer, as the cross-checks left it. */
export function checkedClaim(claimId: string, more: Partial<CheckedClaim> = {}): CheckedClaim {
  // Same rule as for statements: an id that does not start with "A" belongs to B.
  const owner: SeatSlot = claimId.startsWith('A') ? 'A' : 'B'
  // `as const` keeps `kind` as the literal 'fact'; as a plain string it would not fit a union of
  // claim kinds.
  const claim = {
    claimId,
    text: `text of ${claimId}`,
    kind: 'fact',
    scope: '',
    evidenceIds: [],
    quotes: [],
    uncertainty: '',
    essential: true,
  } as const
  // `more` works on the outer record. To change the claim's text, a test passes a whole `claim`,
  // and the owner still follows from `claimId`, not from that claim.
  return { claim, owner, mark: 'one_sided', finding: null, findings: [], evidence: 'none', ...more }
}
