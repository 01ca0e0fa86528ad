/** Reads a seat's verdicts on the other's source statements, and binds each to the very statement that was sent. */
import type { z } from 'zod'
import type { CheckedClaim } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { SourceStatement, StatementConfirmation } from '../../../../../shared/question/statements'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { sourceConfirmReplySchema } from '../../../../seats/reply/check-reply'
import { readReply } from '../../../../seats/reply/read-reply'
import { statementKey } from '../../../../seats/reply/source-statements'

type Verdict = z.output<typeof sourceConfirmReplySchema>['verdicts'][number]

/**
 * The confirmations that hold; a faulty verdict costs only itself. `eligible` are both seats' statements that
 * passed the host's own tests, and `checked` the claims as they stood before any statement.
 */
export function bindSourceConfirmReply(
  reply: unknown,
  sent: readonly SourceStatement[],
  eligible: readonly SourceStatement[],
  checked: readonly CheckedClaim[],
  confirmer: SeatSlot,
  questionId: string,
  questionVersion: number,
  receivedAt: number,
  diagnostics: Diagnostic[],
): StatementConfirmation[] {
  const refuse = (detail: string): [] => {
    diagnostics.push({ code: 'source_confirm_invalid', slot: confirmer, detail })
    return []
  }
  const isOfVersion = (statement: SourceStatement) =>
    statement.questionId === questionId && statement.questionVersion === questionVersion
  const isBound = sent.every((statement) => statement.author !== confirmer && isOfVersion(statement))
  if (!isBound || !Number.isFinite(receivedAt) || receivedAt < 0) return refuse('host binding invalid')
  const read = readReply(sourceConfirmReplySchema, reply)
  if (!read.success) return refuse(JSON.stringify(read.issues))

  const { verdicts, supersedes } = read.data
  // The reply names the superseded claims once for all its verdicts, so they can belong to one of them only.
  const supported = verdicts.filter(({ verdict }) => verdict === 'supported').length
  if (supersedes.length > 0 && supported > 1) refuse('ambiguous supersedes batch: retained originals')
  const isOwnClaim = (id: string) =>
    checked.some((row) => row.claim.claimId === id && row.owner === confirmer)

  const confirmations = verdicts.flatMap((verdict): StatementConfirmation[] => {
    const { statementId } = verdict
    const statement = sent.find((each) => each.statementId === statementId)
    const isOnlyVerdict = verdicts.filter((each) => each.statementId === statementId).length === 1
    const others = eligible.filter((other) => other.statementId !== statementId && isOfVersion(other))
    const holds = statement && isOnlyVerdict && judgesEachPage(verdict, statement)
    if (!holds || !refersTo(others, verdict, confirmer)) return refuse(statementId)
    for (const id of supersedes) if (!isOwnClaim(id)) refuse(`supersedes ignored: ${id}`)
    return [
      {
        ...verdict,
        supersedes: supported === 1 ? supersedes.filter(isOwnClaim) : [],
        questionId,
        questionVersion,
        statementKey: statementKey(statement),
        confirmer,
        receivedAt,
      },
    ]
  })

  for (const { statementId } of sent) {
    if (confirmations.some((confirmation) => confirmation.statementId === statementId)) continue
    diagnostics.push({ code: 'source_confirm_missing', slot: confirmer, detail: statementId })
  }
  return confirmations
}

function judgesEachPage({ sourceSupport }: Verdict, statement: SourceStatement): boolean {
  const quoted = [...new Set(statement.quotes.map((quote) => quote.sourceId))]
  const isJudged = (sourceId: string) => sourceSupport.some((row) => row.sourceId === sourceId)
  return sourceSupport.length === quoted.length && quoted.every(isJudged)
}

/** Whether the verdict names only statements from `others`. The one that it calls the same must be the confirmer's own. */
function refersTo(others: readonly SourceStatement[], verdict: Verdict, confirmer: SeatSlot): boolean {
  const find = (id: string) => others.find((other) => other.statementId === id)
  const { sameAs, conflictsWith } = verdict
  return (sameAs === null || find(sameAs)?.author === confirmer) && conflictsWith.every(find)
}
