/** What makes a thesis unfit: it must be a short position of its own, not a report of the work behind it. */
import { SUMMARY_LIMITS } from '../summary'

export type ThesisProblem = 'too_long' | 'has_link' | 'opens_with_work'

/** What a seat is asked to keep to. The thesis is shown as the lead of the summary. */
export const THESIS_MAX_CHARS = SUMMARY_LIMITS.leadMaxChars
/** Models count badly, and another thesis costs two more calls. */
const THESIS_PASSES_CHARS = 200

const LINK = /https?:\/\/|\bwww\.|\]\(/i

const OPENING_MARKS = /^[\s"'“”‘’「『*_>#-]+/

/** Accounts of having looked something up. A mere mention of searching is none. */
const WORK_OPENERS: readonly RegExp[] = [
  /^(?:我们|我|笔者)(?:已经|先|刚刚|刚|又|还|在此)?(?:查阅|查|检索|搜索|搜|核查|核对|核实|阅读|读|翻阅|研读|调研|审阅)[了过完]/,
  /^(?:经|通过)我?(?:查阅|检索|核查|核对|调研)(?:后|，|,|发现|得知|得出|显示|表明)/,
  /^(?:根据|按照|基于)(?:我们|我|本次|本轮)的?(?:检索|查阅|搜索|调研|核查|研究)/,
  /^(?:本次|本轮|这次)(?:检索|查阅|搜索|调研|核查)/,
  /^(?:I|We)(?:'ve|\s+(?:have|had|already|first|also|then))*\s+(?:looked\s+(?:up|at|into)|searched|researched|reviewed|read\s+(?:through|over|all)|checked|consulted|examined|went\s+(?:through|over)|browsed|studied|surveyed)\b/i,
  /^(?:Having|After)\s+(?:look(?:ing|ed)\s+(?:up|at|into)|search(?:ing|ed)|research(?:ing|ed)|review(?:ing|ed)|read(?:ing)?|check(?:ing|ed)|consult(?:ing|ed)|examin(?:ing|ed)|(?:going|gone)\s+through|studying|studied)\b/i,
  /^(?:Based\s+on|According\s+to)\s+(?:my|our)\s+(?:search(?:es)?|research|review|reading|checks?|findings)\b/i,
]

export function thesisProblems(thesis: string): ThesisProblem[] {
  const text = thesis.trim()
  const opening = text.replace(OPENING_MARKS, '')
  const problems: ThesisProblem[] = []
  if (text.length > THESIS_PASSES_CHARS) problems.push('too_long')
  if (LINK.test(text)) problems.push('has_link')
  if (WORK_OPENERS.some((opener) => opener.test(opening))) problems.push('opens_with_work')
  return problems
}
