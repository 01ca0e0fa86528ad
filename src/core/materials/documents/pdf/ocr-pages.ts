/** Recognises the text of pages that have no text layer, for as long as the reading's time allows. */
import { readFile } from 'node:fs/promises'
import { timeLeft } from '../../deadline'
import { type ExtractionCode, ExtractionError } from '../../read-errors'
import type { PictureTools } from '../../tools/picture-tools'
import { type PageRenderer, pagePicture, renderPages } from './page-renderer'
import { RASTER_LIMITS } from './rasterize'

export const PDF_OCR_PAGES = 100
/** A chunk is not begun with less time left than this, and a page not with less than half. */
const OCR_RESERVE_MS = 8_000
/** Kept back for the pictures of the pages. Rendering twenty and making them fit to be sent takes up to ten seconds. */
export const PICTURES_MS = 10_000
/** Less is the dust on an empty sheet. */
const INK_OF_A_MARK = 0.0005
const OCR_CHUNK = Object.freeze({ pages: 8, pixels: 12_000_000 })

export type OcrPass = {
  readonly texts: Map<number, string>
  /** The pages that were handed to the recognition, whatever came of it. */
  readonly tried: Set<number>
  /** A line for each page on which the recognition broke down or ran out of time. */
  readonly limitations: string[]
  /** Whether some page's recognition ran out of time. */
  isLate: boolean
  /** The pages that show anything at all. */
  readonly inked: Set<number>
  /** The wanted pictures among the renderings, so that no page is rendered twice. */
  readonly pictures: Map<number, Buffer>
}

export function emptyOcrPass(): OcrPass {
  return {
    texts: new Map(),
    tried: new Set(),
    isLate: false,
    inked: new Set(),
    limitations: [],
    pictures: new Map(),
  }
}

export async function ocrPages(
  renderer: PageRenderer,
  tools: Pick<PictureTools, 'recognizeText'>,
  blank: readonly number[],
  wanted: readonly number[],
  hasTextLayer: boolean,
): Promise<OcrPass> {
  const pass = emptyOcrPass()
  const { deadline } = renderer
  // A PDF without any text is refused, so the first text may take the time of the pictures too.
  const ocrTimeLeft = () => {
    const hasText = hasTextLayer || pass.texts.size > 0
    return timeLeft(hasText && wanted.length > 0 ? deadline - PICTURES_MS : deadline)
  }
  const pages = blank.filter((page) => page <= RASTER_LIMITS.pageNumber).slice(0, PDF_OCR_PAGES)
  for (let at = 0; at < pages.length && ocrTimeLeft() >= OCR_RESERVE_MS; at += OCR_CHUNK.pages) {
    const chunk = pages.slice(at, at + OCR_CHUNK.pages)
    const rendering = await renderPages(renderer, chunk, `pages-${at}`, OCR_CHUNK.pixels)
    if (!rendering.ok) throw new ExtractionError(renderingFailure(rendering), { cause: rendering.reason })

    for (const { index, png, ink_fraction } of rendering.output.pages) {
      if (ocrTimeLeft() < OCR_RESERVE_MS / 2) return pass
      const path = await pagePicture(rendering.outdir, png)
      if (path === 'too_large') throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
      pass.tried.add(index)
      if (ink_fraction > INK_OF_A_MARK) pass.inked.add(index)
      if (wanted.includes(index)) pass.pictures.set(index, await readFile(path))

      const outcome = await tools.recognizeText(path, ocrTimeLeft())
      if (outcome.status === 'complete') pass.texts.set(index, outcome.text)
      else if (outcome.reason !== 'recognition_failed') {
        pass.isLate ||= outcome.reason === 'timeout'
        pass.limitations.push(`Page ${index}: OCR could not read text (${outcome.reason}).`)
      }
    }
  }
  return pass
}

function renderingFailure({ reason, stderr }: { reason: string; stderr: string }): ExtractionCode {
  if (reason === 'raster:timeout') return 'ATTACHMENT_EXTRACTION_TIMEOUT'
  const overLimit = reason === 'raster:pixel_budget' || /pixel budget|edge limit/i.test(stderr)
  return overLimit ? 'ATTACHMENT_EXTRACTION_LIMIT' : 'ATTACHMENT_EXTRACTION_FAILED'
}
