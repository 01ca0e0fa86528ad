/** What the document extractors have in common: their answer, and the search for a program that works. */
import { ExtractionError, failedWith } from '../read-errors'
import type { runExtractor } from '../tools/runners/run-extractor'

export type BoundedExtraction = { readonly text: string; readonly limitations: readonly string[] }
export type Extraction = BoundedExtraction & { readonly version: string }
export type ExtractorAnswer = Extraction & { readonly executable: string }

export type ExtractorSetting = {
  /** Where a Python runtime may have been shipped. */
  readonly resourcesFolder?: string
  readonly run?: typeof runExtractor
}

/** What `probe` gives for the first program that passes it. Nothing is remembered between calls. */
export async function firstUsable<Found>(
  candidates: readonly string[],
  probe: (executable: string) => Promise<Found | null>,
): Promise<Found> {
  for (const executable of candidates) {
    try {
      const found = await probe(executable)
      if (found !== null) return found
    } catch (error) {
      // Any other failure only speaks against this one program.
      if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT')) throw error
    }
  }
  throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
}
