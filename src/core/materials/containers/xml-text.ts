/** What both XML readers share. No DTD is ever read, so only the predefined entities and references expand. */
import { StringDecoder } from 'node:string_decoder'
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

/** A member of a container as UTF-8; ill-formed sequences become replacement characters. */
export async function partText(archive: ZipArchive, name: string, maxBytes?: number): Promise<string> {
  return runInSlices(lenientUtf8(await archive.read(name, maxBytes)))
}

export function* lenientUtf8(bytes: Uint8Array): Steps<string> {
  const decoder = new StringDecoder('utf8')
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += DECODED_BYTES_PER_STEP) {
    pieces.push(decoder.write(bytes.subarray(at, at + DECODED_BYTES_PER_STEP)))
    yield
  }
  return [...pieces, decoder.end()].join('')
}
