/** What a quick check changes in the other seat's answer, and which of the two answers it would give the user. */
import type { CrossCheckRecord } from '../../../shared/question/checks'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { betterReplySchema, editsReplySchema } from '../answer/reply/cross-check'
import { readReply } from '../answer/reply/read-reply'

/** An answer that needs more changes than these is the wrong one to show. */
const EDITS_MAX = 8

export function parseEdits(
  reply: unknown,
  reviewer: SeatSlot,
  diagnostics: Diagnostic[],
): Required<Pick<CrossCheckRecord, 'edits' | 'better'>> {
  const note = (detail: string) => diagnostics.push({ code: 'edits_dropped', slot: reviewer, detail })
  const read = readReply(editsReplySchema, reply)
  if (!read.success) note(read.issues[0]?.path.join('.') ?? 'unusable')
  const edits = read.success ? read.data.edits : []
  if (edits.length > EDITS_MAX) note(`${edits.length}; kept ${EDITS_MAX}`)
  const preference = readReply(betterReplySchema, reply)
  return {
    edits: edits.slice(0, EDITS_MAX),
    better: preference.success ? preference.data.better : null,
  }
}
