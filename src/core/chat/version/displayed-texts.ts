/** Every text of a version that a model wrote and the window shows: where a link could reach the user. */

import type { DeepSynthesis, SynthesisReview } from '../../../shared/question/answer/deep-synthesis'
import type { QuickAnswer, QuickItem } from '../../../shared/question/answer/quick-answer'
import type { CrossCheckRecord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { decisionTexts } from '../answer/first/decision-conditions'
import { answerTexts } from '../answer/first/first-answer'
import { summaryText } from '../answer/summary'
import { filledTexts, type MaybeText } from '../answer/text/filled-texts'
import { challengeTexts } from '../checking/challenge'
import { present } from './version-state'

export function displayedTexts(version: VersionState): string[] {
  return filledTexts([
    ...(version.answer === null ? [] : finalTexts(version.answer)),
    ...(version.synthesis === null ? [] : synthesisTexts(version.synthesis)),
    ...present(version.initial).flatMap(answerTexts),
    ...Object.values(version.crossChecks).flatMap(checkTexts),
    ...version.responses.flatMap((response) => [
      response.understanding,
      response.handling,
      response.unresolved,
    ]),
    ...version.reviews.flatMap(reviewTexts),
  ])
}

export function finalTexts(answer: NonNullable<VersionState['answer']>): string[] {
  switch (answer.tier) {
    case 'quick':
      return quickDisplayedTexts(answer)
    case 'single':
      return filledTexts([
        answer.conclusion,
        ...answer.claims.flatMap((claim) => [claim.text, claim.scope, claim.uncertainty]),
        answer.analysis,
      ])
    case 'deep':
      return filledTexts([
        answer.text,
        answer.news,
        answer.summary && summaryText(answer.summary),
        ...answer.reservations,
        ...decisionTexts(answer.decisionConditions),
      ])
  }
}

export function quickDisplayedTexts(answer: QuickAnswer): string[] {
  const items = [
    ...answer.sections.flatMap((section) => section.items),
    ...answer.disagreements,
    ...answer.omitted,
  ]
  const rowFindings = answer.decisionChecks.flatMap((row) => row.findings)
  return filledTexts([
    ...items.flatMap(itemTexts),
    ...decisionTexts(answer.decisionConditions),
    ...rowFindings.flatMap((finding) => [finding.checkableReason, finding.proposedCorrection]),
  ])
}

export function synthesisTexts({
  text,
  news,
  summary,
  decisionConditions,
  revision,
}: DeepSynthesis): string[] {
  return filledTexts([
    text,
    news,
    summary && summaryText(summary),
    ...decisionTexts(decisionConditions),
    ...(revision?.kept ?? []).map(({ reason }) => reason),
  ])
}

function itemTexts(item: QuickItem): MaybeText[] {
  return [
    item.text,
    item.scope,
    item.uncertainty,
    item.source?.originalText,
    item.source?.reason,
    item.qualifier,
    item.dispute?.reason,
    item.dispute?.proposedCorrection,
    ...item.otherFindings.flatMap((finding) => [finding.reason, finding.proposedCorrection]),
  ]
}

function checkTexts(check: CrossCheckRecord): MaybeText[] {
  return [
    check.premiseIssue,
    ...check.findings.flatMap((finding) => [
      finding.checkableReason,
      finding.proposedCorrection,
      finding.strengthening,
    ]),
    // Of a change that its author refuses, no address is shown.
    ...(check.edits ?? []).map(({ text, word }) => (word?.right === 'text' ? text : null)),
    ...challengeTexts(check),
  ]
}

function reviewTexts(review: SynthesisReview): string[] {
  return [...review.newFacts, ...review.changedConditions, ...review.disagreementAsConsensus]
}
