/** What the readers of answers and syntheses do alike with a summary. */
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { pointText } from '../../../shared/rules/summaries'

/** What a summary should keep to; a longer one is noted, never cut. */
export const SUMMARY_LIMITS = Object.freeze({ leadMaxChars: 150, maxPoints: 5 })

/** The summary as one text: the lead, then a line for each point. */
export function summaryText(summary: Summary): string {
  return [summary.lead, ...summary.points.map(pointText)].join('\n')
}

export function summaryDiagnostics(summary: Summary, slot: SeatSlot): Diagnostic[] {
  const diagnostics: Diagnostic[] = []
  if (summary.lead.length > SUMMARY_LIMITS.leadMaxChars) {
    diagnostics.push({ code: 'summary_lead_over', slot, detail: String(summary.lead.length) })
  }
  if (summary.points.length > SUMMARY_LIMITS.maxPoints) {
    diagnostics.push({ code: 'summary_points_over', slot, detail: String(summary.points.length) })
  }
  return diagnostics
}
