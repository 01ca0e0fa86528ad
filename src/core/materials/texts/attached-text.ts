/** The characters of an attached text file, whatever it is encoded in, and what its reader should know of them. */
import { stripVTControlCharacters } from 'node:util'
import { decoderFor } from '../../html/charset'
import { ownTurn, runInSlices, type Steps } from '../../tasks/steps'
import { type EncodingGuess, encodingOf, type TextEncoding } from './text-encoding'

/**
 * Pieces of less than 128 KB in memory would be moved by the garbage collector, many megabytes of them in one halt.
 * Larger ones than these hold the event loop for longer than their size tells.
 */
const PIECE_BYTES = 256 * 1024
/** Terminals and printers take these in a text: colours, page breaks, overstrikes and the end mark of old systems. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const TEXT_CONTROL = /[\x07\x08\x0b\x0c\x0e\x0f\x1a\x1b]/
const ANY_TEXT_CONTROL = new RegExp(TEXT_CONTROL, 'g')
/** Bold letters are printed twice in one place, and underlined ones over a "_". Progress goes back over other signs. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: terminals go back a place with one
const OVERSTRUCK = /_\x08(?!\x08)|(.)\x08(?=\1)/gu
// biome-ignore lint/suspicious/noControlCharactersInRegex: no text holds these
const BINARY = /[\0-\x06\x10-\x19\x1c-\x1f\x7f]/

/** Hands over the text piece by piece. Resolves to the limitations of the reading, or to null for what is no text. */
export async function decodeAttachedText(
  bytes: Buffer,
  guess: EncodingGuess,
  take: (piece: string) => void,
): Promise<readonly string[] | null> {
  const encoding = await encodingOf(bytes, guess)
  if (encoding === null) return null
  // Looking through many megabytes has used up this one.
  await ownTurn()
  return await runInSlices(decode(bytes, encoding, take))
}

/** The whole text at once, for what cannot be read in pieces. */
export async function attachedText(
  bytes: Buffer,
  guess: EncodingGuess,
): Promise<{ readonly text: string; readonly notes: readonly string[] } | null> {
  const pieces: string[] = []
  const notes = await decodeAttachedText(bytes, guess, (piece) => pieces.push(piece))
  return notes && { text: pieces.join(''), notes }
}

function* decode(
  bytes: Buffer,
  { charset, guessed }: TextEncoding,
  take: (piece: string) => void,
): Steps<readonly string[] | null> {
  const decoder = decoderFor(charset)
  let damaged = 0
  for (let start = 0, end = 0; start < bytes.length; start = end) {
    if (start > 0) yield
    end = pieceEnd(bytes, start)
    const written = decoder.write(bytes.subarray(start, end))
    const piece = end < bytes.length ? written : written + (decoder.end() ?? '')
    if (BINARY.test(piece)) return null
    damaged += piece.split('\ufffd').length - 1
    take(TEXT_CONTROL.test(piece) ? withoutControls(piece) : piece)
  }
  return [
    ...(guessed ? [`The file does not say how its text is encoded; it was read as ${nameOf(charset)}.`] : []),
    ...(damaged > 0 ? [`${damaged} damaged character(s) stand as "\ufffd".`] : []),
  ]
}

/** A colour or an overstruck letter would not be known again in two parts, so a piece ends with a line. */
function pieceEnd(bytes: Buffer, start: number): number {
  const end = start + PIECE_BYTES
  if (end >= bytes.length) return bytes.length
  const length = bytes.subarray(start, end).lastIndexOf('\n') + 1
  return length > PIECE_BYTES / 2 ? start + length : end
}

function withoutControls(text: string): string {
  return stripVTControlCharacters(text).replace(OVERSTRUCK, '').replace(ANY_TEXT_CONTROL, '')
}

function nameOf(charset: string): string {
  return charset === 'macintosh' ? 'Mac Roman' : charset.toUpperCase().replace('WINDOWS', 'Windows')
}
