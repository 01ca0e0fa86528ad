/** A reading is never refused for its length: it is cut to what a question keeps, and says so. */
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import { runInSlices, type Steps } from '../../tasks/steps'
import { type MaterialReading, withLimitations } from '../material-reading'
import { decodeAttachedText } from '../texts/attached-text'
import type { EncodingGuess } from '../texts/text-encoding'

const { maxSnapshotChars } = CHAT_MATERIAL_LIMITS
const UNITS_PER_STEP = 256 * 1024
const SECOND_HALF = /[\udc00-\udfff]/

export async function capped(reading: MaterialReading): Promise<MaterialReading> {
  const { text, sourceChars } = reading
  if (text.length <= maxSnapshotChars) return reading
  const chars = sourceChars ?? (await runInSlices(codePointSteps(text)))
  return await runInSlices(cut(reading, text.length, chars))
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
  const text = kept.join('')
  const limitations = notes.length > 0 ? { limitations: notes } : {}
  if (units > maxSnapshotChars)
    return await runInSlices(cut({ text, tool: '', ...limitations }, units, chars))
  const isBlank = notes.length === 0 || text.trim() === ''
  return { text: isBlank ? text : withLimitations(text, notes), tool: '', ...limitations }
}

function* cut(reading: MaterialReading, sourceUnits: number, sourceChars: number): Steps<MaterialReading> {
  const limitations = [
    ...(reading.limitations ?? []),
    `Truncated: the reading is at least ${sourceUnits} characters; only the first ${maxSnapshotChars} were kept.`,
  ]
  // The kept part is copied, which is work enough for one slice.
  yield
  const text = withLimitations(reading.text.slice(0, maxSnapshotChars), limitations)
  return { ...reading, text, limitations, partial: true, sourceChars }
}

export function* codePointSteps(text: string): Steps<number> {
  let count = 0
  for (let from = 0; from < text.length; from += UNITS_PER_STEP) {
    yield
    count += codePoints(text.slice(from, from + UNITS_PER_STEP))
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
