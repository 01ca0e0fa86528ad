/** The plain text of a word processor's file. */
import { readFileSync } from 'node:fs'
import { ExtractionError } from '../../../../read-errors'
import type { TextDocumentFormat } from '../../../reader-tools'

/**
 * Each parser is imported only when its format is asked for; the Record type makes a format
 * without a reader a compile error.
 */
const READERS: Record<TextDocumentFormat, (bytes: Buffer) => Promise<string>> = {
  doc: async (bytes) => (await import('./old-word')).oldWordText(bytes),
  rtf: async (bytes) => (await import('./rtf')).rtfText(bytes),
  odt: async (bytes) => (await import('./odt')).odtText(bytes),
}

export async function documentText(input: { path: string; format: TextDocumentFormat; maxBytes: number }) {
  const text = await READERS[input.format](readFileSync(input.path))
  // Counts UTF-8 bytes, not characters, once the whole text is built. Reaching the limit already
  // fails: with maxBytes 5, "café" is refused.
  if (Buffer.byteLength(text) >= input.maxBytes) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  return text
}
