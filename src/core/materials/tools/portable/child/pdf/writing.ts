/**
 * Tells whether a picture may hold writing. To look for it takes a second and more, and most photos and the backgrounds of
 * slides hold none.
 */
import type { Pixels } from './pdfium'

/** In pixels of a page as it is drawn to be recognised: a stroke is narrower, and no letter is so high. */
const LETTER = Object.freeze({ stroke: 3, height: 20 })
/** By how much writing is darker than the ground around it. */
const CONTRAST = 50
/** The part of a page that a dozen small letters take. */
const LEAST_WRITING = 0.00025

export function showsWriting({ width, height, stride, data }: Pixels): boolean {
  const aside = 3 * LETTER.stroke
  const above = stride * LETTER.height
  let strokes = 0
  for (let y = LETTER.height; y < height - LETTER.height; y++) {
    const end = y * stride + 3 * width - aside
    // Green, the middle one of a pixel's three colours, is dark in nearly all inks.
    for (let at = y * stride + aside + 1; at < end; at += 3) {
      const ground = (data[at] ?? 0) + CONTRAST
      const isNarrow = (data[at - aside] ?? 0) > ground && (data[at + aside] ?? 0) > ground
      // A ruled line goes on.
      if (isNarrow && ((data[at - above] ?? 0) > ground || (data[at + above] ?? 0) > ground)) strokes++
    }
  }
  return strokes > LEAST_WRITING * width * height
}
