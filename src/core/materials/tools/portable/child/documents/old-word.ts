/** The text of a Word file in the binary format: its body, then what Word keeps apart from it. */
import { createRequire } from 'node:module'
import type library from 'word-extractor'

/** Without `filterUnicode: false` the library turns quotation marks and dashes into plain ones. */
const OPTIONS = Object.freeze({ filterUnicode: false, includeHeadersAndFooters: false })
const PARTS = ['getBody', 'getTextboxes', 'getFootnotes', 'getEndnotes'] as const

/** The library's own types lack the options. */
type WordDocument = Record<(typeof PARTS)[number], (options: typeof OPTIONS) => string>

const WordExtractor = withHyphensMended()

export async function oldWordText(bytes: Buffer): Promise<string> {
  const document: WordDocument = await new WordExtractor().extract(bytes)
  return PARTS.map((part) => document[part](OPTIONS))
    .filter((text) => text.trim() !== '')
    .join('\n')
}

/**
 * The library's cleaning writes the word "undefined" for an optional hyphen, which cannot be undone afterwards,
 * and leaves a non-breaking one as a control character. So both are dealt with before it sees the text.
 */
function withHyphensMended(): typeof library {
  const require = createRequire(import.meta.url)
  const filters: { clean(text: string): string } = require('word-extractor/lib/filters')
  const { clean } = filters
  filters.clean = (text) => clean(text.replaceAll('\x1f', '').replaceAll('\x1e', '\u2011'))
  return require('word-extractor')
}
