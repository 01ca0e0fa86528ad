/** From the bytes of a page to its characters: which encoding it has, and whether it is markup at all. */
import iconv from 'iconv-lite'
import { runSteps, type Steps } from '../tasks/steps'
import { scanTags } from './tag-scanner'

const LIMITS = Object.freeze({ declarationBytes: 4096, sniffChars: 2048, sliceBytes: 65_536 })

/** Old files are in these. No page may name them: the web's standard lacks them, and so does the platform's decoder. */
const OF_DOS = ['cp850', 'cp852']
/**
 * The platform's decoder gives control characters for the curly quotes and the euro sign of the first, and lacks
 * most syllables of the second.
 */
const DECODED_BY_LIBRARY = new Set(['windows-1252', 'euc-kr', ...OF_DOS])

const BYTE_ORDER_MARKS = [
  ['\xef\xbb\xbf', 'utf-8'],
  ['\xff\xfe', 'utf-16le'],
  ['\xfe\xff', 'utf-16be'],
] as const

/** The charset parameter of a content type, in lower case. */
export function charsetParameter(value: string): string | null {
  return /charset\s*=\s*["']?([\w.:-]+)/.exec(value.toLowerCase())?.[1] ?? null
}

/** The standard name of the encoding that a label stands for; null when none that can be decoded does. */
export function supportedCharset(label: string | null | undefined): string | null {
  if (!label) return null
  try {
    return new TextDecoder(label).encoding
  } catch {
    return null
  }
}

/** As `supportedCharset`, for files. */
export function fileCharset(label: string | null): string | null {
  return label !== null && OF_DOS.includes(label) ? label : supportedCharset(label)
}

/** The encoding that a byte order mark proves. */
export function markedCharset(head: Uint8Array): string | null {
  const start = String.fromCharCode(...head.subarray(0, 3))
  return BYTE_ORDER_MARKS.find(([mark]) => start.startsWith(mark))?.[1] ?? null
}

/** What a byte order mark says, else the header, else the page's own declaration; null when none does. */
export function statedCharset(contentType: string | null | undefined, head: Uint8Array): string | null {
  return markedCharset(head) ?? supportedCharset(charsetParameter(contentType ?? '')) ?? declaredCharset(head)
}

/** `statedCharset`, or UTF-8 where nothing is stated. */
export function detectCharset(contentType: string | null | undefined, head: Uint8Array): string {
  return statedCharset(contentType, head) ?? 'utf-8'
}

function declaredCharset(head: Uint8Array): string | null {
  let label: string | null = null
  scanTags(String.fromCharCode(...head.subarray(0, LIMITS.declarationBytes)), ({ name, attributes }) => {
    if (name !== 'meta') return false
    label = attributes.get('charset')?.trim() || charsetParameter(attributes.get('content') ?? '')
    return label !== null
  })
  const charset = supportedCharset(label)
  // A declaration that could be read byte by byte does not stand in UTF-16, whatever it says.
  return charset?.startsWith('utf-16') ? null : charset
}

/** Malformed bytes become U+FFFD. `charset` is a name that `supportedCharset` or `fileCharset` gave. */
export function decodeText(bytes: Uint8Array, charset: string): string {
  return runSteps(decodeTextSteps(bytes, charset))
}

export function* decodeTextSteps(bytes: Uint8Array, charset: string): Steps<string> {
  const decoder = decoderFor(charset)
  const parts: string[] = []
  for (let at = 0; at < bytes.length; at += LIMITS.sliceBytes) {
    parts.push(decoder.write(Buffer.from(bytes.subarray(at, at + LIMITS.sliceBytes))))
    yield
  }
  parts.push(decoder.end() ?? '')
  const text = parts.join('')
  return text.startsWith('\ufeff') ? text.slice(1) : text
}

export function decoderFor(charset: string): { write(bytes: Buffer): string; end(): string | undefined } {
  if (DECODED_BY_LIBRARY.has(charset) && iconv.encodingExists(charset)) return iconv.getDecoder(charset)
  // The encoding standard reads GBK with the decoder of its superset; the platform does not.
  const decoder = new TextDecoder(charset === 'gbk' ? 'gb18030' : charset)
  return { write: (bytes) => decoder.decode(bytes, { stream: true }), end: () => decoder.decode() }
}

const HTML_OPENING = /^\s*<(?:!--|(?:html|head|body)[ \t\n\f\r>]|!doctype\s+html|\?xml[^>]*>\s*<html)/
const COMMON_TAG = /<(?:div|p|a|span|title|meta|script)\b/

/** For a text that came without a type. */
export function looksLikeHtml(sample: string): boolean {
  const start = sample.slice(0, LIMITS.sniffChars).toLowerCase()
  return HTML_OPENING.test(start) || COMMON_TAG.test(start.slice(0, start.lastIndexOf('>') + 1))
}
