/** The words that an SVG holds as text: one line for each outermost text, title or desc element. */
import type { Steps } from '../../../tasks/steps'
import { mapPieces, TextBuilder } from '../../containers/long-text'
import { until } from '../../containers/parse-until'
import { xmlTokens } from '../../containers/xml-tokens'

const TEXT_ELEMENTS = /(?:^|:)(?:text|title|desc)$/

export function svgText(xml: string, deadline = Number.POSITIVE_INFINITY): Steps<string> {
  return until(deadline, textLines(xml))
}

function* textLines(xml: string): Steps<string> {
  const lines = new TextBuilder()
  let line = new TextBuilder()
  let depth = 0
  for (const token of xmlTokens(xml)) {
    if (token.self || !TEXT_ELEMENTS.test(token.name)) {
      if (depth > 0) line.add(token.text)
    } else if (!token.close) {
      depth++
    } else if (depth > 0 && --depth === 0) {
      const words = yield* withSingleSpaces(line.text())
      if (words) lines.add(lines.length > 0 ? `\n${words}` : words)
      line = new TextBuilder()
    }
    yield
  }
  return lines.text()
}

function* withSingleSpaces(text: string): Steps<string> {
  const pieces = yield* mapPieces(text, /\S/, (piece) => piece.replace(/\s+/g, ' '))
  return pieces.join('').trim()
}
