/** Tells a whole row of a table: it says all that it means, however few letters it has. */
import { clusterEnd } from '../../../shared/basics/characters'
import type { MatchText } from './match-text'

/** A bar, a tab, the blanks that keep the columns of a PDF, and in a file of separated values the mark beside a word. */
const BETWEEN_CELLS = /\||\t| {2}|\p{L}[;,](?! )|[;,]\p{L}/u
/** Beside a row stand only bars, those of its first, last and empty cells, stars of bold type, and a spreadsheet's place. */
const ON_ONE_LINE = {
  start: /(?<=(?:^|\n)(?:\[[^\]\n]{1,60}\] )?[\s|*]{0,200})/y,
  end: /[\s|*]{0,200}(?:\n|$)/y,
}
/**
 * Many pages have a line for each cell, and an empty one between two rows. Where one stands behind every cell, nothing tells
 * where a row begins, and any whole cells will do.
 */
const ON_SEVERAL_LINES = { start: /(?<=(?:^|\n\n)[\s|*]{0,200})/y, end: /[\s|*]{0,200}(?:\n\n|$)/y }

/** Whether what stands from `found` to before `end` in the folded page is a row of several cells. */
export function isTableRow(snapshot: string, { map }: MatchText, found: number, end: number): boolean {
  const from = map[found] ?? 0
  const to = clusterEnd(snapshot, map[end - 1] ?? 0)
  const row = snapshot.slice(from, to)
  const edges = row.includes('\n') ? ON_SEVERAL_LINES : ON_ONE_LINE
  const hasCells = found < end && BETWEEN_CELLS.test(row)
  return hasCells && matchesAt(edges.start, snapshot, from) && matchesAt(edges.end, snapshot, to)
}

function matchesAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at
  return pattern.test(text)
}
