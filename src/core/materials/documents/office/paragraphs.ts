/** The paragraphs of a Word document or a slide, one line each. */
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { find, mapPieces, TextBuilder } from '../../containers/long-text'
import { ANY_PREFIX, ElementScan, textRuns, withoutElements } from '../../containers/xml-elements'
import { parseStartTag } from '../../containers/xml-start-tag'
import { symbolSign } from './symbol-font'

const PARAGRAPH_TAG = new RegExp(`</?${ANY_PREFIX}p(?=[\\s/>])`)
/** A "tab" with attributes is a tab stop of the paragraph's layout, and no character. */
const TAB = '(?:tab\\s?/|ptab\\s[^<>]*)'
const BREAK = '(?:br|cr|txbxContent)(?:[\\s/][^<>]*)?'
/** The elements that stand for a tab, a hyphen, a symbol or a blank, as does the end of a text box's paragraph. */
const CHARACTER_TAG = new RegExp(
  `<(?:${ANY_PREFIX}(?:(${TAB})|(noBreakHyphen\\s?/)|sym(\\s[^<>]*)|${BREAK})|/${ANY_PREFIX}p)>`,
  'g',
)
const NO_BREAK_HYPHEN = '\u2011'

/** A text box holds paragraphs inside a paragraph. They belong to the outer one, which goes on after them. */
export function* paragraphLines(xml: string): Steps<string> {
  const lines = new BoundedLines()
  let depth = 0
  let start = 0
  function* addParagraph(end?: number): Steps<void> {
    // While changes are tracked, text that was moved still stands in its old place too.
    const text = (yield* paragraphText(yield* withoutElements(xml.slice(start, end), 'moveFrom'))).trim()
    if (text) lines.add(text)
  }

  for (let tag = yield* find(xml, PARAGRAPH_TAG); tag; tag = yield* find(xml, PARAGRAPH_TAG, tag.end)) {
    if (tag.text.startsWith('</')) {
      if (depth === 1) yield* addParagraph(tag.start)
      depth = Math.max(depth - 1, 0)
    } else {
      const opening = yield* parseStartTag(xml, tag.start)
      if (opening && !opening.selfClosing && ++depth === 1) start = opening.end
    }
    yield
  }
  if (depth > 0) yield* addParagraph()
  return lines.text()
}

/** Word writes a text box twice, the second time as a fallback for older programs; "50" must not read "5050". */
function* paragraphText(xml: string): Steps<string> {
  const text = new TextBuilder()
  const fallbacks = new ElementScan(xml, 'Fallback', { withInner: true })
  let at = 0
  for (let fallback = yield* fallbacks.next(); fallback; fallback = yield* fallbacks.next()) {
    const inner = fallback.inner ?? ''
    const before = yield* spacedRuns(xml.slice(at, fallback.start))
    const again = yield* spacedRuns(inner)
    text.add(before.endsWith(again) ? before : before + again)
    at = fallback.end + inner.length
  }
  text.add(yield* spacedRuns(xml.slice(at)))
  return text.text()
}

/** Some characters are elements beside the runs. Without them "10", a tab and "250" would read "10250". */
function* spacedRuns(xml: string): Steps<string> {
  const pieces = yield* mapPieces(xml, /</, (piece) => piece.replace(CHARACTER_TAG, characterRun))
  return yield* textRuns(pieces.join(''))
}

function characterRun(_tag: string, tab?: string, hyphen?: string, symbol?: string): string {
  if (symbol) return `<t>&#${symbolSign(symbol).charCodeAt(0)};</t>`
  return `<t>${tab ? '\t' : hyphen ? NO_BREAK_HYPHEN : ' '}</t>`
}
