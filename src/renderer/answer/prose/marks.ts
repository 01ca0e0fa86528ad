/** The marks inside a line, one grammar for screen and copy: CommonMark's, without those that would spoil names and sums. */
import MarkdownIt, { type StateCore, type StateInline } from 'markdown-it'
import { isInPath, sidesOf } from '../../../shared/markdown/plain-signs'
import { ENTITY_LINK } from '../../../shared/web-addresses'
import { closeGaps } from './blocks'

const LINE_TAG = /<br ?\/?>/iy

const LINE_END = /[\n\v\f\r\x85\u2028\u2029]/g

/** With the star behind it, which stands for any name there, unless that ends bold text. */
const PATH_BACKSLASH = /\\(?:\*(?!\*))?/y

const LINK = new RegExp(ENTITY_LINK.source, 'y')

/** Markup stays off, and is text like any other. */
export function markParser() {
  const parser = new MarkdownIt({ html: false, breaks: true })
  // Where a link may lead is decided when it is drawn.
  parser.validateLink = () => true
  parser.normalizeLink = (url) => url
  parser.normalizeLinkText = (text) => text
  parser.core.ruler.push('gaps', closeAllGaps)
  parser.inline.ruler.before('escape', 'path', readPathBackslash)
  parser.inline.ruler.before('autolink', 'line_tag', readLineTag)
  parser.inline.State = class extends parser.inline.State {
    override scanDelims(start: number, canSplitWord: boolean) {
      const scanned = super.scanDelims(start, canSplitWord)
      return { ...scanned, ...sidesOf(this.src, start, scanned.length, scanned) }
    }
  }
  return parser
}

/** For a text of one line, which has links to sources and web pages only: "handlers[0](event)" is none. */
export function lineParser() {
  const parser = markParser().disable(['link', 'image', 'autolink'])
  parser.inline.ruler.before('link', 'entity_link', readEntityLink)
  return parser
}

function readPathBackslash(state: StateInline, onlyLook: boolean): boolean {
  const sign = matchAt(PATH_BACKSLASH, state)?.[0]
  if (sign === undefined || !isInPath(state.src, state.pos)) return false
  if (!onlyLook) state.pending += sign
  state.pos += sign.length
  return true
}

/** The one tag that models write as a mark: the cell of a table has no other way to a second line. */
function readLineTag(state: StateInline, onlyLook: boolean): boolean {
  const tag = matchAt(LINE_TAG, state)
  if (tag === null) return false
  if (!onlyLook) state.push('hardbreak', 'br', 0)
  state.pos += tag[0].length
  return true
}

function readEntityLink(state: StateInline, onlyLook: boolean): boolean {
  const link = matchAt(LINK, state)
  if (link === null) return false
  const [whole, label = '', target = ''] = link
  if (!onlyLook) {
    state.push('link_open', 'a', 1).attrSet('href', target)
    state.push('text', '', 0).content = label
    state.push('link_close', 'a', -1)
  }
  state.pos += whole.length
  return true
}

function matchAt(pattern: RegExp, { src, pos }: StateInline): RegExpExecArray | null {
  pattern.lastIndex = pos
  return pattern.exec(src)
}

function closeAllGaps({ tokens }: StateCore): void {
  for (const { children } of tokens) {
    let before = ''
    for (const token of children ?? []) {
      // Written as a character reference, the end of a line is white space.
      if (token.type === 'text') token.content = closeGaps(token.content.replace(LINE_END, ' '), before)
      before = token.content || before
    }
  }
}
