/**
 * Small files that other programs wrote, each of which says `SAMPLE_WORDS`:
 *
 * - LibreOffice: lease.docx, .doc, .rtf, .odt, .xlsx, .ods, .pptx, and locked.pdf, which has a password
 * - Chromium: lease.pdf, the screenshots lease.png and .jpg, and scanned.pdf, whose page is only a picture
 * - Chromium, with other words: right-to-left.pdf, an Arabic and a Hebrew line
 * - Chromium, with other words: bank-app.png, dark-chat.png, savings-app.png and timetable.png; and
 *   grainy-invoice.jpg, with grain added
 * - zip: lease.zip, of the text, the Word file and the workbook
 * - ImageMagick: lease.heic and .bmp, of that screenshot; and photo.jpg, a cup of coffee without any words (CC0)
 * - LibreOffice, with other words: hyphens.doc, which has a non-breaking and an optional hyphen, and table.doc, with
 *   letters spread out, a raised digit, a merged cell and a cell of two paragraphs; and signs.doc, with a "μ" of the
 *   font "Symbol"; and invoice.doc, of two sections with a header and a footer
 * - by hand: lease.txt, .html, .svg
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export const SAMPLE_WORDS = Object.freeze({ en: 'The rent is 250 a month.', zh: '租金每月二百五十元' })

export function sampleFile(name: string): string {
  return join(import.meta.dirname, 'files', name)
}

export function sampleBytes(name: string): Buffer {
  return readFileSync(sampleFile(name))
}
