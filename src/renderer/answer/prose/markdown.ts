/** Reads a model's text of several lines as Markdown: CommonMark with tables, and what models write beside it. */
import type { StateBlock, StateCore, Token } from 'markdown-it'
import { DOUBT_SIGN } from '../../../shared/markdown/doubt-lines'
import { inlineNumbered, withLineFeeds } from './blocks'
import { lineParser, markParser } from './marks'
import { tableAt, tableShapeAt } from './pipe-table'

/** An element with what it holds. The parser itself only lists where each begins and ends. */
export type MarkdownNode = { readonly token: Token; readonly children: readonly MarkdownNode[] }

const NUMBERED = /^\s*\d{1,2}[.)、]/

/** An item of a list with its number, and not the year with which a line goes on. */
const ITEM = /^\s*\d{1,2}[.)]\s+\S/

/** The box of an item to tick off, as in "- [ ] Call". */
const BOX = /^\[([ xX])\](?=\s)/

/** Fenced code, which is left alone, or the place of a bullet that the standard does not know. */
const FENCE_OR_BULLET =
  /^[ \t]*(`{3,}|~{3,})[\s\S]*?(?:\n[ \t]*\1[`~]*[ \t]*$|(?![\s\S]))|^([ \t]*)[•–](?=[ \t])/gm

// The words of link definitions would vanish.
const parser = markParser().disable('reference')
parser.block.ruler.at('table', readTable, { alt: ['paragraph'] })
parser.block.ruler.before('list', 'items_of_line', readItemsOfLine)
parser.block.ruler.before('list', 'steps_below_text', endsAboveStep, { alt: ['paragraph'] })
parser.core.ruler.before('gaps', 'tasks', drawBoxes)
parser.core.ruler.push('numbers', keepNumbers)
parser.core.ruler.push('doubts', findDoubts)
const marksOnly = lineParser()

export function readMarkdown(text: string): readonly MarkdownNode[] {
  const source = withLineFeeds(text).replace(FENCE_OR_BULLET, (whole, _fence, indent?: string) =>
    indent === undefined ? whole : `${indent}-`,
  )
  return treeOf(parser.parse(source, {}))
}

/** Whether the text is one quote and nothing else, as a letter is that was asked for. */
export function isWhollyQuote(text: string): boolean {
  const blocks = readMarkdown(text)
  return blocks.length === 1 && blocks[0]?.token.type === 'blockquote_open'
}

/** Reads only the marks inside a text, as in a title, a sentence or a cell. */
export function readMarks(text: string): readonly MarkdownNode[] {
  return treeOf(marksOnly.parseInline(text, {})).flatMap(({ children }) => children)
}

function treeOf(tokens: readonly Token[]): readonly MarkdownNode[] {
  const top: MarkdownNode[] = []
  const open = [top]
  for (const token of tokens) {
    if (token.nesting < 0) {
      open.pop()
      continue
    }
    const children = token.children === null ? [] : [...treeOf(token.children)]
    open.at(-1)?.push({ token, children })
    if (token.nesting > 0) open.push(children)
  }
  return top
}

/** By the window's own reader, which loses no surplus cell and bounds the filling up of short rows. */
function readTable(state: StateBlock, start: number, end: number, onlyLook: boolean): boolean {
  const lineAt = (line: number) => state.getLines(line, line + 1, state.blkIndent, false)
  if (start + 2 > end || tableShapeAt([lineAt(start), lineAt(start + 1)], 0) === null) return false
  if (onlyLook) return true

  const lines = [lineAt(start), lineAt(start + 1)]
  for (let line = start + 2; line < end && (state.sCount[line] ?? 0) >= state.blkIndent; line += 1) {
    const row = lineAt(line)
    if (!row.includes('|')) break
    lines.push(row)
  }
  const table = tableAt(lines, 0)
  if (table === null) return false
  state.push('table_open', 'table', 1).map = [start, start + table.end]
  for (const row of [table.head, ...table.rows]) {
    state.push('tr_open', 'tr', 1)
    for (const [column, cell] of row.entries()) pushInline(state, 'td', cell, table.align[column])
    state.push('tr_close', 'tr', -1)
  }
  state.push('table_close', 'table', -1)
  state.line = start + table.end
  return true
}

/** Reads "1) this 2) that", on a line of its own, as two items. */
function readItemsOfLine(state: StateBlock, start: number, end: number, onlyLook: boolean): boolean {
  if (onlyLook) return false
  const next = state.skipEmptyLines(start + 1)
  const isAlone = next > start + 1 || next >= end
  if (!isAlone || (next < end && NUMBERED.test(state.getLines(next, next + 1, 0, false)))) return false
  const items = inlineNumbered(state.getLines(start, start + 1, state.blkIndent, false))
  if (items === null) return false
  state.push('ordered_list_open', 'ol', 1).map = [start, start + 1]
  for (const item of items) pushInline(state, 'li', item)
  state.push('ordered_list_close', 'ol', -1)
  state.line = start + 1
  return true
}

/**
 * By the standard only a first item stands right below text, since in a wrapped text any number can begin a line. Models wrap
 * none, and count their steps on below each heading.
 */
function endsAboveStep(state: StateBlock, start: number, _end: number, onlyLook: boolean): boolean {
  return onlyLook && ITEM.test(state.getLines(start, start + 1, state.blkIndent, false))
}

function drawBoxes({ tokens }: StateCore): void {
  for (const [place, item] of tokens.entries()) {
    const text = item.type === 'list_item_open' ? tokens[place + 2]?.children?.[0] : undefined
    const box = text?.type === 'text' ? BOX.exec(text.content) : null
    if (!text || !box) continue
    item.type = 'task_open'
    text.content = (box[1] === ' ' ? '☐' : '☑') + text.content.slice(box[0].length)
  }
}

/**
 * Markdown only counts on from a list's first number. An item that its author numbered otherwise, as in "3. 5.", keeps
 * its own as "value"; one that repeats the number above it, as in "1. 1.", means the next.
 */
function keepNumbers({ tokens }: StateCore): void {
  const lists: { next: number; above: string }[] = []
  for (const token of tokens) {
    const list = lists.at(-1)
    if (token.type === 'ordered_list_open') {
      lists.push({ next: Number(token.attrGet('start') ?? 1), above: '' })
    } else if (token.type === 'ordered_list_close') {
      lists.pop()
    } else if (list && token.nesting > 0 && token.tag === 'li' && token.info !== '') {
      const number = token.info === list.above ? list.next : Number(token.info)
      if (number !== list.next) token.attrSet('value', String(number))
      Object.assign(list, { next: number + 1, above: token.info })
    }
  }
}

/** Takes away the sign before the words. The window and the copied text each set one of their own. */
function findDoubts({ tokens }: StateCore): void {
  for (const [place, paragraph] of tokens.entries()) {
    const text = paragraph.type === 'paragraph_open' ? tokens[place + 1]?.children?.[0] : undefined
    if (!text?.content.startsWith(DOUBT_SIGN)) continue
    paragraph.type = 'doubt_open'
    text.content = text.content.slice(DOUBT_SIGN.length)
  }
}

function pushInline(state: StateBlock, tag: string, content: string, info = ''): void {
  state.push(`${tag}_open`, tag, 1).info = info
  Object.assign(state.push('inline', '', 0), { content, children: [] })
  state.push(`${tag}_close`, tag, -1)
}
