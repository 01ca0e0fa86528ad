/**
 * What a Word file in the binary format says of its characters and paragraphs. It is kept apart from the text, on
 * pages of 512 bytes, each of which tells of some stretches of the file in the order of their bytes.
 */
import { symbolFont, symbolSign } from '../../../../../documents/symbol-font'
import { fontNames } from './fonts'

/** Bytes of the file's main stream that look alike. */
export type Stretch<Format> = { readonly start: number; readonly end: number; readonly format: Format }

export type CharacterFormat = {
  readonly deleted: boolean
  readonly raised: boolean
  /** A sign that was inserted from a font of symbols. In the text a bracket holds its place. */
  readonly sign: string | null
  /** The letters are places in this font of symbols. */
  readonly symbolFont: string | null
}

type Writable<Record> = { -readonly [Key in keyof Record]: Record[Key] }

export type ParagraphFormat = {
  /** The number of tables around it. */
  readonly depth: number
  /** An inner cell or row has no sign of its own, and ends like a paragraph. */
  readonly ends: 'paragraph' | 'cell' | 'row'
  /** Of a row: its left edge, then the right one of each cell. */
  readonly edges: readonly number[]
}

type Property = { readonly code: number; readonly value: Buffer }

const PLAIN: CharacterFormat = Object.freeze({ deleted: false, raised: false, sign: null, symbolFont: null })
const PAGE = 512
/** Where the main stream says where the pages are listed. */
const CHARACTER_PAGES = 0xfa
const PARAGRAPH_PAGES = 0x102
const PARAGRAPH_ENTRY = 13

const DELETED = 0x0800
const RAISED_OR_LOWERED = 0x2a48
const INSERTED_SIGN = 0x6a09
const FONT = 0x4a4f
const IN_TABLE = 0x2416
const ENDS_ROW = 0x2417
const ENDS_INNER_CELL = 0x244b
const ENDS_INNER_ROW = 0x244c
const DEPTH = 0x6649
const ROW_SHAPE = 0xd608
const TAB_STOPS = 0xc615
/** The properties of a wide row are too many for a page, and stand in a stream of their own. */
const ELSEWHERE = [0x6645, 0x6646]

/** By the three highest bits of a property's code; null where the value begins with its own length. */
const VALUE_LENGTHS = Object.freeze([1, 1, 2, 4, 2, 2, null, 3])

export function characterFormats(main: Buffer, table: Buffer): readonly Stretch<CharacterFormat>[] {
  const fonts = fontNames(main, table)
  return stretches(main, table, CHARACTER_PAGES, (page, count, at) => {
    const place = 2 * page.readUInt8(4 * (count + 1) + at)
    if (place === 0) return null
    const format: Writable<CharacterFormat> = { ...PLAIN }
    for (const { code, value } of properties(page.subarray(place + 1, place + 1 + page.readUInt8(place)))) {
      // Its other bits tell of the style, which deletes nothing.
      if (code === DELETED) format.deleted = (value.readUInt8(0) & 1) === 1
      else if (code === RAISED_OR_LOWERED) format.raised = value[0] === 1
      else if (code === INSERTED_SIGN)
        format.sign = symbolSign(fonts[value.readUInt16LE(0)], value.readUInt16LE(2).toString(16))
      else if (code === FONT) format.symbolFont = symbolFont(fonts[value.readUInt16LE(0)])
    }
    return format.deleted || format.raised || format.sign || format.symbolFont ? format : null
  })
}

/** Only of paragraphs in tables. */
export function paragraphFormats(
  main: Buffer,
  table: Buffer,
  data: Buffer,
): readonly Stretch<ParagraphFormat>[] {
  return stretches(main, table, PARAGRAPH_PAGES, (page, count, at) => {
    const place = 2 * page.readUInt8(4 * (count + 1) + PARAGRAPH_ENTRY * at)
    if (place === 0) return null
    const words = page.readUInt8(place)
    const start = words === 0 ? place + 2 : place + 1
    const end = words === 0 ? start + 2 * page.readUInt8(place + 1) : place + 2 * words
    // The number of the style comes first.
    return paragraphFormat(page.subarray(start + 2, end), data)
  })
}

function paragraphFormat(bytes: Buffer, data: Buffer): ParagraphFormat | null {
  let depth = 0
  let ends: ParagraphFormat['ends'] = 'paragraph'
  let edges: readonly number[] = []
  for (const { code, value } of withThoseElsewhere(bytes, data)) {
    if (code === IN_TABLE && value[0] === 1) depth = Math.max(1, depth)
    else if (code === DEPTH) depth = value.readInt32LE(0)
    else if (code === ENDS_INNER_CELL && value[0] === 1) ends = 'cell'
    else if ((code === ENDS_ROW || code === ENDS_INNER_ROW) && value[0] === 1) ends = 'row'
    else if (code === ROW_SHAPE) edges = rowEdges(value)
  }
  return depth > 0 ? { depth, ends, edges } : null
}

function rowEdges(shape: Buffer): readonly number[] {
  return Array.from({ length: shape.readUInt8(0) + 1 }, (_, at) => shape.readInt16LE(1 + 2 * at))
}

function* withThoseElsewhere(bytes: Buffer, data: Buffer): Generator<Property> {
  for (const property of properties(bytes)) {
    if (ELSEWHERE.includes(property.code)) {
      const place = property.value.readUInt32LE(0)
      yield* properties(data.subarray(place + 2, place + 2 + data.readUInt16LE(place)))
    } else yield property
  }
}

function* properties(bytes: Buffer): Generator<Property> {
  // An odd byte at the end fills up the page's grid.
  for (let at = 0; at + 2 < bytes.length; ) {
    const code = bytes.readUInt16LE(at)
    at += 2
    let length = VALUE_LENGTHS[code >> 13] ?? null
    if (code === ROW_SHAPE) {
      length = bytes.readUInt16LE(at) - 1
      at += 2
    } else if (length === null) {
      length = bytes.readUInt8(at)
      // Very many tab stops are counted in another way. What follows them is rarely more than looks.
      if (code === TAB_STOPS && length === 255) return
      at += 1
    }
    yield { code, value: bytes.subarray(at, at + length) }
    at += length
  }
}

function stretches<Format>(
  main: Buffer,
  table: Buffer,
  listPlace: number,
  formatOf: (page: Buffer, count: number, at: number) => Format | null,
): readonly Stretch<Format>[] {
  const found: Stretch<Format>[] = []
  const start = main.readUInt32LE(listPlace)
  const list = table.subarray(start, start + main.readUInt32LE(listPlace + 4))
  const pages = Math.floor((list.length - 4) / 8)
  for (let number = 0; number < pages; number++) {
    const place = PAGE * (list.readUInt32LE(4 * (pages + 1 + number)) & 0x3fffff)
    const page = main.subarray(place, place + PAGE)
    const count = page.readUInt8(PAGE - 1)
    for (let at = 0; at < count; at++) {
      const format = formatOf(page, count, at)
      if (!format) continue
      found.push({ start: page.readUInt32LE(4 * at), end: page.readUInt32LE(4 * (at + 1)), format })
    }
  }
  return found.sort((a, b) => a.start - b.start)
}

/** The number of the first stretch that ends after this place. */
export function firstEndingAfter(stretches: readonly Stretch<unknown>[], place: number): number {
  let low = 0
  let high = stretches.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((stretches[middle]?.end ?? 0) > place) high = middle
    else low = middle + 1
  }
  return low
}
