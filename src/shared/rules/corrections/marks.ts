/** Fits new words into a Markdown text, so that no mark is left without its other half. */
import { liesIn, type Sheet, sheetOf } from './regions'

/** `fresh` takes the place of what stands between `start` and `end`. */
export type Replacement = { readonly start: number; readonly end: number; readonly fresh: string }

const KINDS = ['**', '~~', '`', '*'] as const

/** A star between blanks is a sign, and one before a blank begins an item of a list. */
const MARK =
  /`|(?<=\S)(?:\*\*|~~|(?<!\*)\*)|(?:\*\*|~~|(?<!\*)\*(?!\*))(?=\S)|(?<![\p{L}\p{N}_])__?(?=\S)|(?<=\S)__?(?![\p{L}\p{N}_])/gu

type PlacedMark = { readonly mark: string; readonly index: number }

/** The marks of a text, with their places. In code and addresses a star or a stroke marks nothing. */
export function marksIn({ marked }: Pick<Sheet, 'marked'>): PlacedMark[] {
  return [...marked.matchAll(MARK)].map(({ 0: mark, index }) => ({ mark, index }))
}

/**
 * The answer keeps its own marks. Those of the new words go where such a pair is open around them already, or where
 * their other half is missing.
 */
export function fitMarks(sheet: Sheet, replacement: Replacement): Replacement {
  if (liesIn(sheet, replacement, 'code')) return replacement
  let { start, end, fresh } = replacement
  const { text, regions } = sheet
  const marks = marksIn(sheet)
  const isInCode = (at: number) =>
    regions.some((region) => region.kind === 'code' && region.start < at && at < region.end)
  const around = [isInCode(start) ? '`x' : '', isInCode(end) ? 'x`' : ''] as const
  const paragraph = text.lastIndexOf('\n\n', start) + 1
  const countOf = (kind: string, from: number, to: number) =>
    marks.filter(({ mark, index }) => mark === kind && from <= index && index < to).length
  for (const kind of KINDS) {
    const isHalf = countOf(kind, replacement.start, replacement.end) % 2 === 1
    const isOpen = countOf(kind, paragraph, replacement.start) % 2 === 1
    const bringsHalf = marksWithin(fresh, around).filter(({ mark }) => mark === kind).length % 2 === 1
    if (isHalf ? bringsHalf : !bringsHalf && !isOpen) continue
    fresh = withoutMarks(fresh, kind, around)
    if (!isHalf) continue
    if (isOpen && text.startsWith(kind, start)) start += kind.length
    else if (!isOpen && text.endsWith(kind, end)) end -= kind.length
    else fresh = isOpen ? fresh + kind : kind + fresh
  }
  return { start, end, fresh }
}

/** What the words stand between, where that is code which begins before them or goes on behind them. */
type Around = readonly [before: string, behind: string]

function marksWithin(words: string, [before, behind]: Around): PlacedMark[] {
  return marksIn(sheetOf(before + words + behind))
    .map(({ mark, index }) => ({ mark, index: index - before.length }))
    .filter(({ index }) => index >= 0 && index < words.length)
}

/** The words without their marks, or without those of one kind. */
export function withoutMarks(
  words: string,
  kind?: (typeof KINDS)[number],
  around: Around = ['', ''],
): string {
  let [left, from] = ['', 0]
  for (const { mark, index } of marksWithin(words, around)) {
    if (kind !== undefined && mark !== kind) continue
    left += words.slice(from, index)
    from = index + mark.length
  }
  return left + words.slice(from)
}

/** Whether the other half of a mark is missing in the words. */
export function hasHalfMark(words: string): boolean {
  const marks = marksIn(sheetOf(words))
  return KINDS.some((kind) => marks.filter(({ mark }) => mark === kind).length % 2 === 1)
}

/** Part of a table's row, as it reads within a sentence. */
export function withoutCellEnds(words: string): string {
  const row = words.trim()
  if (!row.startsWith('|') && !row.endsWith('|')) return words
  const cells = row.split('|').map((cell) => cell.trim())
  return cells.filter((cell) => cell !== '').join(', ')
}
