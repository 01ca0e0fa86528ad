/** Makes a page of a picture, as the engine reads it best: level, dark on light, and without the lines of its tables. */
import type { Sharp } from 'sharp'
import type { PictureSize } from '../../../picture-tools'
import { openPicture } from './open-picture'
import { withoutRules } from './ruled-lines'
import { sharp } from './sharp'
import { tiltOf } from './tilt'

/** A page at about 250 dpi. More reads no better, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = 6_000_000

/** In bits for a pixel. Screenshots and scans have up to 3.3, photos more than 5. */
const MOST_SHADES = 4.5
/** The mean grey, of 255, of a dark screenshot and of a sheet. Between them lies a receipt on a scanner's black lid. */
const GROUND = Object.freeze({ dark: 70, light: 128 })

export type GreyPicture = { readonly data: Buffer; readonly info: PictureSize }

export async function clearPage(path: string): Promise<GreyPicture> {
  const { size, decode } = await openPicture(path)
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (size.width * size.height)))
  const page = await pngOf(
    (await decode())
      .resize(Math.ceil(size.width * scale))
      .flatten({ background: 'white' })
      .toColourspace('b-w'),
  )
  const { entropy, channels } = await sharp(page.data).stats()
  const grey = channels[0]?.mean ?? 0
  const isDark = grey < GROUND.dark
  if (entropy > MOST_SHADES || (!isDark && grey < GROUND.light)) return await levelled(page)
  const sheet = await levelled(isDark ? await pngOf(sharp(page.data).negate()) : page)
  return await pngOf(await withoutRules(sheet.data))
}

/** As many times as large, if that is not more pixels than a page needs. */
export async function scaled(
  { data, info }: GreyPicture,
  times: number,
  maxPixels = MAX_PIXELS,
): Promise<GreyPicture> {
  const scale = Math.min(times, Math.sqrt(maxPixels / (info.width * info.height)))
  return await pngOf(sharp(data).resize(Math.ceil(info.width * scale)))
}

async function levelled(page: GreyPicture): Promise<GreyPicture> {
  const tilt = await tiltOf(page.data)
  return tilt === 0 ? page : await pngOf(sharp(page.data).rotate(tilt, { background: 'white' }))
}

function pngOf(picture: Sharp): Promise<GreyPicture> {
  return picture.png({ compressionLevel: 0 }).toBuffer({ resolveWithObject: true })
}
