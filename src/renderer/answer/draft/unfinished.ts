/**
 * Cuts a Markdown text where its typing has come to, so that no half-written mark shows and nothing on screen has to
 * move when the rest comes. What has arrived beyond the cut tells how a mark will end.
 */
import { isFactor, isWildcard } from '../../../shared/markdown/plain-signs'
import type { Summary } from '../../../shared/question/answer/first-answer'
import { inLinkTarget } from '../../../shared/web-addresses'
import { cellRanges, endsWithBorder, tableShapeAt } from '../prose/pipe-table'

const BRACKET_OR_END = String.raw`(?:\)|$)`
const LINK = String.raw`\[[^\]]{0,200}(?:\](?:\(${inLinkTarget(BRACKET_OR_END)}*${BRACKET_OR_END})?|$)`
const ENDED_LINK = String.raw`\[[^\]]*\](?:\(${inLinkTarget()}*\))?$`

/**
 * What is drawn whole or not at all: a link or a cite, a tag, an entity, an escaped character, a run of marks. Without
 * an end it reaches to the end of its line.
 */
const WHOLE = new RegExp(
  `${LINK}|${/<[^\s<>]* ?\/?(?:>|$)|&#?\w+;|\\(?!\*\*(?![*\w])).?|\*+|~+|`+/.source}`,
  'g',
)
const WITHOUT_END = new RegExp(`^(?!${ENDED_LINK})${/(?:\[|<(?!.*>$)|[~\\]$)/.source}`)

/** What makes a line an item, a heading, a quote or a rule, before the first word in it. */
const LINE_MARKS =
  /^(?:[ \t]*(?:>|#{1,6}|[-*+•–]|\d{1,3}[.)、]?|\[[ xX]\])(?=\s|$))+[ \t]*|^[ \t]*[-=_*]+[ \t]*$/

const PIPED = /^[ \t]*\|/
const PIPED_LINES = /(?<=^|\n)(?:[ \t]*\|.*\n)+$/

/** A line that opens or closes a code block, inside a list or a quote too. */
const FENCE = /^[ \t>]*(?:(?:[-*+]|\d{1,3}[.)])[ \t]+)*(`{3,}|~{3,})([^`\n]*)$/gm

/** The backslash in "**C:\Users\**" escapes nothing. */
const DELIMITER = /\\(?!\*\*(?![*\w])).|`+|\*\*|\*|~~/g

/** The first `shown` characters of a summary in reading order, without the points that have not begun. */
export function typedSummary({ lead, points }: Summary, shown: number): Summary {
  let left = shown
  const take = (part: string) => {
    const typed = left > part.length ? part : typedText(part, left)
    left = Math.max(0, left - part.length)
    return typed
  }
  return {
    lead: take(lead),
    points: points
      .map(({ heading, text }) => ({ heading: take(heading), text: take(text) }))
      .filter(({ heading, text }) => heading !== '' || text !== ''),
  }
}

/** The first `shown` characters of a text, or a few more or less. */
export function typedText(text: string, shown = text.length): string {
  const lineStart = shown === 0 ? 0 : text.lastIndexOf('\n', shown - 1) + 1
  const lineFeed = text.indexOf('\n', shown)
  const line = text.slice(lineStart, lineFeed === -1 ? text.length : lineFeed)
  const typed = shown - lineStart
  const above = text.slice(0, lineStart)

  if (line.search(FENCE) === 0) return above
  if (isInCode(above)) return above + (/^[ \t]*[`~]+$/.test(line) ? '' : line.slice(0, typed))
  const [rows = ''] = PIPED_LINES.exec(above.slice(above.lastIndexOf('\n\n') + 1)) ?? []
  if (PIPED.test(line) || (line === '' && rows !== '')) {
    const start = lineStart - rows.length
    return text.slice(0, start) + typedTable(text.slice(start), shown - start)
  }
  if (typed <= (LINE_MARKS.exec(line)?.[0].length ?? 0)) return above
  return above + withEnds(line.slice(0, placeToCut(line, typed, lineFeed !== -1)))
}

function isInCode(text: string): boolean {
  let fence: string | null = null
  for (const [, marks = '', info = ''] of text.matchAll(FENCE)) {
    if (fence === null) fence = marks
    else if (marks.startsWith(fence) && info.trim() === '') fence = null
  }
  return fence !== null
}

/** A row comes whole, since each letter could move the columns, and the first one with the rule below it. */
function typedTable(text: string, shown: number): string {
  const lines = text.split('\n')
  const hasAllCells = (line = '') =>
    endsWithBorder(line) && cellRanges(line).length >= cellRanges(lines[0] ?? '').length
  const isWhole = (place: number) => place < lines.length - 1 || hasAllCells(lines[place])
  if (tableShapeAt(lines, 0) === null || !isWhole(1)) {
    const isNone = lines.length > 2 || /[^\s|:-]/.test(lines[1] ?? '')
    return isNone ? text.slice(0, shown) : ''
  }
  const row = text.slice(0, shown).split('\n').length - 1
  return lines.slice(0, isWhole(row) ? Math.max(row + 1, 2) : row).join('\n')
}

function placeToCut(line: string, typed: number, isEnded: boolean): number {
  for (const { 0: whole, index } of line.matchAll(WHOLE)) {
    const end = index + whole.length
    if (index >= typed) break
    if (end === line.length && !isEnded && WITHOUT_END.test(whole)) return index
    if (end > typed) return end
  }
  return typed
}

/** Ends each mark that is still open. One that holds nothing yet is left out. */
function withEnds(line: string): string {
  const open: { readonly mark: string; readonly index: number }[] = []
  for (const { 0: mark, index } of line.matchAll(DELIMITER)) {
    const inner = open.at(-1)
    const begun = open.findLastIndex((each) => each.mark === mark)
    if (inner?.mark.startsWith('`') && inner.mark !== mark) continue
    if (begun !== -1 && /\S/.test(line.charAt(index - 1))) open.length = begun
    else if (canBegin(line, mark, index)) open.push({ mark, index })
  }
  const empty = open.findIndex(({ index }) => /^[*~`\s]*$/.test(line.slice(index)))
  const text = empty === -1 ? line : line.slice(0, open[empty]?.index)
  const ends = open.slice(0, empty === -1 ? undefined : empty).reverse()
  return ends.length === 0 ? text : text.trimEnd() + ends.map(({ mark }) => mark).join('')
}

function canBegin(line: string, mark: string, index: number): boolean {
  if (mark.startsWith('\\')) return false
  if (mark.startsWith('`')) return true
  return !isFactor(line, index) && !isWildcard(line, index) && !/\s/.test(line.charAt(index + mark.length))
}
