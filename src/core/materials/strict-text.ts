/**
 * Bytes that claim to be text: well-formed, in UTF-8 unless told otherwise, and without control characters other than tab and line ends.
 * A leading byte-order mark is dropped.
 */
import type { Steps } from '../tasks/steps'
import { xmlCharset } from './containers/xml-text'
import { ExtractionError } from './read-errors'

/** Smaller pieces would be moved by the garbage collector, many megabytes of them in one halt. */
const PIECE_BYTES = 512 * 1024
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/

/** A decoder for the pieces of one text. It gives null for a piece that is not clean. */
export function strictDecoder(charset = 'utf-8'): (bytes: Uint8Array, isLast: boolean) => string | null {
  const decoder = new TextDecoder(charset, { fatal: true })
  return (bytes, isLast) => {
    try {
      const piece = decoder.decode(bytes, { stream: !isLast })
      return CONTROL.test(piece) ? null : piece
    } catch {
      return null
    }
  }
}

/** Null for bytes that are no clean text. */
export function* decodeTextSteps(bytes: Uint8Array, charset?: string): Steps<string | null> {
  const decode = strictDecoder(charset)
  const pieces: string[] = []
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    if (start > 0) yield
    const end = start + PIECE_BYTES
    const piece = decode(bytes.subarray(start, end), end >= bytes.length)
    if (piece === null) return null
    pieces.push(piece)
  }
  return pieces.join('')
}

/** The text of a container's part, which fails the reading when it is not clean. */
export function* strictPartSteps(bytes: Uint8Array): Steps<string> {
  const text = yield* decodeTextSteps(bytes, xmlCharset(bytes))
  if (text === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return text
}
