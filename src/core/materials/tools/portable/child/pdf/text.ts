/** The text layer of a PDF, page by page. */
import { kangxiToUnified } from '../../../radicals'
import type { PdfText } from '../../../reader-tools'
import { PdfDocument, startPdfium } from './pdfium'

export async function pdfText({ path, maxChars }: { path: string; maxChars: number }): Promise<PdfText> {
  const pdf = new PdfDocument(await startPdfium(), path)
  if (pdf.pageCount < 1) throw new Error('the PDF has no pages')
  const pages: string[] = []
  const filledIn: Record<number, string> = {}
  // The limit is checked before each page, so no page is cut and the last may exceed it: with 100,
  // pages of 60, 70 and 10 characters give the first two.
  for (let chars = 0; pages.length < pdf.pageCount && chars < maxChars; ) {
    const page = pdf.withPage(pages.length + 1, ({ text }) => text()) ?? { text: '' }
    pages.push(kangxiToUnified(page.text))
    // The page is pushed already, so the keys count from 1.
    if (page.filledIn) filledIn[pages.length] = page.filledIn
    chars += page.text.length
  }
  return { count: pdf.pageCount, pages, filledIn }
}
