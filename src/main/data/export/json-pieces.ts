/**
 * A question's compact JSON, in pieces that are each made and written within one short turn of the event loop.
 * Only the texts of materials are large enough to need it: millions of characters each.
 */
import { isRecord } from '../../../shared/basics/is-record'

type Fields = Readonly<Record<string, unknown>>

const PIECE_CHARS = 131_072

/** Joined, the pieces are what `JSON.stringify` gives. No field may be undefined. */
export function* jsonPieces(record: Fields): Generator<string> {
  let piece = ''
  for (const part of recordParts(record)) {
    piece += part
    if (piece.length < PIECE_CHARS) continue
    yield piece
    piece = ''
  }
  yield piece
}

function* recordParts(record: Fields): Generator<string> {
  yield '{'
  for (const [index, [key, value]] of Object.entries(record).entries()) {
    yield `${index === 0 ? '' : ','}${JSON.stringify(key)}:`
    if (key === 'materials' && Array.isArray(value)) yield* materialsParts(value)
    else if (typeof value === 'string') yield* textParts(value)
    else yield JSON.stringify(value)
  }
  yield '}'
}

function* materialsParts(materials: readonly unknown[]): Generator<string> {
  yield '['
  for (const [index, material] of materials.entries()) {
    if (index > 0) yield ','
    yield* isRecord(material) ? recordParts(material) : [JSON.stringify(material)]
  }
  yield ']'
}

function* textParts(text: string): Generator<string> {
  yield '"'
  for (let start = 0; start < text.length; ) {
    const cut = start + PIECE_CHARS
    // The halves of a character that is cut in two would each be written as an escape.
    const end = (text.codePointAt(cut - 1) ?? 0) > 0xffff ? cut + 1 : cut
    yield JSON.stringify(text.slice(start, end)).slice(1, -1)
    start = end
  }
  yield '"'
}
