/**
 * All that the readers of files ask of programs outside the main process. There are two implementations: the
 * tools of macOS, and a child of our own for every other system.
 *
 * Paths are absolute, and a deadline is a time in ms since the epoch. An operation fails with an
 * `ExtractionError` unless its comment says otherwise.
 */
import type { EncodingGuess } from '../texts/text-encoding'
import type { PictureTools } from './picture-tools'
import type { BoundedRunner } from './runners/bounded-run'

export type PdfText = {
  /** The pages of the document; at least 1. */
  readonly count: number
  /** The text of the first pages, with what was filled into them; empty for a page without a text layer. */
  readonly pages: readonly string[]
  /** What was filled into the pages without a text layer, by the number of the page. */
  readonly filledIn?: Readonly<Record<number, string>>
}

export type TextDocumentFormat = 'doc' | 'rtf' | 'odt'

/** How a reading names the tool that made it, and the line that tells what that tool leaves out. */
export type ToolWords = { readonly tool: string; readonly limitation: string }

export interface DocumentTools {
  /**
   * Takes pages until their text has reached `maxChars`, so the last one may pass it. A locked file is refused
   * as "encrypted".
   */
  pdfPages(path: string, deadline: number, maxChars: number): Promise<PdfText>
  readonly pdfWords: ToolWords
  /** The plain text of a word processor's file, not trimmed. A text of `maxBytes` or more is over the limit. */
  documentText(path: string, format: TextDocumentFormat, deadline: number, maxBytes: number): Promise<string>
  readonly documentTextWords: ToolWords
}

/** For scans that have a text layer, since another program printed a line on them. */
export interface ScanTools {
  /** Those of `pages` that pictures fill. */
  scansAmong(path: string, pages: readonly number[], deadline: number): Promise<readonly number[]>
  /**
   * Draws each page into a PNG file beside the PDF, and gives the paths. Null for a page on which there is no writing but its
   * text layer, or only what an earlier one has too, as slides and certificates do.
   */
  drawScans(path: string, pages: readonly number[], deadline: number): Promise<readonly (string | null)[]>
}

/** A program with the arguments that always come first. */
export type Command = readonly [executable: string, ...args: string[]]

export interface ReaderTools extends DocumentTools, PictureTools, ScanTools {
  /** Where pandoc lies if it was put there; null when no place is known. */
  readonly pandoc: string | null
  /** The renderer of PDF pages; null when it is not there. */
  readonly pdfrender: Command | null
  /** Starts those two. */
  readonly runner: BoundedRunner
  readonly guessEncoding: EncodingGuess
}
