/** What a quick check changes in the other seat's answer, and which of the two answers it would give the user. */
import type { AnswerEdit, CrossCheckRecord } from '../../../shared/question/checks'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { cutDown, isAddition } from '../../../shared/rules/corrections/cut-down'
import { betterReplySchema, editsReplySchema } from '../answer/reply/cross-check'
import { readReply } from '../answer/reply/read-reply'

/** An answer that needs more changes than these is the wrong one to show. */
const EDITS_MAX = 8

/** What an edit may name as its ground. */
type EditScope = {
  /** The claims of the answer that was checked. */
  readonly claimIds: ReadonlySet<string>
  /** The reviewer's own. */
  readonly ownIds: ReadonlySet<string>
  /** The files and the fetched pages. */
  readonly citable: ReadonlySet<string>
}

export function parseEdits(
  reply: unknown,
  reviewer: SeatSlot,
  scope: EditScope,
  diagnostics: Diagnostic[],
): Required<Pick<CrossCheckRecord, 'edits' | 'better'>> {
  const note = (detail: string) => diagnostics.push({ code: 'edits_dropped', slot: reviewer, detail })
  const read = readReply(editsReplySchema, reply)
  if (!read.success) note(read.issues[0]?.path.join('.') ?? 'unusable')
  const edits = (read.success ? read.data.edits : []).filter(saysSomething)
  if (edits.length > EDITS_MAX) note(`${edits.length}; kept ${EDITS_MAX}`)
  const preference = readReply(betterReplySchema, reply)
  return {
    edits: edits.slice(0, EDITS_MAX).map(({ claimIds, ownClaimIds, quote, ...edit }) => ({
      ...edit,
      claimIds: claimIds.filter((id) => scope.claimIds.has(id)),
      ownClaimIds: ownClaimIds.filter((id) => scope.ownIds.has(id)),
      quote: quote !== null && scope.citable.has(quote.sourceId) && quote.text.trim() !== '' ? quote : null,
    })),
    better: preference.success ? preference.data.better : null,
  }
}

/**
 * The check with the claims that its corrections are about, where its model has named none anywhere: they put right the one
 * that this check calls wrong, and rest on the one that the other check does.
 */
export function withGrounds(check: CrossCheckRecord, rival: CrossCheckRecord): CrossCheckRecord {
  const { edits = [] } = check
  /** Where several are called wrong, nothing tells which of them a correction is about. */
  const contestedIn = ({ findings }: CrossCheckRecord) => {
    const ids = findings.flatMap(({ verdict, targetClaimId }) =>
      verdict === 'incorrect' || verdict === 'unsupported' ? targetClaimId : [],
    )
    return ids.length === 1 ? ids : []
  }
  const addsOnly = ({ passage, text }: AnswerEdit) => isAddition(passage, cutDown(passage, text))
  const isUnnamed = (key: 'claimIds' | 'ownClaimIds') =>
    edits.every(({ [key]: ids = [] }) => ids.length === 0)
  const grounds = {
    ...(isUnnamed('claimIds') && { claimIds: contestedIn(check) }),
    // Two corrections may be about different matters: their words tell whether one turns the other back.
    ...(isUnnamed('ownClaimIds') &&
      (rival.edits ?? []).every(addsOnly) && { ownClaimIds: contestedIn(rival) }),
  }
  return { ...check, edits: edits.map((edit) => (addsOnly(edit) ? edit : { ...edit, ...grounds })) }
}

function saysSomething({ passage, text, reason }: Pick<AnswerEdit, 'passage' | 'text' | 'reason'>): boolean {
  return passage.trim() !== text.trim() || (passage === '' && reason !== '')
}
