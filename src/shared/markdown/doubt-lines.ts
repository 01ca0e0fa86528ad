/**
 * The small line right under a line of text, a table, a letter or code that tells what somebody else says of it. It is part
 * of the text, so that it goes wherever the text goes.
 */
import { lineOf, lineStartOf } from './placing'
import { type Sheet, sheetOf } from './sheet'

/** Begins with an unseen sign that no text of a model can hold: every reply is cleaned of it as it arrives. */
export const DOUBT_SIGN = '\u200e▲ '

const DOUBT = new RegExp(String.raw`(?:^|\n\n)[ \t]*${DOUBT_SIGN}.*(?:\n.+)*`, 'g')

/** What begins another block than the lines before it. */
const BLOCK_START = /^\s*(?:[-*+•–]\s|#{1,6}\s|\d{1,3}(?:[.)]\s|、)|[>|]|`{3}|~{3}|$)/
const ITEM_MARK = /^\s*(?:(?:[-*+•–]|\d{1,3}[.)])\s+)?/

export type Doubt = {
  /** Somewhere in the block under which it stands. */
  readonly at: number
  /** Each in words of somebody else. */
  readonly lines: readonly string[]
}

export function withDoubts(text: string, doubts: readonly Doubt[]): string {
  const sheet = sheetOf(text)
  const placed = doubts
    .filter(({ lines }) => lines.length > 0)
    .map(({ at, lines }) => ({ lines, ...blockAt(sheet, at) }))
  // Two changes of a paragraph may have the same reason.
  const isNew = ({ lines, end }: (typeof placed)[number], place: number) =>
    placed.findIndex((each) => each.end === end && each.lines.join('\n') === lines.join('\n')) === place
  return placed
    .filter(isNew)
    .sort((one, other) => one.end - other.end)
    .reduceRight((written, { lines, end, indent }) => {
      // Two blanks end a line for every reader of Markdown.
      const doubt = `${indent}${DOUBT_SIGN}${lines.join(`  \n${indent}`)}`
      return [written.slice(0, end), doubt, written.slice(end).replace(/^\n{1,2}/, '')]
        .filter((part) => part !== '')
        .join('\n\n')
    }, text)
}

/** The text as its author wrote it. */
export function withoutDoubts(text: string): string {
  return text.replace(DOUBT, '')
}

/** Where the block ends, and how far whatever belongs to it is moved in. */
function blockAt(
  { text, regions, marks }: Sheet,
  at: number,
): { readonly end: number; readonly indent: string } {
  let start = lineStartOf(text, at)
  while (start > 0 && lineOf(text, start).trim() === '') start = lineStartOf(text, start - 1)
  const code = regions.find(({ kind, ...region }) => {
    const isOfLines = text.slice(region.start, region.end).includes('\n')
    return kind === 'code' && isOfLines && region.start <= start && start < region.end
  })
  const first = lineOf(text, code?.start ?? start)
  const [mark = ''] = ITEM_MARK.exec(first) ?? []
  const words = first.slice(mark.length)
  const [sign] = /^[>|]/.exec(words) ?? []
  const isWhole = code !== undefined || /^#{1,6}\s/.test(words)
  let end = code?.end ?? start + first.length
  // Each line is drawn as one. Behind a line of its own, one that is not moved in would leave its item, and a bold one its mark.
  const goesOn = (line: string) => {
    if (sign) return line.trimStart().startsWith(sign)
    if (BLOCK_START.test(line)) return false
    const isMovedIn = line.length - line.trimStart().length >= mark.length
    return !isMovedIn || [...marks].some(([from, to]) => to !== null && from < end && end <= to)
  }
  while (!isWhole && end < text.length && goesOn(lineOf(text, end + 1)))
    end += 1 + lineOf(text, end + 1).length
  return { end, indent: mark.replace(/\S/g, ' ') }
}
