/** Tells a change as it reads in its sentence. Of the marks only those of code stay, in which every sign counts. */
import { sentenceAround } from '../../basics/sentences'
import type { ShownEdit } from '../../question/checks'
import { endsInCode, marksIn } from './marks'
import type { Placed } from './placing'
import { sheetOf } from './regions'

/** Joined, the words before the passage, the passage and the words behind it are the sentence. */
export function inSentence({
  sheet: { text, regions },
  whole,
  ...change
}: Placed): Pick<ShownEdit, 'passage' | 'text' | 'around'> {
  const isGone = whole.fresh.trim() === ''
  // What is added behind a command stands outside the passage.
  const start = isGone ? whole.start : Math.min(whole.start, change.start)
  const end = isGone ? whole.end : Math.max(whole.end, change.end)
  const old = plainWords(text)
  const [left, passage] = [old(0, start), old(start, end)]
  const place = { start: left.length, end: left.length + passage.length }
  const [before, behind] = sentenceAround(left + passage + old(end, text.length), place)
  const made = text.slice(0, change.start) + change.fresh + text.slice(change.end)
  const isInCode = (at: number) =>
    regions.some((region) => region.kind === 'code' && region.start < at && at < region.end)
  /** The sentence may be a line of a block of code, or begin or end within a command. */
  const codeMark = (words: string, at: number) => (endsInCode(words) === isInCode(at) ? '' : '`')
  const first = before.trimStart().replace(LIST_MARK, '')
  const [last = ''] = behind.trimEnd().split('\n', 1)
  const isRow = before.trimStart().startsWith('|') || last.endsWith('|')
  const cells = (words: string) => (isRow ? words.replace(CELL_END, ' ') : words)
  return {
    passage,
    text: isGone ? '' : plainWords(made)(start, made.length - text.length + end),
    around: [codeMark(first, start) + cells(first), cells(last) + codeMark(last, end)],
  }
}

const LIST_MARK = /^(?:[-*+>|]|\d+[.)])\s+/
const CELL_END = / ?\| ?/g

/** Half a pair of marks may stand outside the words. */
function plainWords(text: string): (start: number, end: number) => string {
  const marks = marksIn(sheetOf(text))
  return (start, end) =>
    text
      .slice(start, end)
      .replace(/[*~]/g, (sign, at: number) => ((marks.get(start + at) ?? null) === null ? sign : ''))
}
