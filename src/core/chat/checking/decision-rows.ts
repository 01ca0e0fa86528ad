/** Marks the rows of a decision section by the other seat's check. */
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { CrossCheckRecord, DecisionRowCheck } from '../../../shared/question/checks'
import { findingsOn, markOf } from '../../../shared/rules/verdicts/claim-marks'
import { decisionRowIds } from '../answer/first/decision-conditions'

/**
 * Looks findings up by row id, so the ids derived here must match those given to `parseCrossCheck`
 * as `peerRowIds`. The result keeps the order of the rows, including those without findings.
 */
export function markDecisionRows(
  answer: FirstAnswer,
  peerCheck: CrossCheckRecord | null,
): DecisionRowCheck[] {
  return decisionRowIds(answer.decisionConditions).map((rowId) => {
    const findings = findingsOn(peerCheck, rowId)
    return { rowId, mark: markOf(findings).mark, findings }
  })
}
