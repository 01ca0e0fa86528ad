/** What accepted source statements change: the version's checked claims, its sources and the register. */
import { messageOf } from '../../../../shared/basics/message-of'
import type { CheckedClaim, CheckFinding } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type {
  StatementContribution,
  StatementDecision,
  StatementMember,
  StatementOrigin,
  StatementQuote,
  StatementSupport,
} from '../../../../shared/question/statements'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { StatementLayers } from '../sources/source-layers'
import { adopted, type ConfirmedDecision, membersOf } from './statement-merge'
import type { StatementCheckContext } from './statement-preflight'

/** The quotes of everything that the decision unites. */
function quotesOf(decision: ConfirmedDecision): StatementQuote[] {
  return membersOf(decision).flatMap((member) => member.statement.quotes)
}

/** The pages that the decision rests on, each once. */
export function sourceIdsOf(decision: ConfirmedDecision): string[] {
  return quotedSources(quotesOf(decision))
}

function quotedSources(quotes: readonly StatementQuote[]): string[] {
  return [...new Set(quotes.map((quote) => quote.sourceId))]
}

/** The confirmers' own claims that gave way to the decision's statements. */
export function supersededIds(decision: ConfirmedDecision, checked: readonly CheckedClaim[]): string[] {
  return membersOf(decision).flatMap((member) => supersededBy(member, checked))
}

function supersededBy({ confirmation }: StatementMember, checked: readonly CheckedClaim[]): string[] {
  return confirmation.supersedes.filter((claimId) =>
    checked.some((row) => row.claim.claimId === claimId && row.owner === confirmation.confirmer),
  )
}

/** Every claim whose place the decision takes, each once. */
export function replacedIds(decision: ConfirmedDecision, checked: readonly CheckedClaim[]): string[] {
  const ids = membersOf(decision).flatMap((member) => [
    ...(member.statement.replaces === null ? [] : [member.statement.replaces]),
    ...supersededBy(member, checked),
  ])
  return [...new Set(ids)]
}

/** What the confirmer found in the pages that the statement quotes. */
function supportOf({ statement, confirmation }: StatementMember): readonly StatementSupport[] {
  const quoted = quotedSources(statement.quotes)
  if (confirmation.sourceSupport !== undefined) {
    return confirmation.sourceSupport.filter((row) => quoted.includes(row.sourceId))
  }
  // An older confirmation says nothing of its pages: it speaks for the only one there is, or for none.
  return quoted.length === 1 ? quoted.map((sourceId) => ({ sourceId, judgement: 'supports' })) : []
}

/** Where the decision's claim comes from, and which of the `checked` claims it replaced. */
export function origin(decision: ConfirmedDecision, checked: readonly CheckedClaim[]): StatementOrigin {
  const members = membersOf(decision)
  const replaces = members.find((member) => member.statement.replaces !== null)?.statement.replaces ?? null
  const replacedClaimIds = replacedIds(decision, checked)
  return {
    statementId: decision.statement.statementId,
    author: decision.statement.author,
    confirmer: decision.confirmation.confirmer,
    reason: decision.confirmation.reason,
    ...identitiesOf(decision),
    sourceIds: sourceIdsOf(decision),
    replaces,
    originalText: checked.find((row) => row.claim.claimId === replaces)?.claim.text ?? null,
    mergedStatementIds: members.map((member) => member.statement.statementId),
    replacedClaimIds,
    originals: checked
      .filter((row) => replacedClaimIds.includes(row.claim.claimId))
      .map(({ claim, owner }) => ({ claimId: claim.claimId, owner, text: claim.text })),
    contributions: members.map(contributionOf),
  }
}

function contributionOf(member: StatementMember): StatementContribution {
  const { statement, confirmation } = member
  return {
    statementId: statement.statementId,
    author: statement.author,
    confirmer: confirmation.confirmer,
    text: statement.text,
    reason: confirmation.reason,
    ...identitiesOf(member),
    sourceIds: quotedSources(statement.quotes),
  }
}

function identitiesOf({ statement, confirmation }: StatementMember) {
  return {
    ...(statement.producer === undefined ? {} : { authorIdentity: statement.producer }),
    ...(confirmation.producer === undefined ? {} : { confirmerIdentity: confirmation.producer }),
  }
}

/** One checked claim for each accepted statement, agreed upon by both seats. */
export function statementCheckedClaims(decisions: readonly StatementDecision[]): CheckedClaim[] {
  return adopted(decisions).map((decision) => checkedClaimOf(decision, []))
}

function checkedClaimOf(decision: ConfirmedDecision, checked: readonly CheckedClaim[]): CheckedClaim {
  const { statement, confirmation } = decision
  const evidenceIds = sourceIdsOf(decision)
  // A synthesis is bound to a hash of this row's JSON text, so the order of the fields matters here and below.
  const finding: CheckFinding = {
    questionVersion: statement.questionVersion,
    targetClaimId: statement.statementId,
    verdict: 'supported',
    issueType: null,
    severity: null,
    checkableReason: confirmation.reason,
    evidenceIds,
    proposedCorrection: null,
    requiresNewEvidence: false,
  }
  return {
    claim: {
      claimId: statement.statementId,
      text: statement.text,
      kind: 'fact',
      scope: '',
      evidenceIds,
      quotes: quotesOf(decision),
      uncertainty: '',
      essential: true,
    },
    owner: statement.author,
    mark: 'agreed',
    finding,
    findings: [finding],
    evidence: 'cited',
    source: origin(decision, checked),
  }
}

/**
 * The checked claims with the accepted statements after them. A claim that a statement replaces stays, marked
 * with the statement's id: the last one's, when there are several.
 */
export function acceptedStatementContext(
  checked: readonly CheckedClaim[],
  decisions: readonly StatementDecision[],
): CheckedClaim[] {
  const accepted = adopted(decisions)
  const added = new Set(accepted.map((decision) => decision.statement.statementId))
  const replacedBy = new Map(
    accepted.flatMap((decision) =>
      replacedIds(decision, checked).map((claimId) => [claimId, decision.statement.statementId] as const),
    ),
  )
  const kept = checked
    .filter((row) => !added.has(row.claim.claimId))
    .map((row) => {
      const statementId = replacedBy.get(row.claim.claimId)
      return statementId === undefined ? row : { ...row, replacedBy: statementId }
    })
  return [...kept, ...accepted.map((decision) => checkedClaimOf(decision, checked))]
}

/** What the accepted statements add to the source layers of their version. */
export function statementLayers(decisions: readonly StatementDecision[]): StatementLayers {
  const members = adopted(decisions).flatMap((decision) =>
    membersOf(decision).map((member) => ({ member, claimId: decision.statement.statementId })),
  )
  return {
    checked: statementCheckedClaims(decisions),
    quotes: members.flatMap(({ member, claimId }) =>
      member.quotes.map(({ sourceId, status }) => ({ claimId, sourceId, status })),
    ),
    support: members.flatMap(({ member, claimId }) =>
      supportOf(member).map(({ sourceId, judgement }) => ({
        sourceId,
        judgement,
        claimId,
        judge: member.confirmation.confirmer,
      })),
    ),
  }
}

/** Keeps the accepted statements' support with the pages. A row that cannot be kept is noted; never rejects. */
export async function recordStatementSupportWithDiagnostics(
  decisions: readonly StatementDecision[],
  context: StatementCheckContext,
  judgeLabel: (judge: SeatSlot) => string,
  diagnostics: Diagnostic[],
): Promise<void> {
  const { questionId, questionVersion, registry, active } = context
  for (const decision of adopted(decisions)) {
    const { statement } = decision
    const isCurrent = () =>
      active() && statement.questionId === questionId && statement.questionVersion === questionVersion
    for (const member of membersOf(decision)) {
      const { confirmer, producer, reason } = member.confirmation
      for (const { sourceId, judgement } of supportOf(member)) {
        try {
          if (!isCurrent()) throw new Error('source support persistence revoked')
          await registry.recordStatementSupport(
            sourceId,
            statement.statementId,
            producer === undefined ? judgeLabel(confirmer) : `${confirmer}:${producer.vendor}`,
            reason,
            questionVersion,
            judgement,
            active,
          )
        } catch (error) {
          const detail = messageOf(error)
          diagnostics.push({ code: 'source_ledger_failed', slot: null, detail })
        }
      }
    }
  }
}
