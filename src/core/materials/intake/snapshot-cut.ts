/** A reading is never refused for its length: it is cut to what a question keeps, and says so. */
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import { runInSlices, type Steps } from '../../tasks/steps'
import { hasText, type MaterialReading, textLength, textPieces, withLimitations } from '../material-reading'
import { decodeAttachedText } from '../texts/attached-text'
import type { EncodingGuess } from '../texts/text-encoding'

const { maxSnapshotChars } = CHAT_MATERIAL_LIMITS
const UNITS_PER_STEP = 256 * 1024
const SECOND_HALF = /[\udc00-\udfff]/

export async function capped(reading: MaterialReading): Promise<MaterialReading> {
  const { sourceChars } = reading
  const units = textLength(reading)
  if (units <= maxSnapshotChars) return reading
  return cut(reading, units, sourceChars ?? (await runInSlices(codePointSteps(textPieces(reading)))))
}

/** The reading of a text file, of which what lies past the cut is only checked and counted; null for no text. */
export async function plainTextReading(bytes: Buffer, guess: EncodingGuess): Promise<MaterialReading | null> {
  const kept: string[] = []
  let units = 0
  let chars = 0
  const notes = await decodeAttachedText(bytes, guess, (piece) => {
    if (units < maxSnapshotChars) kept.push(piece)
    units += piece.length
    chars += codePoints(piece)
  })
  if (notes === null) return null
  const [text = '', ...further] = kept
  const reading = {
    text,
    tool: '',
    ...(further.length > 0 && { further }),
    ...(notes.length > 0 && { limitations: notes }),
  }
  if (units > maxSnapshotChars) return cut(reading, units, chars)
  if (notes.length === 0 || !hasText(reading)) return reading
  return further.length > 0
    ? { ...reading, further: [...further, withLimitations('', notes)] }
    : { ...reading, text: withLimitations(text, notes) }
}

function cut(reading: MaterialReading, sourceUnits: number, sourceChars: number): MaterialReading {
  const limitations = [
    ...(reading.limitations ?? []),
    `Truncated: the reading is at least ${sourceUnits} characters; only the first ${maxSnapshotChars} were kept.`,
  ]
  const kept: string[] = []
  let room = maxSnapshotChars
  for (const piece of textPieces(reading)) {
    if (room > 0) kept.push(piece.slice(0, room))
    room -= piece.length
  }
  const [text = '', ...further] = [...kept, withLimitations('', limitations)]
  // Of a file that its reader left before the end, nobody knows the length.
  const ofWhole = !reading.partial && { sourceChars, sameNextTime: true }
  return { ...reading, text, further, limitations, partial: true, ...ofWhole }
}

export function* codePointSteps(pieces: readonly string[]): Steps<number> {
  let count = 0
  for (const piece of pieces) {
    for (let from = 0; from < piece.length; from += UNITS_PER_STEP) {
      yield
      count += codePoints(piece.slice(from, from + UNITS_PER_STEP))
    }
  }
  return count
}

/** Counts all but the second halves of surrogate pairs, so the counts of a text's pieces add up. */
export function codePoints(text: string): number {
  if (!SECOND_HALF.test(text)) return text.length
  let count = 0
  for (let index = 0; index < text.length; index += 1) {
    if ((text.charCodeAt(index) & 0xfc00) !== 0xdc00) count += 1
  }
  return count
}
