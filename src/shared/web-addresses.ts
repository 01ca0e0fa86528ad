/** Web addresses in text, and the one form in which two of them are compared. */
import { addressEnd } from './address-end'
import { parseUrl } from './basics/parse-url'

/** More than any server takes. The time to parse a host name grows with the square of its length. */
const ADDRESS_MAX_CHARS = 16_384

/**
 * A part of a host's name, as people write it. Chinese and Japanese go on right behind an address, so their characters are
 * of the name only where they fill the part.
 */
const HOST_PART = String.raw`(?:[\w\-\p{M}\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}]+|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+)\.`
/** Letters beyond ASCII are of the host only before a dot and more ASCII; cut at one, the address would be another's. */
const UP_TO_HOST = new RegExp(
  String.raw`https?:\/\/(?:(?:${HOST_PART})+(?=[A-Za-z0-9]))?(?:[A-Za-z0-9\-._~:!$&*+,;=%@]+|(?=[\/?#]))`,
  'gu',
)

type AddressPart = { readonly text: string } | { readonly address: string }

/** The web addresses written in a text, in order, repeats included. */
export function extractUrls(text: string): string[] {
  return [...splitAddresses(text)].flatMap((part) => ('address' in part ? part.address : []))
}

/** The addresses in a text and what stands between them, one by one. */
export function* splitAddresses(text: string): Generator<AddressPart> {
  let end = 0
  for (const { 0: upToHost, index } of text.matchAll(UP_TO_HOST)) {
    // An address may hold another one.
    if (index < end) continue
    if (index > end) yield { text: text.slice(end, index) }
    end = addressEnd(text, index + upToHost.length)
    yield { address: text.slice(index, end) }
  }
  if (end < text.length) yield { text: text.slice(end) }
}

/**
 * The source of a pattern for a character of a Markdown link's target, or for brackets in it with all they hold. Of a text that
 * is still being written, `end` can match the end too.
 */
export function inLinkTarget(end = String.raw`\)`): string {
  return String.raw`(?:[^\s()]|\((?:[^\s()]|\([^\s()]*${end})*${end})`
}

/** The address without its fragment, as the URL standard writes it; null for anything but http and https. */
export function normalizeUrl(address: string): string | null {
  if (address.length > ADDRESS_MAX_CHARS) return null
  const url = parseUrl(address.trim())
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return null
  url.hash = ''
  return url.href
}

/** The names of this machine, as `URL.hostname` gives them. */
export const LOOPBACK_HOSTS: readonly string[] = ['127.0.0.1', 'localhost', '[::1]']

/** Captures the name and the target. Global, like `BARE_URL`: for `matchAll` and `replace`, not for `test`. */
export const ENTITY_LINK = new RegExp(
  String.raw`\[([^[\]\n]{1,200})\]\(\s*(S[1-9]\d{0,3}|https?:\/\/${inLinkTarget()}{1,2048})\s*\)`,
  'g',
)

/** A bare address, maybe with the words behind it: `trimBareUrl` parts the two. */
export const BARE_URL = /https?:\/\/[^\s<>"，。；、！？）】」]{1,2048}/g

const BEGINS_ADDRESS = /https?:\/\/|(?<!\/\/)\bwww\\?\.(?=[\p{L}\p{N}])/giu
const MAILBOX = /[\w.+\p{Script=Latin}-]{1,64}@(?:[\w\p{Script=Latin}-]{1,63}\.){1,9}[a-z]{2,63}/giu

/** A sign as a character reference, or behind a backslash. The window reads it as the sign itself. */
const HIDDEN_SIGN = /&(?:#(?:x([\da-f]{1,6})|(\d{1,7}))|(colon|sol|period|commat));|\\(?=[:/@])/gi
const NAMED_SIGNS: Readonly<Record<string, string>> = { colon: ':', sol: '/', period: '.', commat: '@' }

/** With those signs plain that an address is made of. */
function withPlainSigns(text: string): string {
  return text.replace(HIDDEN_SIGN, (written, hex?: string, decimal?: string, name?: string) => {
    if (written === '\\') return ''
    if (name !== undefined) return NAMED_SIGNS[name.toLowerCase()] ?? written
    const code = Number.parseInt(hex ?? decimal ?? '', hex === undefined ? 10 : 16)
    const sign = code < 128 ? String.fromCharCode(code) : ''
    return /[\w:/.@-]/.test(sign) ? sign : written
  })
}

/** Of each link its name, and the cite of a source. */
export function withoutLinks(text: string): string {
  return text.replace(ENTITY_LINK, (_, name: string, target: string) =>
    target.startsWith('S') ? `${name} [${target}]` : name,
  )
}

/** Several sources in one cite, as in "[S1, S2]". */
const CITE_LIST = /\[S\d{1,4}(?:[,;、\s]+S\d{1,4})+\]/g

/** As an address stands behind what it bears out. */
const CITE_IN_BRACKETS = /[(（]\s*(\[S\d{1,4}\])\s*[)）]/g

/**
 * The text with the cite of a source, such as "[S1]", for each address of one, and for its bare id. A page that a seat has
 * found itself had no id yet when the seat wrote of it.
 */
export function withSourceCites(text: string, idOf: (name: string) => string | null | undefined): string {
  const single = text.replace(CITE_LIST, (list) => list.replace(/[,;、\s]+/g, ']['))
  const linked = single.replace(ENTITY_LINK, (link, name: string, target: string) => {
    const id = idOf(target)
    return id ? `${name} [${id}]` : link
  })
  const parts = [...splitAddresses(linked)].map((part) => {
    if ('text' in part) return part.text.replace(/(?<!\[)\bS\d{1,4}\b/g, (id) => (idOf(id) ? `[${id}]` : id))
    const id = idOf(part.address)
    return id ? `[${id}]` : part.address
  })
  return parts.join('').replace(CITE_IN_BRACKETS, '$1')
}

/**
 * The text with "[…]" for each address of a page or a mailbox, which may be a trap. Of a link its name stays, and the cite
 * of a source.
 */
export function withoutAddresses(text: string): string {
  const plain = withPlainSigns(text)
  const written = withoutLinks(plain).replace(MAILBOX, '[…]').replace(BEGINS_ADDRESS, 'https://')
  const parts = [...splitAddresses(written)].map((part) => ('address' in part ? '[…]' : part.text))
  const hidden = parts.join('').replace(BARE_URL, '[…]')
  // Where there is none, a backslash belongs to a command.
  return hidden === plain ? text : hidden
}
