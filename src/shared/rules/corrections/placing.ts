/** Finds where in an answer a change belongs, and what exactly it replaces there. */
import type { AnswerEdit } from '../../question/checks'
import { cutDown, isAddition } from './cut-down'
import { isFigure } from './figures'
import { fitMarks, hasHalfMark, type Replacement, withoutEmphasis, withoutMarks } from './marks'
import { asWritten, inPlainLetters, placesOf, type Reading } from './passages'
import { liesIn, type Sheet, sheetOf } from './regions'

export type Placed = Replacement & {
  readonly sheet: Sheet
  /** The passage and what it becomes, before both were cut down to what differs. */
  readonly whole: Replacement
  /** Nothing goes, and the passage goes on. */
  readonly isAddition: boolean
}

type Words = Pick<AnswerEdit, 'passage' | 'text'>

type Place = { readonly sheet: Sheet; readonly reading: Reading; readonly at: number }

/** Null where the passage is nowhere, or in several places: nothing tells which of them is meant. */
export function placeFor(sheets: readonly Sheet[], { passage, text }: Words): Placed | null {
  const isDeletion = text.trim() === ''
  const words = isDeletion ? { passage, text: '' } : { passage: passage.trim(), text: text.trim() }
  const copies = placesIn(sheets, ({ text }) => asWritten(text), words.passage)
  // Only where there is no exact copy may marks, blanks and quotes differ.
  const meant = copies.length > 0 ? words : inPlainWords(words)
  const places = copies.length > 0 ? copies : placesIn(sheets, inPlain, meant.passage)
  const [place, ...others] = places
  return place === undefined || others.length > 0 ? null : placed(place, meant)
}

function inPlainWords({ passage, text }: Words): Words {
  return {
    passage: inPlainLetters(sheetOf(passage)).letters.trim(),
    text: withoutMarks(text, hasHalfMark(passage)),
  }
}

const plainReadings = new WeakMap<Sheet, Reading>()

/** Made once for all changes of a text. */
function inPlain(sheet: Sheet): Reading {
  const reading = plainReadings.get(sheet) ?? inPlainLetters(sheet)
  plainReadings.set(sheet, reading)
  return reading
}

function placesIn(sheets: readonly Sheet[], read: (sheet: Sheet) => Reading, passage: string): Place[] {
  const places = sheets.flatMap((sheet) => {
    const reading = read(sheet)
    return placesOf(passage, reading.letters).map((at) => ({ sheet, reading, at }))
  })
  const visible = places.filter(({ sheet, reading, at }) => {
    return !liesIn(sheet, { start: reading.at(at), end: reading.at(at + passage.length - 1) + 1 }, 'address')
  })
  // A figure that stands in an address only is no figure of the answer.
  return visible.length > 0 || isFigure(passage) ? visible : places
}

function placed({ sheet, reading, at }: Place, { passage, text }: Words): Placed | null {
  const past = at + passage.length
  const cut = cutDown(passage, text)
  /** Of letters that stand side by side, marks between them may part the places. */
  const replacement = (start: number, end: number, words: string): Replacement => {
    const first = start === end && start > at ? reading.at(start - 1) + 1 : reading.at(start)
    return { start: first, end: start === end ? first : reading.at(end - 1) + 1, fresh: words }
  }
  const goesOn = isAddition(passage, cut)
  const exact = replacement(at + cut.start, at + cut.end, cut.fresh)
  const isBehind = goesOn && cut.end === passage.length
  const fitted = fitMarks(sheet, isBehind ? behindCode(sheet, exact) : exact)
  const whole = replacement(at, past, withoutEmphasis(text, hasHalfMark(passage)))
  return fitted && { sheet, whole, ...withLine(sheet, fitted), isAddition: goesOn }
}

/** What is added behind a command is no part of it, unless it begins like an option or another command. */
function behindCode({ regions }: Sheet, added: Replacement): Replacement {
  const code = regions.find(({ kind, end }) => kind === 'code' && end - 1 === added.end)
  return code === undefined || /^\s*[-&|<>]/.test(added.fresh)
    ? added
    : { ...added, start: code.end, end: code.end }
}

/** A line whose words all go goes too: it would part a table, or leave an empty item. */
function withLine({ text }: Sheet, { start, end, fresh }: Replacement): Replacement {
  if (fresh !== '' || start === end) return { start, end, fresh }
  const first = text.slice(0, start).lastIndexOf('\n') + 1
  const past = text.indexOf('\n', end - 1) + 1 || text.length
  const left = text.slice(first, start) + text.slice(end, past)
  const isEmpty = !/[^\s>#*~|+•–.,:;-]/.test(left.replace(/^\s*\d+[.)、]/, ''))
  return isEmpty ? { start: first, end: past, fresh } : { start, end, fresh }
}
