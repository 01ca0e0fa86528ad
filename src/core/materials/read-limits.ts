/** The bounds within which attached files are read. */
import { CHAT_MATERIAL_LIMITS } from '../../shared/material-limits'

export const CHAT_READ_LIMITS = Object.freeze({
  fileMs: 60_000,
  batchMs: 300_000,
  /** Files that are read at the same time. */
  concurrency: 3,
})

export const EXTRACTION_LIMITS = Object.freeze({
  /** The longest run of an extractor, and the time of a reader whose caller names no deadline. */
  fileMs: 10_000,
  outputBytes: 256 * 1024,
  readBytes: 8 * 1024 * 1024,
  inputBytes: 10 * 1024 * 1024,
  zipEntries: 1_000,
  zipBytes: 64 * 1024 * 1024,
  /** Unpacked to packed size of one entry. */
  zipRatio: 100,
  pdfPages: 20,
  cells: 5_000,
  slides: 100,
})

/** Most output of a program that gives a document's text: four bytes for each character that is kept. */
export const READER_OUTPUT_BYTES = 4 * CHAT_MATERIAL_LIMITS.maxSnapshotChars
