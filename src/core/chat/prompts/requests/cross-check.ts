/** The request in which a seat checks the other seat's answer. */
import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatSourceEntry } from '../../answer/sources/source-registry'
import { STATEMENT_LIMITS } from '../../answer/statements/source-statements'
import { STATEMENT_CAP } from '../../answer/statements/statement-reading'
import { SUMMARY_MAX_CHARS } from '../../checking/findings'
import { conclusionTargetId } from '../../checking/targets'
import type { SeatRequest } from '../../seat-request'
import { DEPTH_B1_LINES } from '../analysis-lines'
import { crossCheckDepthLines } from '../depth-lines'
import { LINES } from '../lines'
import { base, when } from './base'

const REVIEW_LINE =
  'Review peerAnswer for this questionVersion. Following a later message instead of the condition it replaced, and keeping to the length, language, form or scope that the user asked for, is no fault.'

const VERDICT_REASON = Object.freeze({
  quick:
    'a reason: one short sentence for supported or not_checked, the checkable reason for any other verdict.',
  deep: 'a reason: the checkable reason for every verdict, supported included — the numbers, rule, source or condition that settle it, as fully as the check needs.',
})

/** `ownAnswer` is null while the reviewer is still writing its own. */
export function crossCheckRequest(
  snapshot: QuestionSnapshot,
  reviewer: SeatSlot,
  peerAnswer: FirstAnswer,
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
  mode: 'full' | 'brief_counter_check',
  ownAnswer: FirstAnswer | null = null,
  shape?: 'legacy',
): SeatRequest {
  const legacy = shape === 'legacy'
  const challenges = snapshot.tier === 'deep' && !legacy
  const lines = [
    REVIEW_LINE,
    statementLine(snapshot, sources),
    ...when(mode === 'brief_counter_check', LINES.briefCounterCheck),
    ...crossCheckLines(budget, legacy),
    ...essentialVerdictLines(peerAnswer),
    ...crossCheckDepthLines(snapshot.tier, legacy),
    ...when(challenges, DEPTH_B1_LINES.challenge),
  ]
  return {
    ...base(snapshot, reviewer, 'cross_check', budget, sources, lines),
    peerAnswer,
    mode,
    ...(challenges && ownAnswer !== null && { ownAnswer }),
    ...(shape && { replyShape: shape }),
  }
}

/** A statement must quote a page, so it is asked for only when the reviewer can read one. */
function statementLine(snapshot: QuestionSnapshot, sources: readonly SeatSourceEntry[]): string {
  const canQuote =
    snapshot.web === 'on' && sources.some(({ status, seatText }) => status === 'fetched' && seatText)
  if (!canQuote) return 'Return sourceStatements: [] when no fetched page is supplied.'
  return `Separately return sourceStatements (at most ${STATEMENT_CAP[snapshot.tier]}): exact source-backed text up to ${STATEMENT_LIMITS.textMaxChars} characters, replaces a peer claim you found incorrect/unsupported or null for a supplement, quotes 1-${STATEMENT_LIMITS.quotesMax} verbatim source excerpts. Its text writes only numbers and dates that these excerpts hold, and as they write them. Proposed corrections alone are not statements.`
}

export function crossCheckLines(budget: ChatBudget, legacy: boolean): string[] {
  const deep = budget.tier === 'deep'
  return [
    whatToReport(deep, legacy),
    `In verdicts, each entry names one claim id of the other seat (targetClaimId), its verdict (supported / incorrect / unsupported / conditional / not_checked) and ${deep ? VERDICT_REASON.deep : VERDICT_REASON.quick}`,
    ...when(
      deep && !legacy,
      'Each verdict also carries strengthening: null, except on a supported view of the other seat that could be stronger — there, its stronger form in one or two sentences.',
    ),
    `Only for a target whose verdict is incorrect, unsupported or conditional, add one entry to issues with the same targetClaimId: issueType, severity, summary (one sentence of at most ${SUMMARY_MAX_CHARS} characters in the answer language), proposedCorrection (null when you have none), requiresNewEvidence and evidenceIds. A supported or not_checked target has no issues entry.`,
    deep
      ? 'Writing preferences are not factual errors. Give a verdict for every claim, including those that are not essential.'
      : 'supported means right as far as you know, with or without a page; unsupported, that neither what you know nor a page bears it out. A view needs reasoning, not a source. Writing preferences are not factual errors.',
    'The user reads your reasons, summaries and corrections: name a claim there by what it says, never by its id, and cite a page as [S1].',
    'Where no evidence settles a disagreement, keep the uncertainty; do not manufacture agreement by repetition.',
    'If the question itself rests on a wrong premise, name it in premiseIssue before judging claims.',
    `At most ${budget.maxIssuesPerSeat} substantive issues.`,
    "For each fetched source that bears on one of the other seat's claims, judge the support relation: supports / partial / not_supported / contradicts.",
    "Rows of the other seat's decisionConditions carry a rowId; a verdict may name a rowId exactly like a claim id (a threshold, fact or recommendation there is checked like any claim).",
  ]
}

function whatToReport(deep: boolean, legacy: boolean): string {
  if (!deep) return "Report only problems that affect correctness, completeness or the user's decision."
  if (legacy) return "Report what affects correctness, completeness or the user's decision."
  return "Report what affects correctness, completeness or the user's decision, and, for a view of the other seat, what would make it stronger."
}

/**
 * Names the targets that must get a verdict: every claim, since the user would read silence on one as doubt, and the
 * conclusion as one of its own.
 */
export function essentialVerdictLines(peerAnswer: FirstAnswer): string[] {
  const conclusionId = conclusionTargetId(peerAnswer.slot, peerAnswer.questionVersion)
  const claimIds = peerAnswer.claims.map((claim) => claim.claimId)
  return [
    [
      `The other seat's conclusion (peerAnswer.summary, including lead and every point; legacy peerAnswer.conclusion) is a target of its own, with the id ${conclusionId}.`,
      'An issues entry on it may give pointIndex (the zero-based position of the point it is about, or null for the whole summary).',
      "Judge whether the conclusion is correct and follows from that seat's claims.",
      "Report a wrong or contradicted conclusion on this target, with a proposedCorrection that states the right conclusion, and never as a verdict on a claim that is itself correct: when a claim's own numbers and reasoning are right and only the conclusion disagrees with them, that claim is supported and the conclusion is incorrect.",
    ].join(' '),
    `Give one verdict for EACH of these targets of the other seat, by id, each explicit (supported / incorrect / unsupported / conditional / not_checked); none may be left out: ${[...claimIds, conclusionId].join(', ')}.`,
  ]
}
