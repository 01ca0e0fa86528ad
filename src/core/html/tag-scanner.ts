/**
 * Reads markup in one forgiving pass, as tags and ranges of text. No tree is built and nothing is refused: what
 * is broken reads as text, or as a tag that runs to the end.
 */

export type ScannedTag = {
  /** In lower case; empty for a name that is too long to be one. */
  readonly name: string
  readonly closing: boolean
  readonly selfClosing: boolean
  /** By lower-case name, values as written. Opening tags but those of `TAGS_WITH_ATTRIBUTES` have only their style. */
  readonly attributes: ReadonlyMap<string, string>
  /** The index after the tag. */
  readonly end: number
}

export type TextRange = { readonly from: number; readonly to: number }

/** A number tells how far the scan has come: the index of each "<", and at last the length of the whole. */
type MarkupToken = ScannedTag | TextRange | number

/** Their content holds no tags. */
const RAW_TAGS = new Set('script style title textarea xmp iframe noembed noframes noscript'.split(' '))
/** Their content is text all the same. */
const RAW_KEPT = new Set(['title', 'textarea'])
const TAGS_WITH_ATTRIBUTES = new Set(['meta', 'time', 'link', 'img', 'a', 'td', 'th', 'mfenced'])
const STYLE = 'style'

const LIMITS = Object.freeze({ tagName: 32, attributeName: 64, attributesKept: 1024 })
const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()

const [BANG, DOUBLE_QUOTE, SINGLE_QUOTE, SLASH, EQUALS, CLOSE, QUESTION] = Array.from(`!"'/=>?`, (mark) =>
  mark.charCodeAt(0),
)

/** Comments and declarations are passed over. The content of a raw-text element ends with a made-up closing tag. */
export function* markupTokens(html: string): Generator<MarkupToken, void, void> {
  let textStart = 0
  let at = html.indexOf('<')
  while (at !== -1) {
    yield at
    const next = html.charCodeAt(at + 1)
    const isTag = isAsciiAlpha(next === SLASH ? html.charCodeAt(at + 2) : next)
    if (!isTag && next !== BANG && next !== QUESTION) {
      at = html.indexOf('<', at + 1)
      continue
    }

    if (at > textStart) yield { from: textStart, to: at }
    if (isTag) {
      const tag = readTag(html, at)
      yield tag
      textStart = opensRawText(tag) ? yield* rawText(html, tag) : tag.end
    } else {
      textStart = html.startsWith('<!--', at) ? indexAfter(html, '-->', at + 4) : indexAfter(html, '>', at)
    }
    at = html.indexOf('<', textStart)
  }
  yield html.length
  if (html.length > textStart) yield { from: textStart, to: html.length }
}

/** The scan as calls. It ends when `onTag` answers true, except to the made-up closing tag of raw text. */
export function scanTags(
  html: string,
  onTag: (tag: ScannedTag) => unknown,
  onText?: (from: number, to: number) => void,
  tick?: (position: number) => void,
): void {
  let inRawText = false
  for (const token of markupTokens(html)) {
    if (typeof token === 'number') tick?.(token)
    else if ('from' in token) onText?.(token.from, token.to)
    else if (onTag(token) === true && !inRawText) return
    else inRawText = opensRawText(token)
  }
}

function opensRawText(tag: ScannedTag): boolean {
  return !tag.closing && RAW_TAGS.has(tag.name)
}

function* rawText(html: string, { name, end: from }: ScannedTag): Generator<MarkupToken, number, void> {
  const { start, end } = findEndTag(html, name, from) ?? { start: html.length, end: html.length }
  if (RAW_KEPT.has(name)) yield { from, to: start }
  yield { name, closing: true, selfClosing: false, attributes: NO_ATTRIBUTES, end }
  return end
}

/** The first end tag at or after `from`. `name` is made of letters and digits. */
export function findEndTag(html: string, name: string, from: number): { start: number; end: number } | null {
  const endTag = new RegExp(`</${name}(?![^ \\t\\n\\f\\r/>])`, 'gi')
  endTag.lastIndex = from
  const found = endTag.exec(html)
  return found === null ? null : { start: found.index, end: indexAfter(html, '>', found.index) }
}

/** The tag that starts with the "<" at `lt`. */
export function readTag(html: string, lt: number): ScannedTag {
  const closing = html.charCodeAt(lt + 1) === SLASH
  const nameStart = lt + (closing ? 2 : 1)
  let at = nameStart
  while (at < html.length && !endsName(html.charCodeAt(at))) at += 1
  const name = at - nameStart > LIMITS.tagName ? '' : html.slice(nameStart, at).toLowerCase()

  const kept = closing ? null : new Map<string, string>()
  const keepsAll = TAGS_WITH_ATTRIBUTES.has(name)
  let attributesRead = 0
  let selfClosing = false
  while (at < html.length) {
    const code = html.charCodeAt(at)
    if (code === CLOSE) return { name, closing, selfClosing, attributes: kept ?? NO_ATTRIBUTES, end: at + 1 }
    if (code === SLASH || isHtmlSpace(code)) {
      selfClosing ||= code === SLASH
      at += 1
    } else {
      selfClosing = false
      attributesRead += 1
      at = readAttribute(html, at, attributesRead <= LIMITS.attributesKept ? kept : null, keepsAll)
    }
  }
  return { name, closing, selfClosing, attributes: kept ?? NO_ATTRIBUTES, end: html.length }
}

/** Puts the attribute at `start` into `kept` unless its name is there already; answers the index after it. */
function readAttribute(
  html: string,
  start: number,
  kept: Map<string, string> | null,
  keepsAll: boolean,
): number {
  let nameEnd = start + 1
  for (; nameEnd < html.length; nameEnd += 1) {
    const code = html.charCodeAt(nameEnd)
    if (code === EQUALS || endsName(code)) break
  }

  let end = afterSpaces(html, nameEnd)
  let from = end
  let to = end
  if (html.charCodeAt(end) === EQUALS) {
    from = afterSpaces(html, end + 1)
    const first = html.charCodeAt(from)
    if (first === DOUBLE_QUOTE || first === SINGLE_QUOTE) {
      to = html.indexOf(html.charAt(from), from + 1)
      if (to === -1) return html.length
      from += 1
      end = to + 1
    } else {
      to = from
      while (to < html.length && html.charCodeAt(to) !== CLOSE && !isHtmlSpace(html.charCodeAt(to))) to += 1
      end = to
    }
  }

  // Most names need not be read.
  const mayBeKept = keepsAll ? nameEnd - start <= LIMITS.attributeName : nameEnd - start === STYLE.length
  if (kept !== null && mayBeKept) {
    const name = html.slice(start, nameEnd).toLowerCase()
    if ((keepsAll || name === STYLE) && !kept.has(name)) kept.set(name, html.slice(from, to))
  }
  return end
}

/** The index after the next `mark`, or the end of the text. */
function indexAfter(html: string, mark: string, from: number): number {
  const at = html.indexOf(mark, from)
  return at === -1 ? html.length : at + mark.length
}

function afterSpaces(html: string, from: number): number {
  let at = from
  while (at < html.length && isHtmlSpace(html.charCodeAt(at))) at += 1
  return at
}

function endsName(code: number): boolean {
  return code === CLOSE || code === SLASH || isHtmlSpace(code)
}

function isHtmlSpace(code: number): boolean {
  return code === 0x20 || code === 0x0a || code === 0x09 || code === 0x0d || code === 0x0c
}

function isAsciiAlpha(code: number): boolean {
  return (code >= 0x61 && code <= 0x7a) || (code >= 0x41 && code <= 0x5a)
}
