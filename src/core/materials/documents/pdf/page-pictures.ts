/** Which pages of a PDF are kept as pictures for a seat that reads them. A picture that fails is only missing. */
import { readFile } from 'node:fs/promises'
import { TaskSlots } from '../../../../shared/basics/task-slots'
import { type PageRenderer, pagePicture, renderPages, surveyInk } from './page-renderer'

export const PDF_PICTURE_PAGES = 20
const PDF_PICTURE_MAX_PAGES = 100
const PICTURE_CHUNK = Object.freeze({ pages: 4, pixels: 16_000_000 })
/** Half of a chunk's time is the renderer's start, so a few run side by side. */
const CHUNKS_AT_ONCE = 3

/** In ascending order. Where not all fit, those whose text tells least: the blank ones, then the most inked. */
export async function picturePages(
  renderer: PageRenderer,
  count: number,
  blank: readonly number[],
): Promise<readonly number[]> {
  if (count > PDF_PICTURE_MAX_PAGES) return []
  const all = Array.from({ length: count }, (_, at) => at + 1)
  if (count <= PDF_PICTURE_PAGES) return all
  const ink = await surveyInk(renderer, count)
  const blankness = (page: number) => Number(blank.includes(page))
  return all
    .sort((a, b) => blankness(b) - blankness(a) || (ink.get(b) ?? 0) - (ink.get(a) ?? 0) || a - b)
    .slice(0, PDF_PICTURE_PAGES)
    .sort((a, b) => a - b)
}

export async function keepPageImages(
  renderer: PageRenderer,
  pages: readonly number[],
): Promise<ReadonlyMap<number, Buffer>> {
  const kept = new Map<number, Buffer>()

  async function keepChunk(at: number): Promise<void> {
    if (Date.now() >= renderer.deadline) return
    const chunk = pages.slice(at, at + PICTURE_CHUNK.pages)
    const rendering = await renderPages(renderer, chunk, `pictures-${at}`, PICTURE_CHUNK.pixels)
    for (const { index, png } of rendering.ok ? rendering.output.pages : []) {
      try {
        const path = await pagePicture(rendering.outdir, png)
        if (path !== 'too_large') kept.set(index, await readFile(path))
      } catch {
        // The closing line of the limitations tells which pages have a picture.
      }
    }
  }

  const slots = new TaskSlots(CHUNKS_AT_ONCE)
  const starts = [...pages.keys()].filter((at) => at % PICTURE_CHUNK.pages === 0)
  await Promise.all(starts.map((at) => slots.run(() => keepChunk(at))))
  return kept
}

/** `kept`: the pages that have a picture, in ascending order. */
export function pictureNote(count: number, available: boolean, kept: readonly number[]): string {
  const audience = '(only a seat that reads pictures receives them, within its picture budget)'
  if (count > PDF_PICTURE_MAX_PAGES) {
    return `No page images: the PDF has ${count} pages (page images are kept only for PDFs of up to ${PDF_PICTURE_MAX_PAGES} pages).`
  }
  if (!available) return 'No page images: the page renderer is unavailable.'
  if (kept.length === 0) return 'No page images could be made.'
  if (kept.length === count) return `Page images kept for all ${count} pages ${audience}.`
  return `Page images kept for pages ${kept.join(', ')} of ${count} ${audience}; the other pages are text only.`
}
