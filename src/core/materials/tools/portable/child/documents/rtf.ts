/** The text of an RTF file. Its letters are bytes in the code page of their font, or numbers of Unicode. */
import iconv from 'iconv-lite'
import { inLook } from '../../../../documents/look'
import { type PageFrame, withinFrame } from '../../../../documents/page-frame'
import { symbolFont, symbolSign, typedSigns } from '../../../../documents/symbol-font'
import { MarkedText } from './marked-text'

/** What a group inherits from the one around it, and loses again at its end. */
type Group = {
  kind: 'text' | 'font-table' | 'field-code' | 'skipped'
  deleted: boolean
  /** The text of a header or footer is kept apart from the body in which it stands. */
  part: 'body' | keyof PageFrame
  /** A footnote and a text box stand in the middle of a paragraph, whatever ends inside them. */
  inset: boolean
  inTable: boolean
  /** The number of tables around the paragraph, if the file tells. */
  depth: number
  row: Row
  raised: boolean
  struck: boolean
  font: number | null
  /** How many characters after a Unicode number repeat it for older readers. */
  substitutes: number
}

/** The edges of the row that is being written. */
type Row = { left: number; readonly cells: number[] }

/** Groups that hold no text of the document, although no "\*" says so. */
const SKIPPED = new Set([
  ...['colortbl', 'stylesheet', 'info', 'listtable', 'revtbl', 'pict', 'objdata', 'sp', 'shprslt'],
  ...['annotation', 'xe', 'tc', 'nonesttables'],
])
/** Groups that "\*" marks as optional, but that hold text: a text box, a footnote, the end of a row in a cell. */
const OPTIONAL_TEXT = new Set(['shpinst', 'footnote', 'nesttableprops'])

/** Of all pages, the left, the right and the first. */
const HEADER_OR_FOOTER = /^(header|footer)[lrf]?$/

/** What ends a paragraph, a cell or a row. */
const ENDS: ReadonlyMap<string, 'paragraph' | 'cell' | 'row'> = new Map([
  ...['par', 'sect', '\n', '\r'].map((word) => [word, 'paragraph'] as const),
  ...['cell', 'nestcell'].map((word) => [word, 'cell'] as const),
  ...['row', 'nestrow'].map((word) => [word, 'row'] as const),
])

const CHARACTERS = new Map([
  ...['line', 'page', 'column'].map((word) => [word, '\n'] as const),
  ['tab', '\t'],
  ...['emspace', 'enspace', 'qmspace'].map((word) => [word, ' '] as const),
  ...Object.entries({ emdash: '—', endash: '–', bullet: '•', '~': '\u00a0', _: '\u2011' }),
  ...Object.entries({ lquote: '‘', rquote: '’', ldblquote: '“', rdblquote: '”' }),
])

/** From a font's character set to its code page. */
const CODE_PAGES: Readonly<Record<number, number>> = Object.freeze({
  ...{ 0: 1252, 77: 10000, 128: 932, 129: 949, 134: 936, 136: 950, 161: 1253, 162: 1254, 163: 1258 },
  ...{ 177: 1255, 178: 1256, 186: 1257, 204: 1251, 222: 874, 238: 1250 },
})
/** The number of a code page, or the name of a font of symbols, whose letters are places in it. */
type Page = number | string
/** A field that stands for a sign has it in its code, and mostly no result. */
const SIGN_FIELD = /^\s*SYMBOL\s+(\d+)\s.*\\f\s*"?([^"\\]+)/is
const ENCODING_NAMES: Readonly<Record<number, string>> = Object.freeze({ 10000: 'macroman', 65001: 'utf8' })

const TOKEN =
  /\\(?<word>[a-zA-Z]{1,32})(?<number>-?\d{1,10})? ?|\\'(?<hex>[\da-fA-F]{2})|\\(?<symbol>.)|(?<brace>[{}])|(?<plain>[^\\{}\r\n]+)/gs

export function rtfText(bytes: Buffer): string {
  const source = bytes.toString('latin1')
  const reader = new RtfReader()
  const tokens = new RegExp(TOKEN)
  for (let match = tokens.exec(source); match !== null; match = tokens.exec(source)) {
    const { word, number, hex, symbol, brace, plain } = match.groups ?? {}
    if (word === 'bin') tokens.lastIndex += Math.max(0, Number(number ?? 0))
    else if (word !== undefined) reader.control(word, Number(number ?? 1))
    else if (hex !== undefined) reader.bytes(String.fromCharCode(Number.parseInt(hex, 16)))
    else if (symbol !== undefined && !'\\{}'.includes(symbol)) reader.control(symbol, 1)
    else if (brace === '{') reader.open()
    else if (brace === undefined) reader.bytes(symbol ?? plain ?? '')
    else if (reader.close() === 0) return reader.text()
  }
  throw new Error('the RTF file is cut short')
}

class RtfReader {
  readonly #outer: Group[] = []
  readonly #fontPages = new Map<number | null, Page | undefined>()
  readonly #frame = { header: new Set<string>(), footer: new Set<string>() }
  #marked = new MarkedText()
  /** The paragraph that is being written. */
  #pieces: string[] = []
  /** Those two of the body, while a header or footer is written. */
  #body = { marked: this.#marked, pieces: this.#pieces }
  #group: Group = {
    kind: 'text',
    deleted: false,
    part: 'body',
    inset: false,
    inTable: false,
    depth: 0,
    row: { left: 0, cells: [] },
    raised: false,
    struck: false,
    font: null,
    substitutes: 1,
  }
  #documentPage = 1252
  #defaultFont: number | null = null
  #atStart = false
  #afterStar = false
  #toSkip = 0
  /** Bytes that wait to be decoded together, since one character may take two. */
  #pending = ''
  #pendingPage: Page = 1252
  #pendingLook = { raised: false, struck: false }
  #fieldCode = ''
  /** The field's code gave a sign, which its result would repeat. */
  #hasSign = false

  open(): void {
    this.#outer.push(this.#group)
    this.#group = { ...this.#group }
    this.#atStart = true
    this.#toSkip = 0
  }

  /** Gives the number of groups that are still open. */
  close(): number {
    const outer = this.#outer.pop() ?? this.#group
    // An inset must not run into the words after it.
    if (this.#group.inset && !outer.inset) this.#write(' ')
    if (this.#group.part !== outer.part) this.#endPart(this.#group.part)
    const endsCode = this.#group.kind === 'field-code' && outer.kind === 'text'
    this.#group = outer
    if (endsCode) this.#writeSign()
    this.#atStart = false
    this.#toSkip = 0
    return this.#outer.length
  }

  bytes(run: string): void {
    this.#atStart = false
    const kept = run.slice(this.#toSkip)
    this.#toSkip -= run.length - kept.length
    const { kind, raised, struck, font } = this.#group
    if (kind === 'field-code') this.#fieldCode += kept
    const symbols = kind === 'font-table' && symbolFont(run.replace(/;$/, ''))
    if (symbols) this.#fontPages.set(font, symbols)
    if (!this.#visible()) return
    const page = this.#page()
    const last = this.#pendingLook
    if (page !== this.#pendingPage || raised !== last.raised || struck !== last.struck) this.#flush()
    this.#pendingPage = page
    this.#pendingLook = { raised, struck }
    this.#pending += kept
  }

  control(word: string, value: number): void {
    const unknown = this.#afterStar && !OPTIONAL_TEXT.has(word)
    // Old office suites write it in the middle of a group too, where it says nothing of the text after it.
    this.#afterStar = word === '*' && this.#atStart
    this.#atStart = false
    if (word === 'fldinst') {
      this.#group.kind = 'field-code'
      this.#fieldCode = ''
      this.#hasSign = false
    } else if (unknown || SKIPPED.has(word) || (word === 'fldrslt' && this.#hasSign))
      this.#group.kind = 'skipped'
    if (this.#group.kind === 'skipped') return
    const [, part] = HEADER_OR_FOOTER.exec(word) ?? []
    if (part && this.#group.part === 'body') this.#startPart(part === 'header' ? 'header' : 'footer')
    const ends = ENDS.get(word)
    const character = CHARACTERS.get(word)
    if (ends !== undefined) this.#end(ends, word.startsWith('nest'))
    else if (character !== undefined) this.#write(character)
    else this.#set(word, value)
  }

  text(): string {
    this.#marked.endParagraph(this.#paragraph(), 0)
    // Word writes the bullet of a list as a letter of the Symbol font.
    return withinFrame(this.#marked.text(), this.#frame).replaceAll('\uf0b7', '•')
  }

  #startPart(part: keyof PageFrame): void {
    this.#flush()
    this.#body = { marked: this.#marked, pieces: this.#pieces }
    this.#marked = new MarkedText()
    this.#pieces = []
    Object.assign(this.#group, { part, inTable: false, depth: 0 })
  }

  #endPart(part: Group['part']): void {
    this.#marked.endParagraph(this.#paragraph(), 0)
    if (part !== 'body') this.#frame[part].add(this.#marked.text().trim())
    this.#marked = this.#body.marked
    this.#pieces = this.#body.pieces
  }

  #paragraph(): string {
    this.#flush()
    const text = this.#pieces.join('')
    this.#pieces = []
    return text
  }

  #end(what: 'paragraph' | 'cell' | 'row', inner: boolean): void {
    const { kind, deleted, inset, inTable, depth, row } = this.#group
    const tables = inner ? Math.max(2, depth) : 1
    if (kind !== 'text') return
    if (inset) this.#write(what === 'cell' ? '\t' : '\n')
    else if (what === 'cell') this.#marked.endCell(this.#paragraph(), tables)
    else if (what === 'row') this.#marked.endRow(tables, [row.left, ...row.cells])
    else if (!deleted) this.#marked.endParagraph(this.#paragraph(), inTable ? Math.max(1, depth) : 0)
  }

  #set(word: string, value: number): void {
    const group = this.#group
    switch (word) {
      case 'u':
        this.#write(this.#shown(String.fromCharCode(value)))
        this.#toSkip = group.substitutes
        break
      case 'uc':
        group.substitutes = Math.max(0, value)
        break
      case 'f':
        group.font = value
        break
      case 'intbl':
        group.inTable = true
        break
      case 'itap':
        group.depth = value
        break
      case 'pard':
        group.inTable = false
        group.depth = 0
        break
      case 'trowd':
        group.row = { left: 0, cells: [] }
        break
      case 'trqc':
      case 'trqr':
        // Only a row on the left tells where it begins. The others begin where their table does.
        group.row.left = -Infinity
        break
      case 'trleft':
        group.row.left = value
        break
      case 'cellx':
        group.row.cells.push(value)
        break
      // What is hidden is not seen either.
      case 'v':
      case 'deleted':
        group.deleted = value !== 0
        break
      case 'footnote':
      case 'shptxt':
        group.inset = true
        this.#write(' ')
        break
      case 'plain':
        group.font = null
        group.deleted = false
        group.raised = false
        group.struck = false
        break
      case 'strike':
      case 'striked':
        group.struck = value !== 0
        break
      case 'super':
        group.raised = value !== 0
        break
      case 'up':
        group.raised = value > 0
        break
      case 'sub':
      case 'nosupersub':
        group.raised = false
        break
      case 'fonttbl':
        group.kind = 'font-table'
        break
      case 'fcharset':
        this.#fontPages.set(group.font, CODE_PAGES[value])
        break
      case 'deff':
        this.#defaultFont = value
        break
      case 'ansicpg':
        this.#documentPage = value
        break
      case 'mac':
        this.#documentPage = 10000
        break
    }
  }

  #writeSign(): void {
    const [, number, font] = SIGN_FIELD.exec(this.#fieldCode) ?? []
    this.#hasSign = number !== undefined
    if (number) this.#write(symbolSign(font?.trim(), (Number(number) & 0xff).toString(16)))
  }

  #page(): Page {
    return this.#fontPages.get(this.#group.font ?? this.#defaultFont) ?? this.#documentPage
  }

  #shown(letter: string): string {
    const page = this.#page()
    return typeof page === 'string' ? typedSigns(letter, page) : letter
  }

  #visible(): boolean {
    return this.#group.kind === 'text' && !this.#group.deleted
  }

  #write(text: string): void {
    if (!this.#visible()) return
    this.#flush()
    this.#pieces.push(inLook(text, { struck: this.#group.struck }))
  }

  #flush(): void {
    if (this.#pending === '') return
    const text = decoded(Buffer.from(this.#pending, 'latin1'), this.#pendingPage)
    this.#pieces.push(inLook(text, this.#pendingLook))
    this.#pending = ''
  }
}

function decoded(bytes: Buffer, page: Page): string {
  if (typeof page === 'string') return typedSigns(bytes.toString('latin1'), page)
  const name = ENCODING_NAMES[page] ?? `cp${page}`
  return iconv.decode(bytes, iconv.encodingExists(name) ? name : 'cp1252')
}
