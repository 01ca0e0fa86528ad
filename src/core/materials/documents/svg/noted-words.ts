/**
 * The words of a plot that are drawn as outlines, or letter by letter. The most usual plotting library notes each line of a
 * label in a comment in front of it, with its formulas. A recognition would read 10³ as 103.
 */
import type { Steps } from '../../../tasks/steps'
import { endOfNext, find, matchAt } from '../../containers/long-text'
import { rewrite } from './rewrite'

const FIRST_LABEL = /<g id="text_\d{1,9}">\s{0,99}<!-- /
const NOTE = /<!-- ([^<>]{1,1500}) -->/
/** The same words, in the order of their fonts. */
const WRITTEN = /\s{0,99}<g[^<>]{0,999}>\s{0,99}<text>/y

/** Puts what is noted in place of what is drawn. */
export function* withNotedWords(xml: string): Steps<string> {
  const first = yield* find(xml, FIRST_LABEL)
  if (!first) return xml
  const labels = xml.slice(first.start)
  const noted = yield* rewrite(labels, NOTE, function* ({ start, end, text }) {
    const words = `<text>${NOTE.exec(text)?.[1]}</text>`
    if (!matchAt(labels, WRITTEN, end)) return { start, end, instead: words }
    return { start, end: yield* endOfNext(labels, /<\/text>/, end), instead: `<g>${words}` }
  })
  return xml.slice(0, first.start) + noted
}
