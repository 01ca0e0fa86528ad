/** Fits new words into a Markdown text, so that no mark is left without its other half. */
import { isFactor, type Sides, sidesOf } from '../plain-signs'
import { liesIn, type Sheet, sheetOf } from './regions'

/** `fresh` takes the place of what stands between `start` and `end`. */
export type Replacement = { readonly start: number; readonly end: number; readonly fresh: string }

/** The place of each character of a mark, with that of its other half; null where that is missing. */
type Marks = ReadonlyMap<number, number | null>

/** A run of signs that can mark, or the end of the lines that are read as one. */
const RUN = /(?<!\\(?!\*\*(?![*\w])))(?<sign>[*`]|~(?=~))\k<sign>*|\n(?=[^\S\n]*(?:\n|[-*+>#|]|\d+[.)]))/g

/** Paired as the window pairs them. In code and addresses a star or a stroke marks nothing. */
export function marksIn({ marked }: Pick<Sheet, 'marked'>): Marks {
  const marks = new Map<number, number | null>()
  const open: Record<string, number[]> = { '*': [], '~': [], '`': [] }
  for (const { 0: run, index } of marked.matchAll(RUN)) {
    const openers = open[run.charAt(0)]
    if (openers === undefined) {
      for (const each of Object.values(open)) each.length = 0
      continue
    }
    const { can_open, can_close } = sidesOfRun(marked, index, run)
    const isMark = (can_open || can_close) && !isFactor(marked, index)
    for (let at = index; at < index + run.length; at += 1) {
      const half = can_close && openers.at(-1) !== at - 1 ? openers.pop() : undefined
      if (half !== undefined) marks.set(half, at).set(at, half)
      else if (isMark) marks.set(at, null)
      if (half === undefined && can_open) openers.push(at)
    }
  }
  return marks
}

const IN_WORD = /[^\s\p{P}\p{S}]/u

function sidesOfRun(text: string, start: number, run: string): Sides {
  if (run.startsWith('`')) return { can_open: true, can_close: true }
  const [before, behind] = [text.charAt(start - 1), text.charAt(start + run.length)]
  return sidesOf(text, start, run.length, {
    can_open: /\S/.test(behind) && (IN_WORD.test(behind) || !IN_WORD.test(before)),
    can_close: /\S/.test(before) && (IN_WORD.test(before) || !IN_WORD.test(behind)),
  })
}

/**
 * The new words as they were written, where every mark around them is read as before. Else the answer keeps its own marks,
 * and theirs go. Null where code would lose one of its ends.
 */
export function fitMarks(sheet: Sheet, replacement: Replacement): Replacement | null {
  if (liesIn(sheet, replacement, 'code')) return replacement
  const { text } = sheet
  const { start, end, fresh } = replacement
  const marks = marksIn(sheet)
  const changed = marksIn(sheetOf(text.slice(0, start) + fresh + text.slice(end)))
  const pairedAround = (all: Marks, past: number) =>
    [...all].flatMap(([at, half]) =>
      half === null || (at >= start && at < past) ? [] : at < start ? at : past - at,
    )
  const isAsBefore = pairedAround(marks, end).join() === pairedAround(changed, start + fresh.length).join()
  const touches = (at: number, sign = '') => text[at] === sign && marks.has(at)
  if (isAsBefore && !touches(start - 1, fresh[0]) && !touches(end, fresh.at(-1))) return replacement

  const halves = (isOther: (half: number) => boolean) =>
    [...marks]
      .flatMap(([at, half]) =>
        at >= start && at < end && half !== null && isOther(half) ? text.charAt(at) : [],
      )
      .join('')
  const [opening, closing] = [halves((half) => half >= end), halves((half) => half < start)]
  if ((opening + closing).includes('`')) return null
  const words = withEachSign(fresh, opening + closing !== '', (sign, isMark) => {
    if (sign === '`') return sign
    return isMark ? '' : `\\${sign}`
  })
  return { start, end, fresh: opening + words + closing }
}

/**
 * The words without their marks. One without its other half is a sign, as in "VAT*", unless the words are part of a text:
 * then the other half may stand outside them.
 */
export function withoutMarks(words: string, isPart = true): string {
  return withEachSign(words, isPart, (sign, isMark) => (isMark ? '' : sign))
}

/** With the marks of code, in which every sign counts. */
export function withoutEmphasis(words: string, isPart: boolean): string {
  return withEachSign(words, isPart, (sign, isMark) => (isMark && sign !== '`' ? '' : sign))
}

/** Whether a code that begins in the words goes on behind them. */
export function endsInCode(words: string): boolean {
  return words.split('`').length % 2 === 0
}

/**
 * Words out of a text that has no marks but those of code, of which each half that stands outside is set beside them:
 * `before` is what the text begins with.
 */
export function cutOut(before: string, words: string): string {
  const [opening, closing] = [before, before + words].map((text) => (endsInCode(text) ? '`' : ''))
  return `${opening}${words}${closing}`.replaceAll('``', '')
}

function withEachSign(
  words: string,
  isPart: boolean,
  made: (sign: string, isMark: boolean) => string,
): string {
  const { marked } = sheetOf(words)
  const marks = marksIn({ marked })
  return words.replace(/[*~`]/g, (sign, at: number) => {
    const half = marks.get(at)
    return marked[at] === sign ? made(sign, half !== undefined && (isPart || half !== null)) : sign
  })
}

/** Whether the other half of a mark is missing in the words. */
export function hasHalfMark(words: string): boolean {
  return [...marksIn(sheetOf(words)).values()].includes(null)
}

/** Part of a table's row, as it reads within a sentence. */
export function withoutCellEnds(words: string): string {
  const row = words.trim()
  if (!row.startsWith('|') && !row.endsWith('|')) return words
  const cells = row.split('|').map((cell) => cell.trim())
  return cells.filter((cell) => cell !== '').join(', ')
}
