/** Fits new words into a Markdown text, so that no mark is left without its other half. */
import { liesIn, type Sheet } from './regions'

/** `fresh` takes the place of what stands between `start` and `end`. */
export type Replacement = { readonly start: number; readonly end: number; readonly fresh: string }

const KINDS = ['**', '~~', '`', '*'] as const

/** A star between blanks is a sign, and one before a blank begins an item of a list. */
const MARK = /`|(?<=\S)(?:\*\*|~~|(?<!\*)\*)|(?:\*\*|~~|(?<!\*)\*(?!\*))(?=\S)/g

/**
 * The answer keeps its own marks. Those of the new words go where such a pair is open around them already, or where
 * their other half is missing.
 */
export function fitMarks(sheet: Sheet, replacement: Replacement): Replacement {
  if (liesIn(sheet, replacement, 'code')) return replacement
  let { start, end, fresh } = replacement
  const { text, marked } = sheet
  const marks = [...marked.matchAll(MARK)]
  const paragraph = text.lastIndexOf('\n\n', start) + 1
  const countOf = (kind: string, from: number, to: number) =>
    marks.filter(({ 0: mark, index }) => mark === kind && from <= index && index < to).length
  for (const kind of KINDS) {
    const isHalf = countOf(kind, replacement.start, replacement.end) % 2 === 1
    const isOpen = countOf(kind, paragraph, replacement.start) % 2 === 1
    const bringsHalf = (fresh.match(MARK) ?? []).filter((mark) => mark === kind).length % 2 === 1
    if (isHalf ? bringsHalf : !bringsHalf && !isOpen) continue
    fresh = withoutMarks(fresh, kind)
    if (!isHalf) continue
    if (isOpen && text.startsWith(kind, start)) start += kind.length
    else if (!isOpen && text.endsWith(kind, end)) end -= kind.length
    else fresh = isOpen ? fresh + kind : kind + fresh
  }
  return { start, end, fresh }
}

/** The words without their marks, or without those of one kind. */
export function withoutMarks(words: string, kind?: (typeof KINDS)[number]): string {
  return words.replace(MARK, (mark) => (kind === undefined || mark === kind ? '' : mark))
}
