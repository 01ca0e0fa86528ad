/**
 * Scans on which another program printed something: a scanner application its name, a court its stamp. So they have a text
 * layer, though it does not tell what was scanned.
 */
import { writeFileSync } from 'node:fs'
import { sha256Hex } from '../../../../../files/sha256'
import { pagePng } from './page-png'
import { renderSizes } from './page-sizes'
import { PdfDocument, startPdfium } from './pdfium'
import { showsWriting } from './writing'

/** The part of a page that the picture of a scan takes at least. */
const FILLED = 0.9
const DRAWN = Object.freeze({ dpi: 110, pixels: 6_000_000 })

type Pages = { readonly path: string; readonly pages: readonly number[] }

export async function scansAmong({ path, pages }: Pages): Promise<readonly number[]> {
  const pdf = new PdfDocument(await startPdfium(), path)
  return pages.filter((page) => (pdf.withPage(page, ({ pictureShare }) => pictureShare()) ?? 0) >= FILLED)
}

export async function drawScans({ path, pages }: Pages): Promise<readonly (string | null)[]> {
  const pdf = new PdfDocument(await startPdfium(), path)
  const points = pages.map((page) => pdf.pageSize(page))
  const seen = new Set<string>()
  return renderSizes(points, DRAWN.dpi, DRAWN.pixels).map((size, at) => {
    const page = pages[at] ?? 0
    const bare = pdf.withPage(page, ({ renderWithoutText }) => renderWithoutText(size))
    if (bare === null || !showsWriting(bare)) return null
    const look = sha256Hex(bare.data)
    const pixels = seen.has(look) ? null : pdf.withPage(page, ({ render }) => render(size))
    seen.add(look)
    if (pixels === null) return null
    const output = `${path}.${page}.png`
    writeFileSync(output, pagePng(pixels))
    return output
  })
}
