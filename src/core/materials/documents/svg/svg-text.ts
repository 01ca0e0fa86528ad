/** The words that an SVG shows as text: one line for each outermost element that holds some. */
import { Notation } from '../../../html/notation'
import { separatorOf, tidyTextSteps } from '../../../html/tidy-text'
import type { Steps } from '../../../tasks/steps'
import { mapPieces, TextBuilder } from '../../containers/long-text'
import { until } from '../../containers/parse-until'
import { type XmlToken, xmlTokens } from '../../containers/xml-tokens'
import { RaisedWords } from './raised-words'
import { shownTokens } from './shown-tokens'

/** Many programs write the labels of a diagram as HTML, in a "foreignObject". */
const TEXT_ELEMENTS = new Set(['text', 'title', 'desc', 'foreignObject'])
/** What stands in "metadata" tells of the file, such as the program that drew it. */
const NO_WORDS = new Set(['style', 'script', 'metadata'])

export function svgText(xml: string, deadline = Number.POSITIVE_INFINITY): Steps<string> {
  return until(deadline, textLines(xml))
}

function* textLines(xml: string): Steps<string> {
  const lines = new TextBuilder()
  let line = new TextBuilder()
  let notation = new Notation()
  let raised = new RaisedWords()
  let depth = 0
  let isCode = false
  let height = ''
  for (const token of shownTokens(xmlTokens(xml))) {
    const tag = asTag(token)
    const isText = !token.self && TEXT_ELEMENTS.has(tag.name)
    if (NO_WORDS.has(tag.name)) isCode = !token.close && !token.self
    if (isText && !token.close) depth++
    if (tag.name === 'text') height = token.attrs.get('y') ?? '0'
    // On the same line, some programs place single letters.
    if (tag.name === 'tspan' && token.attrs.has('x')) {
      const own = token.attrs.get('y') ?? height
      if (own !== height || token.attrs.has('dy')) line.add(' ')
      height = own
    }
    raised.meet(tag)
    if (depth > 0 && !isCode) {
      line.add(
        token.name === '#text'
          ? notation.write(raised.write(token.text))
          : notation.meet(tag) + separatorOf(tag),
      )
    }
    if (isText && token.close && depth > 0 && --depth === 0) {
      const words = yield* onOneLine(line.text() + notation.end())
      if (words) lines.add(lines.length > 0 ? `\n${words}` : words)
      line = new TextBuilder()
      notation = new Notation()
      raised = new RaisedWords()
    }
    yield
  }
  return lines.text()
}

function asTag({ name, close, self, attrs }: XmlToken) {
  return { name: name.replace(/^.*:/, ''), closing: close, selfClosing: self, attributes: attrs, end: 0 }
}

function* onOneLine(text: string): Steps<string> {
  // `replace` would leave all the copying to the join. Around an exponent, some programs write a sign that nobody sees.
  const pieces = yield* mapPieces(text, /\S/, (piece) =>
    piece.split('\u200b').join('').split(/\s+/).join(' '),
  )
  return yield* tidyTextSteps(pieces.join(''))
}
