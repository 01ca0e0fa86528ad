/** What a reader makes of one file, and the block that ends its text and tells what was left out. */
import { sumOf } from '../../shared/basics/sum-of'

/** A picture inside a document. The bytes are PNG or JPEG. */
export type DocumentPicture = { readonly label: string; readonly png: Uint8Array }

export type MaterialReading = {
  /** May be empty when the file holds only pictures. */
  readonly text: string
  /** What follows `text` in a long one: joining millions of characters would hold the event loop. */
  readonly further?: readonly string[]
  /** The reader that made it; empty for a plain text file. */
  readonly tool: string
  readonly limitations?: readonly string[]
  readonly partial?: boolean
  /** Of a partial one, whether another reading would lack the same: the file is too long or holds what is never read. */
  readonly sameNextTime?: boolean
  /** In an archive: scans with a printed line are unread, since other members still needed the time. */
  readonly scansWait?: boolean
  /** The picture of a material that is one: PNG or JPEG bytes. */
  readonly image?: Uint8Array
  /** In the document's order; beside an `image`, its parts. */
  readonly pictures?: readonly DocumentPicture[]
  /** Code points before the text was cut; only on one that was, of a file that was read to its end. */
  readonly sourceChars?: number
  /** Other files that it holds too, such as a page's pictures. Once their state has changed, it is out of date. */
  readonly otherFiles?: { readonly paths: readonly string[]; readonly state: string }
}

/**
 * `format` is the lower-case extension, `deadline` a time in ms since the epoch. Rejects with an
 * `ExtractionError` or a `ChatReadRefusal`.
 */
export type DocumentReader = (bytes: Buffer, format: string, deadline: number) => Promise<MaterialReading>

export type ReaderOptions = {
  /** False where no picture of a page would be kept, as inside an archive. */
  readonly pictures?: boolean
  /** Other members of the archive still need the time. */
  readonly othersFollow?: boolean
}

type ReadText = Pick<MaterialReading, 'text' | 'further'>

export function textPieces({ text, further = [] }: ReadText): readonly string[] {
  return [text, ...further]
}

/** In UTF-16 units. */
export function textLength(reading: ReadText): number {
  return sumOf(textPieces(reading), (piece) => piece.length)
}

/** Of the text that stands in the file, without the block that the program ends it with. */
export function writtenLength(reading: ReadText): number {
  const last = textPieces(reading).at(-1) ?? ''
  return textLength(reading) - last.length + bodyOf({ text: last }).length
}

export function hasText(reading: ReadText): boolean {
  return textPieces(reading).some((piece) => /\S/.test(piece))
}

const BLOCK_HEAD = '\n\nEXTRACTION LIMITATIONS'

export function withLimitations(body: string, limitations: readonly string[]): string {
  return [body + BLOCK_HEAD, ...limitations].join('\n')
}

/** Stands for the text of a file that has only pictures. */
export const NOTHING_RECOGNISED = 'no readable text was recognized'

/** Whether it holds pictures, in which a seat may read what the recognised text lacks. The notes on all of them speak of OCR. */
export function isRecognised(text: string): boolean {
  return text.includes(NOTHING_RECOGNISED) || /\bOCR\b/.test(text.slice(bodyOf({ text }).length))
}

/** The text before its last block of limitations; all of it when it has none. */
export function bodyOf({ text }: Pick<MaterialReading, 'text'>): string {
  const block = text.lastIndexOf(`${BLOCK_HEAD}\n`)
  return block === -1 ? text : text.slice(0, block)
}
