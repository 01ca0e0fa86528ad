/** The grammar of a model's text above the line: paragraphs, one-line headings, flat lists and tables. */
import { type PipeTable, withTables } from './pipe-table'

export type ProseBlock =
  | { readonly kind: 'heading'; readonly text: string }
  | { readonly kind: 'paragraph' | 'bullets' | 'numbered'; readonly lines: readonly string[] }
  | { readonly kind: 'table'; readonly table: PipeTable }

const HEADING = /^#{1,6}\s+/
const BULLET = /^\s*[-*•–]\s+/
const LIST_LINE = /^\s*(?:[-*•–]|\d{1,3}[.)、])\s/
const INLINE_NUMBER = /(?<=^|[\s。；;.!?！？])(\d{1,2})(?:[)、]|\.(?=\s|$))(?!\d)/g

export function withLineFeeds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

export function blocksOf(text: string): string[] {
  return withLineFeeds(text)
    .split(/\n{2,}/)
    .map((block) => block.trim())
    .filter((block) => block !== '')
}

export function linesOf(block: string): string[] {
  return block
    .split('\n')
    .map((line) => line.trimEnd())
    .filter((line) => line !== '')
}

export function hasTable(text: string): boolean {
  return blocksOf(text).some((block) => withTables(linesOf(block)) !== null)
}

/** The items of a line that is all one list, as in "1) this 2) that". They keep their numbers. */
export function inlineNumbered(line: string): string[] | null {
  const starts: number[] = []
  for (const marker of line.matchAll(INLINE_NUMBER)) {
    if (Number(marker[1]) === starts.length + 1) starts.push(marker.index)
  }
  if (starts.length < 2 || starts[0] !== line.search(/\S/)) return null
  return starts.map((start, place) => line.slice(start, starts[place + 1]).trim())
}

export function readProse(text: string): ProseBlock[] {
  return blocksOf(text)
    .map(linesOf)
    .flatMap(
      (lines) =>
        withTables(lines)?.map(
          (part): ProseBlock =>
            'table' in part ? { kind: 'table', ...part } : { kind: 'paragraph', ...part },
        ) ?? readLines(lines),
    )
}

function readLines(lines: readonly string[]): ProseBlock {
  const [first = ''] = lines
  if (lines.length === 1) {
    if (HEADING.test(first)) return { kind: 'heading', text: first.replace(HEADING, '') }
    const items = inlineNumbered(first)
    if (items !== null) return { kind: 'numbered', lines: items }
  }
  if (!lines.every((line) => LIST_LINE.test(line))) return { kind: 'paragraph', lines }
  return {
    kind: lines.every((line) => BULLET.test(line)) ? 'bullets' : 'numbered',
    lines: lines.map((line) => line.replace(BULLET, '').trim()),
  }
}
