/** A picture without colours, as plain rows of pixels: between the steps that prepare a page, nothing is packed. */
import type { Sharp } from 'sharp'
import type { PictureSize } from '../../../picture-tools'
import { sharp } from './sharp'

/** `dpi`: what its file claims, on which depends where the engine sees columns. */
export type GreyPicture = { readonly data: Uint8Array; readonly info: PictureSize; readonly dpi?: number }

export function greysOf(picture: Sharp): Promise<GreyPicture> {
  return picture.toColourspace('b-w').raw().toBuffer({ resolveWithObject: true })
}

export function pictureOf({ data, info: { width, height } }: GreyPicture): Sharp {
  return sharp(data, { raw: { width, height, channels: 1 } })
}

/** 1 for each such pixel. */
export function darkerThan(limit: number, greys: Uint8Array): Uint8Array {
  const marks = new Uint8Array(greys.length)
  for (let at = 0; at < greys.length; at++) if ((greys[at] ?? 0) < limit) marks[at] = 1
  return marks
}
