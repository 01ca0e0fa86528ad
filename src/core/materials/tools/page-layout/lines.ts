/** Joins the characters of a page to lines in the order in which its own text runs. */
import { around, GAP, height, isBeside, isFarBehind, type Placed } from './places'
import { withRaisedDigits } from './raised-notes'

/** Its cells from left to right; a line of prose is one cell. Empty between two paragraphs. */
export type Line = readonly Placed[]

/** A character that shares less of its height with a line is of another one. A comma shares less than half. */
const SHARED_HEIGHT = 0.25

/** Line ends and blanks may be among the characters. */
export function linesInOrder(characters: readonly Placed[]): readonly Line[] {
  const lines: Placed[][] = []
  let last: Placed | undefined
  let blanks = ''
  for (const character of withRaisedDigits(characters)) {
    if (character.text.trim() === '') {
      blanks += character.text
      continue
    }
    const line = lines.at(-1)
    const cell = line?.at(-1)
    if (!line || !cell || !last || isNewLine(cell, last, character, blanks)) {
      if (last && blanks.split('\n').length > 2) lines.push([])
      lines.push([character])
    } else if (isFarBehind(cell, character, GAP.cell)) {
      line.push(character)
    } else {
      const text = cell.text + blanksBetween(cell, character, blanks) + character.text
      line[line.length - 1] = { text, box: around(cell.box, character.box) }
    }
    last = character
    blanks = ''
  }
  return lines
}

/** Of a table: its cells stand too far apart for prose. */
export function isRow(line: Line): boolean {
  return line.some((cell, at) => {
    const last = line[at - 1]
    return last !== undefined && isFarBehind(last, cell, GAP.column)
  })
}

/** A page's own text may end a line behind a raised digit, and not behind a row of a table. */
function isNewLine(cell: Placed, last: Placed, next: Placed, blanks: string): boolean {
  if (blanks.includes('\n')) return !isBeside(cell, next) || next.box[0] < last.box[0]
  const shared = Math.min(cell.box[3], next.box[3]) - Math.max(cell.box[1], next.box[1])
  return shared < SHARED_HEIGHT * Math.min(height(cell), height(next))
}

function blanksBetween(cell: Placed, next: Placed, blanks: string): string {
  if (!blanks.includes('\n')) return blanks
  return blanks.includes(' ') || isFarBehind(cell, next, GAP.word) ? ' ' : ''
}
