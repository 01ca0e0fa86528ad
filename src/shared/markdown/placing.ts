/** Finds where in an answer a change belongs, and what exactly it replaces there. */
import { cutDown, isAddition } from './cut-down'
import { isFigure } from './figures'
import { LINE_MARK } from './marks'
import { asWritten, inPlainLetters, placesOf, type Reading } from './passages'
import { liesIn, plainWords, type Sheet, type Span, sheetOf } from './sheet'

/** `fresh` takes the place of what stands between `start` and `end`. */
export type Replacement = Span & { readonly fresh: string }

export type Placed = Replacement & {
  readonly sheet: Sheet
  /** The text with this change alone. */
  readonly changed: Sheet
  /** The passage, of which only a part may change. */
  readonly whole: Span
  /** Nothing goes, and the passage goes on. */
  readonly isAddition: boolean
}

/** A change of a text: `text` takes the place of `passage`. */
export type Change = { readonly passage: string; readonly text: string }

/** A dose can stand in a plan of a week twice for each day. Words in more places than these say nothing by themselves. */
const PLACES_MAX = 16

type Read = (sheet: Sheet) => Reading

/** None where the passage is nowhere, or in several places and the change does not fit them all. */
export function placesFor(
  sheets: readonly Sheet[],
  change: Change,
  fitsEverywhere = false,
): readonly Placed[] {
  const words = trimmed(change)
  const { passage, text } = words
  const exactly = () => placed(sheets, asWritten, words)
  const plainly = () => placed(sheets, inPlain, inPlainWords(words))
  // Only where the exact words have no place, or bold ones would lose their marks, may marks, blanks, quotes and dashes differ.
  const losesMarks = text !== '' && passage.includes('**') && !text.includes('**')
  const only = losesMarks ? (plainly() ?? exactly()) : (exactly() ?? plainly())
  if (only || !fitsEverywhere) return only ? [only] : []
  const plain = inPlainWords(words)
  const found = placesIn(sheets, inPlain, plain.passage)
  if (found.length > PLACES_MAX) return []
  const places = found.flatMap((place) => placedAt(place, inPlain, plain) ?? [])
  // With one of them left out, the text would say both. What is only added need be read but once.
  return places.length < found.length ? [] : places.slice(0, places[0]?.isAddition ? 1 : undefined)
}

/** Wherever the words stand, bold or not. */
export function spansOf(
  sheets: readonly Sheet[],
  words: string,
): readonly (Span & { readonly sheet: Sheet })[] {
  const { passage } = inPlainWords({ passage: words.trim(), text: '' })
  return placesIn(sheets, inPlain, passage).map(({ sheet, reading, at }) => {
    return { sheet, start: reading.at(at), end: reading.past(at + passage.length - 1) }
  })
}

function trimmed({ passage, text }: Change): Change {
  return text.trim() === '' ? { passage, text: '' } : { passage: passage.trim(), text: text.trim() }
}

function inPlainWords({ passage, text }: Change): Change {
  const [old, fresh] = [sheetOf(passage), sheetOf(text)]
  // Who copies one half of a pair of marks writes it in the new words too.
  const isHalved = [...old.marks.values()].includes(null)
  const words = isHalved
    ? text.replace(/[*~]/g, (sign, at: number) => (fresh.marks.has(at) ? '' : sign))
    : plainWords(fresh)
  return { passage: inPlainLetters(old).letters, text: words.replaceAll('`', '') }
}

const plainReadings = new WeakMap<Sheet, Reading>()

/** Made once for all changes of a text. */
function inPlain(sheet: Sheet): Reading {
  const reading = plainReadings.get(sheet) ?? inPlainLetters(sheet)
  plainReadings.set(sheet, reading)
  return reading
}

type Found = { readonly sheet: Sheet; readonly reading: Reading; readonly at: number }

function placesIn(sheets: readonly Sheet[], read: Read, passage: string): readonly Found[] {
  const places = sheets.flatMap((sheet) => {
    const reading = read(sheet)
    return placesOf(passage, reading.letters).map((at) => ({ sheet, reading, at }))
  })
  const visible = places.filter(({ sheet, reading, at }) => {
    return !liesIn(sheet, { start: reading.at(at), end: reading.past(at + passage.length - 1) }, 'address')
  })
  // A figure that stands in an address only is no figure of the answer.
  return visible.length > 0 || isFigure(passage) ? visible : places
}

function placed(sheets: readonly Sheet[], read: Read, words: Change): Placed | null {
  const [place, ...others] = placesIn(sheets, read, words.passage)
  return place && others.length === 0 ? placedAt(place, read, words) : null
}

function placedAt(
  { sheet, reading, at }: Found,
  read: Read,
  { passage, text: proposed }: Change,
): Placed | null {
  const [first, last] = [reading.at(at), reading.past(at + passage.length - 1)]
  const old = sheet.text.slice(first, last)
  const ended = endedAlike(old, proposed, sheet.text.slice(last, last + NEAR))
  const text = lineStartOf(sheet.text, first) === first ? markedAlike(old, ended) : ended
  const said = read({ text, marks: new Map(), regions: [] })
  const cut = cutDown(passage, said.letters)
  const goesOn = isAddition(passage, cut)
  const goesIn = cut.start === cut.end
  /** Marks and blanks may part letters that stand side by side: what only goes in stands right behind the one before it. */
  const startIn = ({ at: placeOf, past }: Reading, from: number) =>
    goesIn && cut.start > 0 ? past(from + cut.start - 1) : placeOf(from + cut.start)
  const start = startIn(reading, at)
  const exact = {
    start,
    end: goesIn ? start : reading.past(at + cut.end - 1),
    fresh: cut.fresh && text.slice(startIn(said, 0), said.past(cut.start + cut.fresh.length - 1)),
  }
  const isInCode = passage.includes('`', cut.end)
  const change = goesOn && !isInCode ? behindCode(sheet, exact) : exact
  const line = withLine(sheet, change)
  const replacement = withoutGap(sheet, read === asWritten ? line : withOtherHalves(sheet, line))
  const whole = {
    start: Math.min(first, replacement.start),
    end: Math.max(last, change.end, replacement.end),
  }
  const changed = sheetWith(sheet, replacement)
  return changed && { ...replacement, sheet, changed, whole, isAddition: goesOn }
}

const NEAR = 10
/** The point of "`git add .`" ends nothing, nor does that of "approx. 5 km". */
const LAST_STOP = /(?<=[\p{L}\p{M}\p{N}%€$\p{Pe}\p{Pf}\p{Pi}"*~`])[.!?…。！？]$/u
/** The sign that opens an English quote ends a German one. */
const IS_CLOSED = /[.!?…:;,。！？：；，][*~"\p{Pe}\p{Pf}\p{Pi}]*$/u
const GOES_ON = /^[*~]*\s*[\p{Ll}\p{N}]/u
const NEXT_STOP = /^[*~"\p{Pe}\p{Pf}\p{Pi}]*[.!?。！？]/u

/** The new words end their sentence where the old ones did, and only once. Only "." can belong to an abbreviation. */
function endedAlike(old: string, text: string, behind: string): string {
  const [stop] = LAST_STOP.exec(old) ?? []
  const mayGoOn = stop === '.' && GOES_ON.test(behind)
  if (stop && text !== '' && !IS_CLOSED.test(text) && !mayGoOn) return text + stop
  const isInSentence =
    !IS_CLOSED.test(old) && (/[。！？]$/.test(text) ? /^[^\S\n]*\S/ : NEXT_STOP).test(behind)
  return isInSentence ? text.replace(LAST_STOP, '') : text
}

/** Some write no blank behind the bar of a row, nor before Chinese. */
const TYPED_MARK = /^(?:\||(?:[-•–]|\d{1,3}[.)、])(?=\p{Script=Han}))/u

/** The new words of an item keep its number, or the list would fall apart. */
function markedAlike(old: string, text: string): string {
  const [mark = ''] = LINE_MARK.exec(old) ?? []
  return text === '' || LINE_MARK.test(text) || TYPED_MARK.test(text) ? text : mark + text
}

/** A change that takes one half of a pair of marks takes the other half too. Code keeps its marks. */
function withOtherHalves({ text, marks }: Sheet, { start, end, fresh }: Replacement): Replacement {
  const isOutside = (at: number) => at < start || at >= end
  const halves = [...marks].flatMap(([at, half]) =>
    half === null || isOutside(at) || !isOutside(half) || text[at] === '`' ? [] : half,
  )
  const [first, past] = [Math.min(start, ...halves), Math.max(end, ...halves.map((half) => half + 1))]
  const without = (from: number, to: number) =>
    text
      .slice(from, to)
      .replace(/[*~]/g, (sign, place: number) => (halves.includes(from + place) ? '' : sign))
  return { start: first, end: past, fresh: without(first, start) + fresh + without(end, past) }
}

/** What is added behind a command is no part of it, unless it begins like an option or another command. */
function behindCode({ regions }: Sheet, added: Replacement): Replacement {
  const code = regions.find(({ kind, end }) => kind === 'code' && end - 1 === added.end)
  return code === undefined || /^\s*[-&|<>]/.test(added.fresh)
    ? added
    : { ...added, start: code.end, end: code.end }
}

const PARTING = /[,;，；、]?[^\S\n]*$/

const STOP = /^(?:[.!?](?![\p{L}\p{N}])|[。！？])/u
const BEGINS_SENTENCE = /(?:^|[.!?。！？])[\s*~]*$/

/**
 * What goes takes along the marks that stand around nothing else, the stop of a whole sentence, and the blank or comma that
 * parted it from the rest.
 */
function withoutGap({ text, marks }: Sheet, { start, end, fresh }: Replacement): Replacement {
  if (fresh !== '' || start === end) return { start, end, fresh }
  const isSentence = beginsSentence(text, start) && STOP.test(text.slice(end, end + 2))
  let [first, past] = [start, end + Number(isSentence)]
  while (marks.get(first - 1) === past) {
    first -= 1
    past += 1
  }
  const before = text.slice(lineStartOf(text, first), first).replace(LINE_MARK, '')
  const [parting = ''] = PARTING.exec(before.slice(-NEAR)) ?? []
  const isFirst = /^[\s*~]*$/.test(before)
  // Behind a line that goes as a whole, the blanks move the next one in.
  if (isFirst) past += /^[^\S\n]/.test(text.slice(past)) && text[past - 1] !== '\n' ? 1 : 0
  else if (/^[,;.!?，；、。！？]/.test(text.slice(past))) first -= parting.length
  else if (/\s$/.test(parting) && /^(?:\s|$)/.test(text.slice(past))) first -= 1
  return { start: first, end: past, fresh }
}

/** A line whose words all go goes too: it would part a table, or leave an empty item. */
function withLine({ text }: Sheet, { start, end, fresh }: Replacement): Replacement {
  if (fresh !== '' || start === end) return { start, end, fresh }
  const first = lineStartOf(text, start)
  const past = text.indexOf('\n', end - 1) + 1 || text.length
  const left = text.slice(first, start) + text.slice(end, past)
  const isEmpty = !/[^\s*~|.,:;!?，。：；！？-]/.test(left.replace(LINE_MARK, ''))
  return isEmpty ? { start: first, end: past, fresh } : { start, end, fresh }
}

export function beginsSentence(text: string, at: number): boolean {
  const line = text.slice(lineStartOf(text, at), at).replace(LINE_MARK, '')
  return BEGINS_SENTENCE.test(line.slice(-NEAR))
}

/** Where the words of the line begin, behind what makes it an item, a heading or a row. */
export function wordsStartOf(text: string, at: number): number {
  const start = lineStartOf(text, at)
  return start + (LINE_MARK.exec(lineOf(text, start))?.[0].length ?? 0)
}

export function lineStartOf(text: string, at: number): number {
  return text.slice(0, at).lastIndexOf('\n') + 1
}

/** From its start on. */
export function lineOf(text: string, start: number): string {
  const end = text.indexOf('\n', start)
  return text.slice(start, end === -1 ? text.length : end)
}

/** The text with new words in it; null where a mark around them would lose its other half or become another one. */
export function sheetWith(sheet: Sheet, replacement: Replacement): Sheet | null {
  const { text, marks } = sheet
  const { start, end, fresh } = replacement
  const changed = sheetOf(text.slice(0, start) + fresh + text.slice(end))
  if (liesIn(sheet, replacement, 'code')) return changed
  const joins = (at: number, sign = '') => text[at] === sign && marks.has(at)
  const moved = changed.text.length - text.length
  const isWhole = [...marks].every(
    ([at, half]) =>
      half === null || (start <= at && at < end) || changed.marks.get(at < start ? at : at + moved) != null,
  )
  return isWhole && !joins(start - 1, fresh[0]) && !joins(end, fresh.at(-1)) ? changed : null
}

/** A part of the text, and what the change makes of it. */
export function versionsOf(
  { sheet, changed }: Placed,
  { start, end }: Span,
): readonly [old: string, fresh: string] {
  const moved = changed.text.length - sheet.text.length
  return [plainWords(sheet, start, end), plainWords(changed, start, end + moved)]
}
