/** Reads a seat's reply to a user message: its new answer, and what it says became of its earlier claims. */
import type { FirstAnswer } from '../../../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../../../shared/question/budget'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { UserMessage } from '../../../../../shared/question/snapshot'
import type { ClaimChange, ResponseRecord } from '../../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { responseReplySchema } from '../../../../seats/reply/initial'
import { invalidReply } from '../../../../seats/reply/invalid-reply'
import { readReply } from '../../../../seats/reply/read-reply'
import {
  buildAnswer,
  type CitationContext,
  claimIds,
  parseInitialAnswer,
} from '../../../answer/first/first-answer'

/** What is amiss with the account of the changes is dropped and noted; the answer stands. Never throws. */
export function parseResponse(
  reply: unknown,
  slot: SeatSlot,
  questionVersion: number,
  message: UserMessage,
  previous: FirstAnswer | null,
  budget: ChatBudget,
  citations: CitationContext,
): { record: ResponseRecord | null; answer: FirstAnswer | null; diagnostics: Diagnostic[] } {
  if (typeof reply === 'string') {
    const record: ResponseRecord = {
      slot,
      questionVersion,
      respondedToUserMessageId: message.id,
      understanding: '',
      handling: '',
      affectedClaimIds: [],
      unresolved: null,
      changes: [],
    }
    return { record, ...parseInitialAnswer(reply, slot, questionVersion, budget, citations) }
  }
  const read = readReply(responseReplySchema, reply)
  if (!read.success) return { record: null, answer: null, diagnostics: [invalidReply(slot, read.issues)] }

  const diagnostics: Diagnostic[] = []
  const note = (code: string, detail: string) => diagnostics.push({ code, slot, detail })
  const { respondedToUserMessageId, understanding, handling, unresolved } = read.data
  const answer = buildAnswer(read.data.answer, slot, questionVersion, budget, citations, diagnostics)
  if (respondedToUserMessageId !== message.id) {
    note('response_wrong_message', `${respondedToUserMessageId} != ${message.id}`)
    return { record: null, answer, diagnostics }
  }

  const known = previous === null ? new Set<string>() : claimIds(previous)
  const isKnown = (claimId: string) => {
    if (!known.has(claimId)) note('response_unknown_claim', claimId)
    return known.has(claimId)
  }
  const affected = read.data.affectedClaimIds.filter(isKnown)
  const changes = read.data.changes.flatMap(({ claimId, newClaimIndex, reason }): ClaimChange[] => {
    if (!isKnown(claimId)) return []
    const newClaimId = newClaimIndex === null ? null : (answer.claims[newClaimIndex - 1]?.claimId ?? null)
    if (newClaimIndex !== null && newClaimId === null) {
      note('response_change_index_invalid', `${claimId} -> ${newClaimIndex}`)
    }
    return [{ claimId, newClaimId, reason }]
  })

  const record: ResponseRecord = {
    slot,
    questionVersion,
    respondedToUserMessageId,
    understanding,
    handling,
    affectedClaimIds: [...new Set([...affected, ...changes.map((change) => change.claimId)])],
    unresolved,
    changes,
  }
  return { record, answer, diagnostics }
}

export function responseChanges(records: readonly ResponseRecord[]): ClaimChange[] {
  return records.flatMap((record) => record.changes ?? [])
}

export function affectedClaims(records: readonly ResponseRecord[]): string[] {
  return [...new Set(records.flatMap((record) => record.affectedClaimIds))]
}
