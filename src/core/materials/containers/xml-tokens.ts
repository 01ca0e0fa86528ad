/** A forgiving XML tokenizer: texts and tags in document order, with names as written. It never throws. */
import type { Steps } from '../../tasks/steps'
import { endOfNext, find, matchAt } from './long-text'
import { decodeXml, MAX_ATTRIBUTES } from './xml-text'

export type XmlToken = {
  readonly close: boolean
  /** The tag ends with "/>". */
  readonly self: boolean
  /** "#text" for text. */
  readonly name: string
  readonly attrs: ReadonlyMap<string, string>
  /** Empty for a tag. */
  readonly text: string
}

const TAG_NAME = /<(\/?)([A-Za-z_][\w.-]{0,255}(?::[\w.-]{1,255})?)/y
/** A name and, when a quoted value follows, its opening quote. */
const ATTRIBUTE = /[^\w:.-]*([\w:.-]*)(?:[ \t\n\r]*=[ \t\n\r]*(["']))?/y
const CDATA = '<![CDATA['
const ITEMS_PER_STEP = 32
const CHARACTERS_PER_STEP = 65_536
const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()
const PAUSE = textToken('')

/** Where the next token is long in coming, empty texts are given, so that the caller can pause or give up. */
export function* xmlTokens(xml: string): Generator<XmlToken, void, void> {
  for (const token of tokensAndPauses(xml)) yield typeof token === 'object' ? token : PAUSE
}

function* tokensAndPauses(xml: string) {
  let skipped = 0
  for (let at = 0; at < xml.length; ) {
    if (xml[at] !== '<') {
      const end = (yield* find(xml, /</, at))?.start ?? xml.length
      yield textToken(yield* decodeXml(xml.slice(at, end)))
      at = end
    } else if (xml.startsWith(CDATA, at)) {
      const closing = yield* find(xml, /\]\]>/, at + CDATA.length)
      yield textToken(xml.slice(at + CDATA.length, closing?.start))
      at = closing?.end ?? xml.length
    } else if (xml[at + 1] === '!' || xml[at + 1] === '?') {
      at = yield* xml.startsWith('<!--', at) ? endOfNext(xml, /-->/, at + 4) : endOfNext(xml, />/, at)
      if (++skipped % ITEMS_PER_STEP === 0) yield
    } else {
      const end = yield* tagEnd(xml, at)
      if (end < 0) return
      const token = yield* tagToken(xml.slice(at, end + 1))
      if (token || ++skipped % ITEMS_PER_STEP === 0) yield token
      at = end + 1
    }
  }
}

function textToken(text: string): XmlToken {
  return { close: false, self: false, name: '#text', attrs: NO_ATTRIBUTES, text }
}

function* tagToken(tag: string): Steps<XmlToken | undefined> {
  const [opening, slash, name] = matchAt(tag, TAG_NAME, 0) ?? []
  if (!opening || !name) return undefined
  const attrs = tag.includes('=') ? yield* attributes(tag, opening.length) : NO_ATTRIBUTES
  return { close: slash === '/', self: tag.endsWith('/>'), name, attrs, text: '' }
}

/** The first ">" outside quotes after the "<" at `lt`, or -1. */
export function* tagEnd(xml: string, lt: number): Steps<number> {
  let quote = ''
  for (let at = lt + 1; at < xml.length; at++) {
    const character = xml[at]
    if (character === quote) quote = ''
    else if (!quote && character === '>') return at
    else if (!quote && (character === '"' || character === "'")) quote = character
    if ((at - lt) % CHARACTERS_PER_STEP === 0) yield
  }
  return -1
}

/** Only attributes with a quoted value count. */
export function* attributes(tag: string, from: number): Steps<Map<string, string>> {
  const found = new Map<string, string>()
  for (let at = from, count = 1; found.size < MAX_ATTRIBUTES; count++) {
    const [whole = '', name, quote] = matchAt(tag, ATTRIBUTE, at) ?? []
    if (!name) break
    at += whole.length
    if (quote) {
      const end = tag.indexOf(quote, at)
      if (end < 0) break
      found.set(name, yield* decodeXml(tag.slice(at, end)))
      at = end + 1
    }
    if (count % ITEMS_PER_STEP === 0) yield
  }
  return found
}
