/** Lets a reader of PDF files read a PDF that came from the web. */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { PdfReader } from './network/fetch-deps'

/** Reads the file at a path into one text for each page. */
type PdfPageReader = (
  path: string,
  deadlineAt: number,
  maxChars: number,
) => Promise<{ readonly pages: readonly string[] }>

const PDF_SOURCE_MAX_CHARS = 1_000_000

export function pdfSourceReader(readPages: PdfPageReader): PdfReader {
  return async (body, deadlineAt) => {
    const folder = await mkdtemp(join(tmpdir(), 'kestrane-source-pdf-'))
    try {
      const path = join(folder, 'page.pdf')
      await writeFile(path, body, { mode: 0o600 })
      return (await readPages(path, deadlineAt, PDF_SOURCE_MAX_CHARS)).pages.join('\n\n')
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }
}
