/** The white space of text taken out of markup: which tags end a line, and how lines are tidied. */
import { foldSpace } from '../../shared/basics/fold-space'
import { runSteps, type Steps } from '../tasks/steps'
import { decodeField } from './entities'
import { hasStruck, OUTSIDE_STRIKES, withStrikes } from './struck-words'
import type { ScannedTag } from './tag-scanner'

export const BLOCK_TAGS: ReadonlySet<string> = new Set(
  `p div br li tr h1 h2 h3 h4 h5 h6 section article header footer blockquote pre table thead tbody ul ol dl dt dd
   hr aside figure figcaption summary details main address form fieldset legend option`.split(/\s+/),
)

const SLICE_CHARS = 65_536

/** What a tag adds to the text: a line feed for a block, a bar before a table cell, else nothing. */
export function separatorOf({ name, closing }: ScannedTag, blocks: ReadonlySet<string> = BLOCK_TAGS): string {
  if (blocks.has(name)) return '\n'
  if (name === 'td' || name === 'th') return closing ? ' ' : ' | '
  return ''
}

/** One space for each run of white space, and none at the ends. */
export function collapseWhitespace(value: string): string {
  return foldSpace(value)
}

/** A title or the like, as written in markup, as one line of text. */
export function tidyLine(value: string): string {
  return collapseWhitespace(decodeField(value))
}

/** `tidyTextSteps` in one go. No caller at present, since every text that is tidied may be long. */
export function tidyText(text: string): string {
  return runSteps(tidyTextSteps(text))
}

/** Trimmed lines with single spaces, joined by line feeds, with one empty line at most between two of them. */
export function* tidyTextSteps(text: string): Steps<string> {
  const spaced = yield* inSlices(text.trim(), /[^ \t\f\v\u00a0]/g, (slice) =>
    // `replace` would give a chain of fragments, and leave all the copying to the one join at the end.
    slice.split(/[ \t\f\v\u00a0]{2,}|[\t\f\v\u00a0]/).join(' '),
  )
  const tidy = yield* inSlices(spaced, /\S/g, (slice) => slice.replace(/\s{2,}|\r/g, tidyBreaks))
  return hasStruck(tidy) ? yield* inSlices(tidy, OUTSIDE_STRIKES, withStrikes) : tidy
}

/** For a text in which blanks keep the columns of a table apart: those before the first word tell which cell it is of. */
export function withoutOuterLines(text: string): string {
  return text.replace(/^\s*\n/, '').trimEnd()
}

/** Rewrites a text slice by slice. A slice ends only before a `boundary`, so that no run is cut in two. */
function* inSlices(text: string, boundary: RegExp, rewrite: (slice: string) => string): Steps<string> {
  const parts: string[] = []
  for (let from = 0; from < text.length; ) {
    boundary.lastIndex = from + SLICE_CHARS
    const to = boundary.exec(text)?.index ?? text.length
    parts.push(rewrite(text.slice(from, to)))
    from = to
    yield
  }
  return parts.join('')
}

/** White space that ends a line becomes one line feed, or two when it holds an empty line. */
function tidyBreaks(gap: string): string {
  const firstBreak = gap.search(/[\r\n]/)
  if (firstBreak === -1) return gap
  const rest = gap.slice(firstBreak + (gap.startsWith('\r\n', firstBreak) ? 2 : 1))
  return /[\r\n]/.test(rest) ? '\n\n' : '\n'
}
