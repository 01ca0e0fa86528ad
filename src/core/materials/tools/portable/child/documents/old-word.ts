/** The text of a Word file in the binary format: its body, then what Word keeps apart from it. */
import WordExtractor from 'word-extractor'

/** Without `filterUnicode: false` the library turns quotation marks and dashes into plain ones. */
const OPTIONS = Object.freeze({ filterUnicode: false, includeHeadersAndFooters: false })
const PARTS = ['getBody', 'getTextboxes', 'getFootnotes', 'getEndnotes'] as const

/** The library's own types lack the options. */
type WordDocument = Record<(typeof PARTS)[number], (options: typeof OPTIONS) => string>

export async function oldWordText(bytes: Buffer): Promise<string> {
  const document: WordDocument = await new WordExtractor().extract(bytes)
  return PARTS.map((part) => document[part](OPTIONS))
    .filter((text) => text.trim() !== '')
    .join('\n')
}
