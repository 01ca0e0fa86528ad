/** How large pages are rendered. Stopping at a limit would cost the whole PDF, so pages are scaled down instead. */
import type { Size } from './pdfium'

export type RenderSize = Size & { readonly reduced: boolean }

const POINTS_PER_INCH = 72
const MAX_EDGE = 16_384
/** At three bytes a pixel, even a page that cannot be compressed stays under the 10 MiB that a reader takes. */
const MAX_PAGE_PIXELS = 3_400_000

/** `pages` in points. The largest pages give way, so that one poster does not blur the pages around it. */
export function renderSizes(pages: readonly Size[], dpi: number, budget: number): readonly RenderSize[] {
  if (budget < pages.length) throw new Error('the pixel budget is too small for these pages')
  const wanted = pages.map(({ width, height }) => ({
    width: Math.max(1, Math.round((width * dpi) / POINTS_PER_INCH)),
    height: Math.max(1, Math.round((height * dpi) / POINTS_PER_INCH)),
  }))
  const areas = wanted.map(({ width, height }) => width * height)
  const share = Math.min(MAX_PAGE_PIXELS, largestShare(areas, budget))
  return wanted.map((size) => fitted(size, share))
}

/** The most that one page may take, such that all together stay within the budget. */
function largestShare(areas: readonly number[], budget: number): number {
  let left = budget
  for (const [served, area] of areas.toSorted((a, b) => a - b).entries()) {
    const share = Math.floor(left / (areas.length - served))
    if (area > share) return share
    left -= area
  }
  return Number.POSITIVE_INFINITY
}

function fitted({ width, height }: Size, pixels: number): RenderSize {
  const longest = Math.min(MAX_EDGE, pixels) / Math.max(width, height)
  const scale = Math.min(1, Math.sqrt(pixels / (width * height)), longest)
  const scaled = (edge: number) => Math.max(1, Math.floor(edge * scale))
  return { width: scaled(width), height: scaled(height), reduced: scale < 1 }
}
