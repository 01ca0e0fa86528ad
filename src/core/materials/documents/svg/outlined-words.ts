/**
 * The words of a plot that are drawn as outlines. The most usual plotting library notes each label in a comment in front of
 * it, with its formulas. A recognition would read 10³ as 103.
 */
import type { Steps } from '../../../tasks/steps'
import { find, TextBuilder } from '../../containers/long-text'
import { decodeXml } from '../../containers/xml-text'

const LABEL = /<g id="text_\d{1,9}">\s{0,99}<!-- ([^<>]{1,1500}) -->/

/** A line for each; empty where nothing is noted. */
export function* outlinedWords(xml: string): Steps<string> {
  const lines = new TextBuilder()
  for (let label = yield* find(xml, LABEL); label; label = yield* find(xml, LABEL, label.end)) {
    const words = yield* decodeXml(LABEL.exec(label.text)?.[1] ?? '')
    lines.add(lines.length > 0 ? `\n${words}` : words)
    yield
  }
  return lines.text()
}
