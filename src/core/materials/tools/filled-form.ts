/**
 * The text of a page with form fields. A page stores its fields apart from its text, so a value finds its label
 * only by its place: such a page is read line by line across its whole width, as a person reads a form. So is one whose
 * own order says nothing.
 */
import { raisedDigits } from '../../../shared/basics/raised-digits'

/** In points, upwards and to the right, as the page is shown. */
export type Box = readonly [left: number, bottom: number, right: number, top: number]
export type Placed = { readonly text: string; readonly box: Box }

export type PageText = {
  /** Empty for a page without a text layer. */
  readonly text: string
  /** What was filled in on such a page, whose labels can only be recognised. */
  readonly filledIn?: string
}

/** Stands for a field that was left empty, so that the values after it keep their columns. */
export const EMPTY_FIELD = '____'
export const TICKED = '[x]'
export const NOT_TICKED = '[ ]'

/** A field higher than this takes several lines, of which the first stands beside its label. */
const LINE_HEIGHT = 20
/** A gap wider than so many line heights parts two columns. */
const COLUMN_GAP = 1.5
/** The same for two words; a blank takes a quarter of the height. */
const WORD_GAP = 0.15
/** A note or an exponent is smaller than what it stands at, and higher by this share of that one's height. */
const RAISED = Object.freeze({ size: 0.8, by: 0.1 })

/** Whether somebody's own words or ticks are among the fields. */
export function isFilled(fields: readonly Placed[]): boolean {
  return fields.some(isUsers)
}

function isUsers({ text }: Placed): boolean {
  return text !== EMPTY_FIELD && text !== NOT_TICKED
}

/** `characters` in the order in which the page's own text runs; line ends and blanks may be among them. */
export function filledPage(characters: readonly Placed[], fields: readonly Placed[]): PageText {
  const isScan = characters.every(({ text }) => text.trim() === '')
  return isScan
    ? { text: '', filledIn: linesOf([], fields.filter(isUsers)) }
    : { text: linesOf(characters, fields) }
}

function linesOf(characters: readonly Placed[], fields: readonly Placed[]): string {
  const pieces = [...runsOf(withRaisedDigits(characters)), ...fields.map(firstLine)].sort(
    (a, b) => middle(b) - middle(a),
  )
  const rows: Placed[][] = []
  for (const piece of pieces) {
    const row = rows.at(-1)
    if (row?.[0] && isBeside(row[0], piece)) row.push(piece)
    else rows.push([piece])
  }
  return rows.map(rowText).join('\n')
}

/** For a page whose own blanks and line ends do not say where a word or a line ends. */
export function textByPlaces(characters: readonly Placed[]): string {
  const letters = characters.filter(({ text }) => text.trim() !== '')
  const spaced = letters.flatMap((letter, at) => {
    const last = letters[at - 1]
    const isNewWord = last && letter.box[0] - last.box[2] > WORD_GAP * height(letter)
    return isNewWord ? [{ ...letter, text: ' ' }, letter] : [letter]
  })
  return linesOf(spaced, [])
}

/** Whether most line ends part what stands side by side. */
export function isCutWithinLines(characters: readonly Placed[]): boolean {
  let lineEnds = 0
  let wrong = 0
  let last: Placed | undefined
  let isCut = false
  for (const character of characters) {
    if (character.text.trim() === '') {
      isCut ||= character.text === '\n'
      continue
    }
    if (last && isCut) {
      lineEnds += 1
      if (isBeside(last, character)) wrong += 1
    }
    last = character
    isCut = false
  }
  return wrong * 2 > lineEnds
}

/** "500.00" with a note 1 must not read "500.001". The note may stand before its text as well as behind it. */
function withRaisedDigits(characters: readonly Placed[]): readonly Placed[] {
  return raisedBehind(raisedBehind(characters).toReversed()).toReversed()
}

function raisedBehind(characters: readonly Placed[]): readonly Placed[] {
  let last: Placed | undefined
  return characters.map((character) => {
    if (last && isRaised(character, last)) return { ...character, text: raisedDigits(character.text) }
    if (character.text.trim() !== '') last = character
    return character
  })
}

function isRaised(character: Placed, beside: Placed): boolean {
  return (
    height(character) < RAISED.size * height(beside) &&
    middle(character) - middle(beside) > RAISED.by * height(beside) &&
    isBeside(character, beside) &&
    !isFarApart(character, beside) &&
    !isFarApart(beside, character)
  )
}

/** The stretches of characters that follow each other closely. */
function runsOf(characters: readonly Placed[]): readonly Placed[] {
  const runs: Placed[] = []
  let last: Placed | undefined
  for (const character of characters) {
    const run = runs.at(-1)
    if (character.text.trim() === '') {
      if (run) runs[runs.length - 1] = { ...run, text: `${run.text} ` }
    } else if (run && last && isBeside(last, character) && !isFarApart(last, character)) {
      runs[runs.length - 1] = { text: run.text + character.text, box: around(run.box, character.box) }
      last = character
    } else {
      runs.push(character)
      last = character
    }
  }
  return runs
}

function firstLine({ text, box: [left, bottom, right, top] }: Placed): Placed {
  return { text, box: [left, Math.max(bottom, top - LINE_HEIGHT), right, top] }
}

function rowText(row: readonly Placed[]): string {
  const [first, ...rest] = row.toSorted((a, b) => a.box[0] - b.box[0])
  if (first === undefined) return ''
  let text = first.text.trim()
  let last = first
  for (const piece of rest) {
    text += (isFarApart(last, piece) ? '\t' : ' ') + piece.text.trim()
    last = piece
  }
  return text
}

/** Whether two characters or lines stand at one height. */
export function isBeside(a: Placed, b: Placed): boolean {
  return Math.abs(middle(a) - middle(b)) < Math.min(height(a), height(b)) / 2
}

function isFarApart(a: Placed, b: Placed): boolean {
  const gap = b.box[0] - a.box[2]
  return gap > COLUMN_GAP * Math.min(height(a), height(b))
}

function middle({ box }: Placed): number {
  return (box[1] + box[3]) / 2
}

function height({ box }: Placed): number {
  return box[3] - box[1]
}

function around(a: Box, b: Box): Box {
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])]
}

/** A box of the page as it is stored, turned with the page by so many quarters to the right. */
export function turned([left, bottom, right, top]: Box, quarters: number): Box {
  switch (quarters % 4) {
    case 1:
      return [bottom, -right, top, -left]
    case 2:
      return [-right, -top, -left, -bottom]
    case 3:
      return [-top, left, -bottom, right]
    default:
      return [left, bottom, right, top]
  }
}
