/** What both XML readers share. No DTD is ever read, so only the predefined entities and references expand. */
import { runInSlices, type Steps } from '../../tasks/steps'
import { find, mapPieces } from './long-text'
import type { ZipArchive } from './zip'

export class XmlSafetyError extends Error {
  override readonly name = 'XmlSafetyError'

  constructor(what: string) {
    super(`${what}: DOCTYPE/ENTITY not allowed`)
  }
}

export class XmlDeadlineError extends Error {
  override readonly name = 'XmlDeadlineError'

  constructor() {
    super('xml_scan_deadline')
  }
}

/** Further attributes of one tag are passed over: a map of millions cannot grow without a long halt. */
export const MAX_ATTRIBUTES = 10_000

const REFERENCE = /&(?:amp|lt|gt|quot|apos|#(\d+)|#x([\dA-Fa-f]+));/g
const PREDEFINED: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&apos;': "'",
}
const MAX_CODE_POINT = 0x10ffff
const DECODED_BYTES_PER_STEP = 262_144

export function* decodeXml(text: string): Steps<string> {
  if (!text.includes('&')) return text
  yield
  const pieces = yield* mapPieces(text, /&/, (piece) => piece.replace(REFERENCE, decodeReference))
  return pieces.join('')
}

function decodeReference(reference: string, decimal?: string, hexadecimal?: string): string {
  const predefined = PREDEFINED[reference]
  if (predefined) return predefined
  const codePoint = Number(decimal ?? `0x${hexadecimal}`)
  return codePoint <= MAX_CODE_POINT ? String.fromCodePoint(codePoint) : reference
}

export function* assertNoDoctype(xml: string, what: string): Steps<void> {
  if (yield* find(xml, /<!(?:DOCTYPE|ENTITY)/i)) throw new XmlSafetyError(what)
}

/** XML may be in UTF-16 too, which its first sign shows where no byte-order mark does. */
export function xmlCharset([first, second]: Uint8Array): 'utf-8' | 'utf-16le' | 'utf-16be' {
  if ((first === 0xff && second === 0xfe) || (first === 0x3c && second === 0)) return 'utf-16le'
  if ((first === 0xfe && second === 0xff) || (first === 0 && second === 0x3c)) return 'utf-16be'
  return 'utf-8'
}

/** A member of a container as text; ill-formed sequences become replacement characters. */
export async function partText(archive: ZipArchive, name: string, maxBytes?: number): Promise<string> {
  const bytes = await archive.read(name, maxBytes)
  return runInSlices(lenientText(bytes, xmlCharset(bytes)))
}

export function* lenientText(bytes: Uint8Array, charset = 'utf-8'): Steps<string> {
  const decoder = new TextDecoder(charset, { ignoreBOM: true })
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += DECODED_BYTES_PER_STEP) {
    pieces.push(decoder.decode(bytes.subarray(at, at + DECODED_BYTES_PER_STEP), { stream: true }))
    yield
  }
  return [...pieces, decoder.decode()].join('')
}
