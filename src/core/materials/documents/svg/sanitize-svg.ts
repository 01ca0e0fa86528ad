/**
 * Makes the copy of an SVG that a renderer may see: no declarations, scripts, foreign content or media, and no
 * reference that leaves the file. The passes go by the text, not by its structure, so they also remove what
 * only looks unsafe.
 */
import type { Steps } from '../../../tasks/steps'
import { endOfNext, type Found, find, mapPieces, matchAt, TextBuilder } from '../../containers/long-text'
import { tagEnd } from '../../containers/xml-tokens'
import { withDeclaredValues } from './declared-values'
import { type Cut, rewrite } from './rewrite'
import { anySpellingOf, withoutPadding } from './style-spellings'

const UNSAFE_ELEMENTS = ['script', 'foreignobject', 'iframe', 'audio', 'video']
/** A place inside the document, or an inline raster picture. */
const SAFE_REF = /^\s*(?:#|data:image\/(?:png|jpe?g|gif|webp);)/i

const DECLARATION = /<\?(?!xml\s)|<!(?!--|\[CDATA\[)/
/** In "<script:a" the unsafe word is only a prefix. */
const UNSAFE_START = new RegExp(
  `<(?:\\w{1,64}:|(?!\\w{1,64}:[a-z]))(?:${UNSAFE_ELEMENTS.join('|')})(?![a-z])`,
  'i',
)
const XML_DECLARATION = /\s*<\?xml\s/y
const OTHER_ENCODING = /encoding(?!\s*=\s*["']utf-8["'])/i
const STYLE_START = /<(?:[^\s<>:/]{1,1024}:)?style(?=[\s>])/
const CDATA = '<![CDATA['
const URL_OPENING = anySpellingOf('url(')
const IMPORT = anySpellingOf('@import')
/** Both give what belongs to the attribute in front of the match, and the value's opening quote. */
const HREF = /(?<=(\s(?:[^\s<>="':]+:)?))href\s*=\s*(["'])/iy
const EVENT_HANDLER = /()\son[a-z]+\s*=\s*(["'])/iy

const PASSES = [
  onlyAsUtf8,
  withoutDeclarations,
  withoutUnsafeElements,
  withoutExternalUrls,
  withoutExternalHrefs,
  withoutEventHandlers,
  withoutImports,
  withoutSplitStyles,
]

/**
 * The declared values come first, so that every pass sees what the renderer will see.
 *
 * What is left on both sides of a removal may join into something forbidden, so the passes are repeated until
 * they change nothing. A file can ask for many rounds: run this under a deadline.
 */
export function* sanitizeSvg(xml: string): Steps<string> {
  for (let text = yield* withDeclaredValues(xml); ; ) {
    const before = text
    for (const pass of PASSES) {
      text = yield* pass(text)
      yield
    }
    if (text === before) return text
  }
}

/**
 * A renderer goes by the declared encoding, and takes zero bytes as a sign of UTF-16. In another encoding the
 * same bytes are other markup, which no pass has seen.
 */
function* onlyAsUtf8(source: string): Steps<string> {
  const xml = source.includes('\0')
    ? (yield* mapPieces(source, /./s, (piece) => piece.replaceAll('\0', ''))).join('')
    : source
  if (!matchAt(xml, XML_DECLARATION, 0)) return xml
  const end = yield* endOfNext(xml, /\?>/, 0)
  return (yield* find(xml.slice(0, end), OTHER_ENCODING)) ? xml.slice(end) : xml
}

/** The XML declaration, comments and CDATA sections stay. */
export function withoutDeclarations(xml: string): Steps<string> {
  return rewrite(xml, DECLARATION, function* ({ start, end, text }) {
    if (text === '<?') return { start, end: yield* endOfNext(xml, /\?>/, end) }
    const first = yield* find(xml, /[[>]/, end)
    const afterSubset = first?.text === '[' ? yield* endOfNext(xml, /\]/, first.end) : end
    return { start, end: yield* endOfNext(xml, />/, afterSubset) }
  })
}

export function withoutUnsafeElements(xml: string): Steps<string> {
  return rewrite(xml, UNSAFE_START, function* ({ start, text }) {
    const closing = yield* tagEnd(xml, start)
    if (closing < 0) return { start, end: xml.length }
    if (xml[closing - 1] === '/') return { start, end: closing + 1 }
    const name = text.replace(/^<(?:\w+:)?/, '')
    const endTag = new RegExp(`</(?:\\w{1,64}:)?${name}\\s{0,1024}>`, 'i')
    return { start, end: yield* endOfNext(xml, endTag, closing) }
  })
}

export function* withoutExternalUrls(source: string): Steps<string> {
  const xml = yield* withoutPadding(source)
  let bracketsLeft = true
  return yield* rewrite(xml, URL_OPENING, function* ({ start, end }) {
    const closing = bracketsLeft ? yield* find(xml, /\)/, end) : undefined
    if (!closing) {
      bracketsLeft = false
      return { start, end, instead: 'none(' }
    }
    return (yield* isSafeUrl(xml.slice(end, closing.start)))
      ? undefined
      : { start, end: closing.end, instead: 'none' }
  })
}

function* isSafeUrl(written: string): Steps<boolean> {
  const trimmed = written.trim()
  const isQuoted = /^["']/.test(trimmed) && trimmed.at(-1) === trimmed[0]
  const reference = isQuoted ? trimmed.slice(1, -1) : trimmed
  if (!SAFE_REF.test(reference) || (yield* find(reference, /[('"]/))) return false
  return !(yield* find(reference, URL_OPENING))
}

function withoutExternalHrefs(xml: string): Steps<string> {
  return rewrite(xml, /href/i, function* (match) {
    const attribute = yield* attributeAt(xml, match, HREF)
    return attribute && !SAFE_REF.test(attribute.value) ? attribute : undefined
  })
}

function withoutEventHandlers(xml: string): Steps<string> {
  return rewrite(xml, /\son[a-z]/i, (match) => attributeAt(xml, match, EVENT_HANDLER))
}

function* attributeAt(
  xml: string,
  { start }: Found,
  pattern: RegExp,
): Steps<(Cut & { value: string }) | undefined> {
  const [opening, lead = '', quote] = matchAt(xml, pattern, start) ?? []
  if (!opening) return undefined
  const valueStart = start + opening.length
  const closing = yield* find(xml, quote === '"' ? /"/ : /'/, valueStart)
  return (
    closing && { start: start - lead.length, end: closing.end, value: xml.slice(valueStart, closing.start) }
  )
}

function withoutImports(xml: string): Steps<string> {
  return rewrite(xml, IMPORT, function* ({ start, end }) {
    const stop = yield* find(xml, /[;<]/, end)
    return { start, end: (stop?.text === ';' ? stop.end : stop?.start) ?? xml.length }
  })
}

/** A renderer joins the pieces of a style, so markup in the middle of "url(" would hide it from the other passes. */
function withoutSplitStyles(xml: string): Steps<string> {
  return rewrite(xml, STYLE_START, function* ({ start }) {
    const closing = yield* tagEnd(xml, start)
    if (closing < 0 || xml[closing - 1] === '/') return undefined
    const style = yield* joinedStyle(xml, closing + 1)
    if (style !== null && (yield* withoutImports(yield* withoutExternalUrls(style))) === style)
      return undefined
    return { start, end: yield* endOfNext(xml, /[/:]style\s{0,1024}>/, closing) }
  })
}

/** The content of an element without its comments and CDATA marks; null when it holds another element. */
function* joinedStyle(xml: string, from: number): Steps<string | null> {
  const style = new TextBuilder()
  for (let at = from; ; yield) {
    const markup = (yield* find(xml, /</, at))?.start ?? xml.length
    style.add(xml.slice(at, markup))
    if (xml.startsWith('<!--', markup)) at = yield* endOfNext(xml, /-->/, markup + 4)
    else if (xml.startsWith(CDATA, markup)) {
      const closing = yield* find(xml, /\]\]>/, markup)
      style.add(xml.slice(markup + CDATA.length, closing?.start))
      at = closing?.end ?? xml.length
    } else return xml.startsWith('</', markup) ? style.text() : null
  }
}
