/** The text of an OpenDocument text file: a line for each paragraph, and a table row's cells apart by tabs. */
import { type XmlToken, xmlTokens } from '../../../../containers/xml-tokens'
import { odfArchive } from '../../../../documents/open-document/odf-archive'

const PARAGRAPHS = new Set(['text:p', 'text:h'])
/** Comments, deleted text, what describes or is a picture, and a footnote's mark: "250" must not read "2501". */
const LEFT_OUT = new Set([
  'office:annotation',
  'text:tracked-changes',
  'text:note-citation',
  'office:binary-data',
  'svg:title',
  'svg:desc',
])
const MAX_BLANKS = 100

export async function odtText(bytes: Buffer): Promise<string> {
  const { content } = await odfArchive(bytes, 'odt')
  const pieces: string[] = []
  const depth = { paragraph: 0, leftOut: 0 }
  /** A cell's end takes the place of its last paragraph's, and a row's that of its last cell's. */
  const endWith = (separator: string, replaced: string) => {
    if (pieces.at(-1) === replaced) pieces.pop()
    pieces.push(separator)
  }

  for (const token of xmlTokens(content)) {
    const { name } = token
    const ends = token.close || token.self
    const step = token.self ? 0 : token.close ? -1 : 1
    if (LEFT_OUT.has(name)) depth.leftOut += step
    if (depth.leftOut > 0) continue

    if (PARAGRAPHS.has(name)) {
      depth.paragraph += step
      // A paragraph inside another is a footnote or a text box, which stays apart from the words around it.
      if (depth.paragraph > (ends ? 0 : 1)) pieces.push(' ')
      else if (ends) pieces.push('\n')
    } else if (name === 'table:table-cell' && ends) {
      if (token.self) pieces.push('\t')
      else endWith('\t', '\n')
    } else if (name === 'table:table-row' && ends) endWith('\n', '\t')
    else if (depth.paragraph > 0 && !token.close) pieces.push(inlineText(token))
  }
  return pieces.join('')
}

function inlineText({ name, text, attrs }: XmlToken): string {
  if (name === 'text:tab') return '\t'
  if (name === 'text:line-break') return '\n'
  if (name === 'text:s')
    return ' '.repeat(Math.min(MAX_BLANKS, Math.max(1, Number(attrs.get('text:c')) || 1)))
  return text.replace(/[ \t\r\n]+/g, ' ')
}
