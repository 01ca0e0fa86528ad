/**
 * pdfrender <pdf> <folder> <dpi> --max-pages N [--page-indices 1,2] [--count-only] [--max-total-pixels N]
 *
 * Renders pages of a PDF as PNG files into a new folder, and reports on them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import type { RasterOutput, RasterPage } from '../../../raster-report'
import { inkFraction, pagePng } from './page-png'
import { type RenderSize, renderSizes } from './page-sizes'
import { PdfDocument, startPdfium } from './pdfium'
import { offerSystemFont } from './system-font'

/** The pages' texts share this many characters, which keeps the report under the cap of the process that reads it. */
const REPORT_TEXT_CHARS = 100_000

export async function pdfrender(args: string[]): Promise<RasterOutput> {
  const { path, folder, dpi, maxPages, chosen, budget } = parseCommandLine(args)
  const engine = await startPdfium()
  offerSystemFont(engine)
  const pdf = new PdfDocument(engine, path)
  mkdirSync(folder, { recursive: true, mode: 0o700 })

  const numbers = chosen ?? Array.from({ length: Math.min(pdf.pageCount, maxPages) }, (_, at) => at + 1)
  const points = numbers.map((number) => pdf.pageSize(number))
  const textChars = Math.floor(REPORT_TEXT_CHARS / numbers.length)
  const pages = renderSizes(points, dpi, budget)
    .map((size, at) => renderPage(pdf, numbers[at] ?? 0, size, folder))
    .map((page) => ({ ...page, text: page.text.slice(0, textChars) }))
  return { page_count: pdf.pageCount, rendered_pages: pages.length, dpi, pages }
}

function renderPage(pdf: PdfDocument, index: number, size: RenderSize, folder: string): RasterPage {
  const page = pdf.withPage(index, ({ render, text }) => ({ pixels: render(size), text: text().text }))
  if (page === null) throw new Error(`page ${index} is broken`)
  const png = resolve(folder, `page-${index}.png`)
  writeFileSync(png, pagePng(page.pixels))
  return {
    index,
    width: size.width,
    height: size.height,
    png,
    ink_fraction: inkFraction(page.pixels),
    text_len: page.text.length,
    text: page.text,
    scale_reduced: size.reduced,
  }
}

function parseCommandLine(args: string[]) {
  const { positionals, values } = parseArgs({
    args,
    allowPositionals: true,
    options: {
      'max-pages': { type: 'string' },
      'page-indices': { type: 'string' },
      'count-only': { type: 'boolean' },
      'max-total-pixels': { type: 'string' },
    },
  })
  const [path, folder, dpi] = positionals
  if (path === undefined || folder === undefined) throw new Error('a PDF and a folder are needed')
  return {
    path,
    folder,
    dpi: positive(dpi),
    maxPages: positive(values['max-pages']),
    chosen: values['count-only'] ? [] : values['page-indices']?.split(',').map(positive),
    budget: positive(values['max-total-pixels'] ?? 'Infinity'),
  }
}

function positive(text: string | undefined): number {
  if (Number(text) > 0) return Number(text)
  throw new Error(`not a number above 0: ${text}`)
}
