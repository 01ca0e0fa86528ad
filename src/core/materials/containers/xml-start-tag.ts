/** One start tag, parsed strictly: a tag with a stray character or an unquoted value is no tag. */
import type { Steps } from '../../tasks/steps'
import { find, matchAt } from './long-text'
import { decodeXml, MAX_ATTRIBUTES } from './xml-text'

export type XmlStartTag = {
  /** The name as written, with its prefix. */
  readonly qname: string
  readonly prefix: string
  readonly local: string
  /** Decoded values by the name as written. */
  readonly attributes: ReadonlyMap<string, string>
  readonly selfClosing: boolean
  readonly start: number
  /** Just after the ">". */
  readonly end: number
  /** The raw text up to the end tag, when it was asked for and the tag is not self-closing. */
  readonly inner?: string
}

type XmlRoot = XmlStartTag & { readonly namespace: string }

const NAME = /<[\w:.-]+/y
/** The closing ">", a "/", or an attribute with or without a value. */
const TAG_ITEM = /\s*(?:([>/])|([\w:.-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'))?)/y
const ITEMS_PER_STEP = 16

export function* parseStartTag(xml: string, start: number): Steps<XmlStartTag | undefined> {
  const opening = matchAt(xml, NAME, start)?.[0]
  if (!opening) return undefined
  const attributes = new Map<string, string>()
  let selfClosing = false
  let end = start + opening.length
  for (let count = 1; xml[end] !== '>'; count++) {
    const item = matchAt(xml, TAG_ITEM, end)
    if (!item) return undefined
    const [whole, mark, name, doubleQuoted, singleQuoted] = item
    end += mark === '>' ? whole.length - 1 : whole.length
    if (mark === '/') selfClosing = true
    if (name && attributes.size < MAX_ATTRIBUTES) {
      const value = doubleQuoted ?? singleQuoted ?? ''
      attributes.set(name, value.includes('&') ? yield* decodeXml(value) : value)
    }
    if (count % ITEMS_PER_STEP === 0) yield
  }
  const qname = opening.slice(1)
  const colon = qname.indexOf(':')
  const prefix = qname.slice(0, Math.max(colon, 0))
  return { qname, prefix, local: qname.slice(colon + 1), attributes, selfClosing, start, end: end + 1 }
}

/** The first element, with the namespace that it declares for its own prefix. */
export function* rootElement(xml: string): Steps<XmlRoot | undefined> {
  const start = yield* endOfProlog(xml)
  const root = start === undefined ? undefined : yield* parseStartTag(xml, start)
  if (!root) return undefined
  return { ...root, namespace: root.attributes.get(root.prefix ? `xmlns:${root.prefix}` : 'xmlns') ?? '' }
}

/** Passes white space (a byte order mark is some), processing instructions and comments. */
function* endOfProlog(xml: string): Steps<number | undefined> {
  for (let at: number | undefined = 0; at !== undefined; yield) {
    const start: number | undefined = (yield* find(xml, /\S/, at))?.start
    if (start === undefined) break
    if (xml.startsWith('<?', start)) at = (yield* find(xml, /\?>/, start + 2))?.end
    else if (xml.startsWith('<!--', start)) at = (yield* find(xml, /-->/, start + 4))?.end
    else return start
  }
  return undefined
}
