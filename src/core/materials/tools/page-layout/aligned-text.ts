/**
 * Writes lines so that the cells of a table stand about as far right as on the page: a figure belongs to the heading
 * above it, and the cells before it may be empty. Prose keeps its single blanks.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import { isRow, type Line, linesInOrder } from './lines'
import { GAP, height, isFarBehind, middle, type Placed, rowsByHeight } from './places'
import { isTableInPieces } from './table-in-pieces'

/** So many heights above the last line, the text goes on in another column; less is the next cell of a row. */
const COLUMN_RISE = 10
/** So many lines above and below a row of several cells may be of its table, though they hold a single one. */
const TABLE_REACH = 6
/** How many blanks a table has at most for each of its letters, wherever a page may put them. */
const MOST_BLANKS = 10

/** For a page whose own text runs as a person reads it: one column after the other, unless they are those of a table. */
export function textInOrder(characters: readonly Placed[]): string {
  const lines = linesInOrder(characters)
  if (isTableInPieces(lines)) return textByHeight(lines.flat())
  const columns: Line[][] = [[]]
  let last: Placed | undefined
  for (const line of lines) {
    const [first] = line
    if (first && last && middle(first) - middle(last) > COLUMN_RISE * height(first)) columns.push([])
    columns.at(-1)?.push(line)
    last = first ?? last
  }
  return columns.map(alignedText).join('\n')
}

/** For words and fields in any order: line by line across the whole page. */
export function textByHeight(pieces: readonly Placed[]): string {
  return alignedText(rowsByHeight(pieces).map((row) => row.toSorted((a, b) => a.box[0] - b.box[0])))
}

function alignedText(lines: readonly Line[]): string {
  const areRows = lines.map((line, at) => isRow(line) || isNextCell(lines[at - 1], line))
  const areOfTable = lines.map((_, at) =>
    areRows.slice(Math.max(0, at - TABLE_REACH), at + TABLE_REACH + 1).includes(true),
  )
  const table = lines.filter((_, at) => areOfTable[at])
  const start = table.reduce((least, [first]) => Math.min(least, first?.box[0] ?? least), Infinity)
  const letter = letterWidth(table, start)
  return lines
    .map((line, at) => (areOfTable[at] ? alignedLine(line, start, letter) : proseLine(line)))
    .join('\n')
}

/** Behind a cell of several lines, the text goes on beside or above the last of them. */
function isNextCell(last: Line | undefined, [next]: Line): boolean {
  return last?.[0] !== undefined && next !== undefined && middle(next) > last[0].box[1]
}

/** That of narrow ones such as digits, so that hardly any cell takes more than its place. */
function letterWidth(table: readonly Line[], start: number): number {
  const cells = table.flat()
  const widths = cells.map(({ text, box }) => (box[2] - box[0]) / text.length).sort((a, b) => a - b)
  const indents = sumOf(table, (line) => (line.at(-1)?.box[0] ?? start) - start)
  const least = indents / MOST_BLANKS / sumOf(cells, ({ text }) => text.length)
  return Math.max(widths[Math.floor(widths.length / 4)] ?? 0, least)
}

function alignedLine(line: Line, start: number, letter: number): string {
  let text = ''
  for (const [at, cell] of line.entries()) {
    const last = line[at - 1]
    const blanks = Math.round((cell.box[0] - start) / letter) - text.length
    const isNear = last && !isFarBehind(last, cell, GAP.cell)
    text += ' '.repeat(isNear ? 1 : Math.max(last ? 2 : 0, blanks)) + cell.text
  }
  return text
}

function proseLine(line: Line): string {
  return line.map(({ text }) => text).join(' ')
}
