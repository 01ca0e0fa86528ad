/** The text of a Word file in the binary format: its body, then what Word keeps apart from it. */
import { withinFrame } from '../../../../../documents/page-frame'
import { MarkedText } from '../marked-text'
import { firstEndingAfter, type ParagraphFormat, paragraphFormats, type Stretch } from './formats'
import { CELL_END, type Piece, piecesOf } from './pieces'
import { streamsOf } from './streams'

const WORD_97 = 0xa5ec
const FLAGS = 0x0a
const LOCKED = 0x0100
const SECOND_TABLE = 0x0200

/** In the order of their text, as are their lengths in the main stream. */
const PARTS = ['body', 'footnotes', 'headers', 'macros', 'comments', 'endnotes', 'boxes'] as const
const LENGTHS = 0x4c
const SHOWN = ['body', 'boxes', 'footnotes', 'endnotes'] as const

/** Where the main stream tells the place and the length of the list of headers and footers. */
const HEADERS = 0xf2
const NOTE_SEPARATORS = 6
/** Of the even pages, the odd ones and the first. */
const HEADER_KINDS = ['header', 'header', 'footer', 'footer', 'header', 'footer'] as const

/** Text, the end of a paragraph, or one of the signs around a field. */
type Item = string | ParagraphFormat

const OUTSIDE_TABLES: ParagraphFormat = Object.freeze({ depth: 0, ends: 'paragraph', edges: [] })
const FIELD = Object.freeze({ start: '\x13', result: '\x14', end: '\x15' })
const PARAGRAPH_END = '\r'
const COLUMN_END = '\x0e'
const FIRM_HYPHEN = '\x1e'
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are Word's own signs
const SIGNS = /[\x07\r\x13-\x15]/g

export async function oldWordText(bytes: Buffer): Promise<string> {
  const streams = await streamsOf(bytes)
  const main = await streams('WordDocument')
  if (main.length < 2 || main.readUInt16LE(0) !== WORD_97) throw new Error('not written by Word 97 or newer')
  const flags = main.readUInt16LE(FLAGS)
  if (flags & LOCKED) throw new Error('the file has a password')
  const table = await streams(flags & SECOND_TABLE ? '1Table' : '0Table')
  const pieces = piecesOf(main, table)
  const paragraphs = paragraphFormats(main, table, await streams('Data'))
  const ends: number[] = []
  for (const at of PARTS.keys()) ends.push((ends.at(-1) ?? 0) + main.readUInt32LE(LENGTHS + 4 * at))
  const textBetween = (from: number, to: number) => partText(itemsOf(pieces, paragraphs, from, to))
  const body = SHOWN.map((part) => PARTS.indexOf(part))
    .map((at) => textBetween(ends[at - 1] ?? 0, ends[at] ?? 0))
    .filter((text) => text !== '')
    .join('\n')
  const frame = { header: new Set<string>(), footer: new Set<string>() }
  const headersFrom = ends[PARTS.indexOf('headers') - 1] ?? 0
  for (const { kind, from, to } of storiesAroundPages(main, table)) {
    frame[kind].add(textBetween(headersFrom + from, headersFrom + to).trim())
  }
  return withinFrame(body, frame)
}

/**
 * Their places count from the start of their part. The separators of notes come first, then six stories for each section,
 * of which most are empty. The last place means nothing.
 */
function* storiesAroundPages(main: Buffer, table: Buffer) {
  const start = main.readUInt32LE(HEADERS)
  const list = table.subarray(start, start + main.readUInt32LE(HEADERS + 4))
  for (let at = NOTE_SEPARATORS; 4 * at + 8 < list.length; at++) {
    const kind = HEADER_KINDS[at % HEADER_KINDS.length] ?? 'header'
    yield { kind, from: list.readUInt32LE(4 * at), to: list.readUInt32LE(4 * at + 4) }
  }
}

function* itemsOf(
  pieces: readonly Piece[],
  paragraphs: readonly Stretch<ParagraphFormat>[],
  from: number,
  to: number,
): Generator<Item> {
  for (const piece of pieces) {
    const start = Math.max(0, from - piece.from)
    const text = piece.text.slice(start, Math.max(start, to - piece.from))
    let done = 0
    for (const { 0: sign, index } of text.matchAll(SIGNS)) {
      yield readable(text.slice(done, index))
      done = index + 1
      if (sign !== PARAGRAPH_END && sign !== CELL_END) yield sign
      else yield endOf(sign, formatAt(paragraphs, piece.place + (start + index) * piece.bytesPerCharacter))
    }
    yield readable(text.slice(done))
  }
}

function endOf(sign: string, format: ParagraphFormat): ParagraphFormat {
  return sign === CELL_END && format.ends === 'paragraph' ? { ...format, ends: 'cell' } : format
}

/** An optional hyphen is seen only where a line ends. */
function readable(text: string): string {
  return text
    .replace(/[\v\f]/g, '\n')
    .replaceAll(COLUMN_END, '\n')
    .replaceAll(FIRM_HYPHEN, '\u2011')
    .replace(/[^\P{Cc}\n\t]/gu, '')
}

function partText(items: Iterable<Item>): string {
  const marked = new MarkedText()
  let paragraph: string[] = []
  for (const item of withoutFieldCodes(items)) {
    if (typeof item === 'string') {
      paragraph.push(item)
      continue
    }
    const text = paragraph.join('')
    paragraph = []
    if (item.ends === 'paragraph') marked.endParagraph(text, item.depth)
    else if (item.ends === 'cell') marked.endCell(text, item.depth)
    else marked.endRow(item.depth, item.edges)
  }
  marked.endParagraph(paragraph.join(''), 0)
  return marked.text()
}

/** Of a field, such as a link or a page number, only the result is seen. One without an end is none. */
function withoutFieldCodes(items: Iterable<Item>): readonly Item[] {
  const kept: Item[] = []
  const open: { readonly start: number; hasResult: boolean }[] = []
  for (const item of items) {
    const field = open.at(-1)
    if (item === FIELD.start) open.push({ start: kept.length, hasResult: false })
    else if (item === FIELD.result || item === FIELD.end) {
      if (field && !field.hasResult) kept.length = field.start
      if (field) field.hasResult = true
      if (item === FIELD.end) open.pop()
    } else kept.push(item)
  }
  return kept
}

function formatAt(paragraphs: readonly Stretch<ParagraphFormat>[], place: number): ParagraphFormat {
  const stretch = paragraphs[firstEndingAfter(paragraphs, place)]
  return stretch && stretch.start <= place ? stretch.format : OUTSIDE_TABLES
}
