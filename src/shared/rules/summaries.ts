/** The summary of an answer, and how the user's own numbering is carried onto its points. */
import { withoutDoubts } from '../markdown/doubt-lines'
import type { Summary } from '../question/answer/first-answer'
import type { QuestionSnapshot } from '../question/snapshot'
import { numberedParts } from './numbered-parts'

/** A first answer, a single answer, a deep answer or a synthesis. */
export type Summarised = { readonly summary?: Summary; readonly conclusion?: string; readonly text?: string }

export function summaryOf({ summary, conclusion, text = '' }: Summarised): Summary {
  return summary ?? { lead: conclusion ?? text.split('\n\n', 1)[0] ?? '', points: [] }
}

/** The lead, then the heading and the text of each point. */
export function textsOf({ lead, points }: Summary): string[] {
  return [lead, ...points.flatMap(({ heading, text }) => [heading, text])]
}

/** The same as its author wrote them, without what somebody else says of it in small lines. */
export function authorsTextsOf(summary: Summary): string[] {
  return textsOf(summary).map(withoutDoubts)
}

/** A single answer as it is read: its analysis carries the summary on, behind any points as one without a heading. */
export function carriedOn({ lead, points }: Summary, analysis = ''): Summary {
  if (analysis === '') return { lead, points }
  if (points.length === 0) return { lead: `${lead}\n\n${analysis}`, points }
  return { lead, points: [...points, { heading: '', text: analysis }] }
}

/** A deep first answer as it is read alone: what its points say in short, its analysis says in full. */
export function wholeReply(answer: Summarised & { readonly analysis?: string }): Summary {
  const summary = summaryOf(answer)
  return answer.analysis ? { lead: summary.lead, points: [{ heading: '', text: answer.analysis }] } : summary
}

/** The points that stand in a list, and the text that goes on behind them. */
export function listedPoints(points: Summary['points']): { listed: Summary['points']; rest: string } {
  const last = points.at(-1)
  return last?.heading === ''
    ? { listed: points.slice(0, -1), rest: last.text }
    : { listed: points, rest: '' }
}

/** A point as one text. */
export function pointText({ heading, text }: Summary['points'][number]): string {
  return heading === '' ? text : `${closedHeading(heading)} ${belowWords(text)}`
}

/** The same in Markdown, with its heading as it is read in a list. */
export function boldPointText({ heading, text }: Summary['points'][number]): string {
  return heading === ''
    ? text
    : `**${closedHeading(heading.replaceAll('**', '').trim())}** ${belowWords(text)}`
}

/** A passage of a deep reply in Markdown, below its title if it has one. */
export function passageText({ title, text }: { readonly title: string; readonly text: string }): string {
  return title === '' ? text : `**${title}**\n\n${text}`
}

/** A heading that closes like a sentence takes no colon. */
export function closedHeading(heading: string, colon = ':'): string {
  return /[.!?:。！？：]$/.test(heading.trimEnd()) ? heading : heading + colon
}

/**
 * Markdown of several lines, such as a table, is none when words stand before it on its first line. A small line of doubt that
 * is all that is left would not be known as one there either.
 */
export function belowWords(text: string): string {
  return text !== '' && /^$|[\r\n]/.test(withoutDoubts(text).trim()) ? `\n\n${text}` : text
}

/** The markers of the user's latest message, else those of the question. */
export function userNumbering({ additions, question }: QuestionSnapshot): string[] {
  const latest = numberedParts(additions.at(-1)?.text ?? '')
  return latest.length > 0 ? latest : numberedParts(question)
}

/** Whether the heading brings a number of its own, which then stands in the place of a bullet. */
export function isNumbered({ heading }: Summary['points'][number]): boolean {
  return /^\s*\(?\d{1,2}\s*[).、）]/.test(heading)
}

export function keepsNumbering({ lead, points }: Summary, markers: readonly string[]): boolean {
  return markers.length >= 2 && [points.length, numberedParts(lead).length].includes(markers.length)
}

/** Numbers the points as the user did, when they answer the user's parts one to one and bring no numbers. */
export function withUserNumbers(summary: Summary, markers: readonly string[]): Summary {
  const { lead, points } = summary
  const { listed } = listedPoints(points)
  if (markers.length < 2 || listed.length !== markers.length) return summary
  if (numberedParts(lead).length > 0 || listed.some(isNumbered)) return summary
  const numbered = listed.map(({ heading, text }, place) => ({
    heading: `${markers[place]} ${heading}`,
    text,
  }))
  return { lead, points: [...numbered, ...points.slice(listed.length)] }
}
