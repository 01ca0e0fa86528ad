/**
 * Makes an error's message fit to be shown. It can hold whatever the failing code held: addresses with
 * credentials, keys, tokens, paths in the user's home folder.
 */
import { isRecord } from '../../shared/basics/is-record'
import { parseUrl } from '../../shared/basics/parse-url'

const MAX_DETAIL_BYTES = 8 * 1024
const ELLIPSIS = '…'
const REDACTED = '[redacted]'

// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's colours begin with the escape character
const ANSI_COLOR = /\u001b\[[\d;]*m/g
const ONE_ADDRESS = /^[a-z][a-z\d+.-]*:\/\/\S*$/i
/** The bound on the scheme keeps a long dotted word from costing quadratic time. */
const URL_PATTERN = /\b[a-z][a-z\d+.-]{0,255}:\/\/[^\s<>"'`\\]+/gi
/** An unclosed string is taken too, or each escaped quote in it would start another search. */
const JSON_STRING = /"(?:[^"\\]|\\.)*"?/gs
const BEARER = /(bearer\s+)\S+/gi
const HOME_PATH = /\/(?:Users|home)\/[^\s"'<>]+/g

const SECRET_NAMES = 'api[_-]?key|access[_-]?token|refresh[_-]?token|token|password|secret|authorization'
const SECRET_KEY = new RegExp(`^(?:${SECRET_NAMES})$`, 'i')
const SEPARATOR = String.raw`["']?\s*[=:]\s*`
const VALUE = String.raw`(?:"(?:[^"\\]|\\.)*"|'[^']*'|[^\s,;}]+)`
const SECRET_FIELD = new RegExp(`((?:${SECRET_NAMES})${SEPARATOR})${VALUE}`, 'gi')
/** In "Authorization: Basic abc" the secret is the word after the scheme's name, which is redacted by then. */
const AFTER_SCHEME = new RegExp(
  String.raw`(authorization${SEPARATOR}\[redacted\])[ \t]+(?!(?:${SECRET_NAMES})${SEPARATOR}\[redacted)${VALUE}`,
  'gi',
)

export function diagnosticText(message: string): string {
  return truncateDiagnostic(sanitizeText(message.replace(ANSI_COLOR, '')))
}

export function sanitizeText(text: string): string {
  const address = ONE_ADDRESS.test(text) ? parseToolTarget(text) : undefined
  return address?.hidden ? address.safeAddress : (sanitizeJsonText(text) ?? sanitizeProse(text))
}

export function sanitizeJson(value: unknown): unknown {
  if (typeof value === 'string') return sanitizeText(value)
  if (Array.isArray(value)) return value.map(sanitizeJson)
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      SECRET_KEY.test(key) ? REDACTED : sanitizeJson(member),
    ]),
  )
}

export function sanitizeProse(text: string): string {
  return text
    .replace(JSON_STRING, (literal) => sanitizeJsonText(literal) ?? literal)
    .replace(URL_PATTERN, sanitizeAddress)
    .replace(BEARER, `$1${REDACTED}`)
    .replace(SECRET_FIELD, `$1${REDACTED}`)
    .replace(AFTER_SCHEME, `$1 ${REDACTED}`)
    .replace(HOME_PATH, '[path]')
}

export function truncateDiagnostic(text: string): string {
  const encoder = new TextEncoder()
  if (encoder.encode(text).length <= MAX_DETAIL_BYTES) return text
  const room = new Uint8Array(MAX_DETAIL_BYTES - encoder.encode(ELLIPSIS).length)
  return text.slice(0, encoder.encodeInto(text, room).read) + ELLIPSIS
}

/** Undefined for a text that is no JSON. One with nothing to hide keeps its own spacing. */
function sanitizeJsonText(text: string): string | undefined {
  try {
    const parsed: unknown = JSON.parse(text)
    const sanitized = sanitizeJson(parsed)
    return JSON.stringify(sanitized) === JSON.stringify(parsed) ? text : JSON.stringify(sanitized, null, 2)
  } catch {
    return undefined
  }
}

function sanitizeAddress(text: string): string {
  const address = parseToolTarget(text)
  if (address === undefined) return '[link]'
  return address.hidden ? address.safeAddress : text
}

/** The address without credentials, query and fragment, and whether there was anything to leave out. */
function parseToolTarget(
  text: string,
): { readonly safeAddress: string; readonly hidden: boolean } | undefined {
  const url = parseUrl(text)
  if (url === null) return undefined
  if (url.host === '') return { safeAddress: url.protocol, hidden: true }
  const hasCredentials = url.username !== '' || url.password !== '' || /^[^:]*:\/\/[^/?#]*@/.test(text)
  return {
    safeAddress: `${url.protocol}//${url.host}${url.pathname}`,
    hidden: hasCredentials || /[?#]/.test(text),
  }
}
