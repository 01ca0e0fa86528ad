/** Reads a model's text of several lines as Markdown: CommonMark with tables, and what models write beside it. */
import MarkdownIt, { type StateBlock, type StateCore, type StateInline, type Token } from 'markdown-it'
import { closeGaps, inlineNumbered, MULTIPLICATION, withLineFeeds } from './blocks'
import { tableAt, tableShapeAt } from './pipe-table'

/** An element with what it holds. The parser itself only lists where each begins and ends. */
export type MarkdownNode = { readonly token: Token; readonly children: readonly MarkdownNode[] }

const MULTIPLIES = new RegExp(MULTIPLICATION, 'uy')

const NUMBERED = /^\s*\d{1,2}[.)、]/

const LINE_TAG = /<br ?\/?>/iy

/** The box of an item to tick off, as in "- [ ] Call". */
const BOX = /^\[([ xX])\](?=\s)/

/** Fenced code, which is left alone, or the place of a bullet that the standard does not know. */
const FENCE_OR_BULLET =
  /^[ \t]*(`{3,}|~{3,})[\s\S]*?(?:\n[ \t]*\1[`~]*[ \t]*$|(?![\s\S]))|^([ \t]*)[•–](?=[ \t])/gm

// Markup stays off, and is text like any other. So are link definitions, whose words would vanish.
const parser = new MarkdownIt({ html: false, breaks: true }).disable('reference')
// Where a link may lead is decided when it is drawn.
parser.validateLink = () => true
parser.normalizeLink = (url) => url
parser.normalizeLinkText = (text) => text
parser.block.ruler.at('table', readTable, { alt: ['paragraph'] })
parser.block.ruler.before('list', 'items_of_line', readItemsOfLine)
parser.core.ruler.push('tasks', drawBoxes)
parser.core.ruler.push('gaps', closeAllGaps)
parser.inline.ruler.before('autolink', 'line_tag', readLineTag)
parser.inline.State = class extends parser.inline.State {
  /**
   * By the standard, a bold mark between punctuation and a letter is none. Chinese has no blanks there, as in
   * "**注意：**请", so for "**" only blanks count. "**S**tart" may end where a factor could follow.
   */
  override scanDelims(start: number, canSplitWord: boolean) {
    const scanned = super.scanDelims(start, canSplitWord)
    if (this.src[start] !== '*' || scanned.length > 2) return scanned
    MULTIPLIES.lastIndex = start
    const multiplies = MULTIPLIES.test(this.src)
    if (scanned.length === 1) return multiplies ? { ...scanned, can_open: false, can_close: false } : scanned
    return {
      ...scanned,
      can_open: !multiplies && /\S/.test(this.src.charAt(start + 2)),
      can_close: /\S/.test(this.src.charAt(start - 1)),
    }
  }
}

export function readMarkdown(text: string): readonly MarkdownNode[] {
  const source = withLineFeeds(text).replace(FENCE_OR_BULLET, (whole, _fence, indent?: string) =>
    indent === undefined ? whole : `${indent}-`,
  )
  return treeOf(parser.parse(source, {}))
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

/** The one tag that models write as a mark: the cell of a table has no other way to a second line. */
function readLineTag(state: StateInline, onlyLook: boolean): boolean {
  LINE_TAG.lastIndex = state.pos
  const tag = LINE_TAG.exec(state.src)
  if (tag === null) return false
  if (!onlyLook) state.push('hardbreak', 'br', 0)
  state.pos += tag[0].length
  return true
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

function closeAllGaps({ tokens }: StateCore): void {
  for (const { children } of tokens) {
    let before = ''
    for (const token of children ?? []) {
      if (token.type === 'text') token.content = closeGaps(token.content, before)
      before = token.content || before
    }
  }
}

function pushInline(state: StateBlock, tag: string, content: string, info = ''): void {
  state.push(`${tag}_open`, tag, 1).info = info
  Object.assign(state.push('inline', '', 0), { content, children: [] })
  state.push(`${tag}_close`, tag, -1)
}
