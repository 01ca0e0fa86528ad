/**
 * Bytes that claim to be text: well-formed UTF-8 without control characters other than tab and line ends.
 * A leading byte-order mark is dropped.
 */
import { runSteps, type Steps } from '../tasks/steps'
import { ExtractionError } from './read-errors'

/** Smaller pieces would be moved by the garbage collector, many megabytes of them in one halt. */
const PIECE_BYTES = 512 * 1024
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/

/** Hands over the text piece by piece, and answers whether all of it was clean. */
export function* decodePieces(bytes: Uint8Array, take: (piece: string) => void): Steps<boolean> {
  const decoder = new TextDecoder('utf-8', { fatal: true })
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    if (start > 0) yield
    const end = start + PIECE_BYTES
    let piece: string
    try {
      piece = decoder.decode(bytes.subarray(start, end), { stream: end < bytes.length })
    } catch {
      return false
    }
    if (CONTROL.test(piece)) return false
    take(piece)
  }
  return true
}

/** Null for bytes that are no clean text. */
export function* decodeTextSteps(bytes: Uint8Array): Steps<string | null> {
  const pieces: string[] = []
  return (yield* decodePieces(bytes, (piece) => pieces.push(piece))) ? pieces.join('') : null
}

export function decodeText(bytes: Uint8Array): string | null {
  return runSteps(decodeTextSteps(bytes))
}

/** The text of a container's part, which fails the reading when it is not clean. */
export function* utf8Steps(bytes: Uint8Array): Steps<string> {
  const text = yield* decodeTextSteps(bytes)
  if (text === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return text
}

export function utf8(bytes: Uint8Array): string {
  return runSteps(utf8Steps(bytes))
}
