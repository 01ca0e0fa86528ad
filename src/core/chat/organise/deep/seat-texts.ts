/** What each seat wrote: to write a synthesis from, and to hold its quotes of the seats against. */
import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { CrossCheckRecord } from '../../../../shared/question/checks'
import type { VersionState } from '../../../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { asInView, leadingSlot } from '../../../../shared/rules/dispute'
import { summaryOf } from '../../../../shared/rules/summaries'
import { allFindings } from '../../../../shared/rules/verdicts/check-verdicts'
import { firstInSight } from '../../../../shared/rules/what-was-read'
import type { SeatAnalysis } from '../../../seats/seat-request'
import { answerTexts } from '../../answer/first/first-answer'
import type { SeatTexts } from '../../answer/synthesis/synthesis-context'
import { filledTexts, type MaybeText } from '../../answer/text/filled-texts'
import { challengeTexts } from '../../checking/challenge'
import { present } from '../../version/version-state'

/** Null when neither seat answered. */
export function seatAnalyses(version: VersionState): SeatAnalysis[] | null {
  const { initial, snapshot } = version
  // The user may have read two drafts: after the checks, the other one may have taken the place of the first. Where the user
  // has to choose between ways, no draft is shown before the checks.
  const isHeldBack = snapshot.outputScope.kind === 'choice'
  const read = [leadingSlot(asInView(version)), isHeldBack ? undefined : firstInSight(version)]
  const analyses = present(initial).map((answer) => ({
    slot: answer.slot,
    summary: summaryOf(answer),
    analysis: answer.analysis ?? null,
    wasRead: read.includes(answer.slot),
  }))
  return analyses.length === 0 ? null : analyses
}

/** Each seat's first answer as one text. */
export function seatAnswers(initial: VersionState['initial']): SeatTexts {
  const texts: Partial<Record<SeatSlot, string>> = {}
  for (const answer of present(initial))
    texts[answer.slot] = joined([...answerTexts(answer), ...summaryParts(answer)])
  return texts
}

/** Each seat's first answer and its own check as one text; none for a seat that wrote nothing. */
export function seatWords(
  initial: VersionState['initial'],
  crossChecks: VersionState['crossChecks'],
): SeatTexts {
  const texts: Partial<Record<SeatSlot, string>> = {}
  for (const slot of SEAT_SLOTS) {
    const answer = initial[slot]
    const check = crossChecks[slot]
    const text = joined([...(answer ? answerTexts(answer) : []), ...(check ? reviewerWords(check) : [])])
    if (text !== '') texts[slot] = text
  }
  return texts
}

function summaryParts({ summary }: FirstAnswer): string[] {
  return summary ? [summary.lead, ...summary.points.flatMap((point) => [point.heading, point.text])] : []
}

function reviewerWords(check: CrossCheckRecord): MaybeText[] {
  return [
    check.premiseIssue,
    ...allFindings(check).flatMap((finding) => [
      finding.checkableReason,
      finding.proposedCorrection,
      finding.summary,
      finding.strengthening,
    ]),
    ...challengeTexts(check),
  ]
}

function joined(texts: readonly MaybeText[]): string {
  return filledTexts(texts).join('\n')
}
