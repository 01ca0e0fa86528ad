/** Makes a page of a picture, as the engine reads it best: level, dark on light, and without the lines of its tables. */
import type { Sharp } from 'sharp'
import type { PictureSize } from '../../../picture-tools'
import { darkWriting } from './dark-writing'
import { openPicture } from './open-picture'
import { withoutRules } from './ruled-lines'
import { sharp } from './sharp'
import { FAINT } from './signs'
import { tiltOf } from './tilt'

/** A page at about 250 dpi. More reads no better, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = 6_000_000

export type GreyPicture = { readonly data: Buffer; readonly info: PictureSize }
/** `tilt`: by how many degrees it must be turned to be level. */
export type OpenPage = GreyPicture & { readonly tilt: number }

export async function openPage(path: string): Promise<OpenPage> {
  const { size, decode } = await openPicture(path)
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (size.width * size.height)))
  const page = await pngOf(
    (await decode())
      .resize(Math.ceil(size.width * scale))
      .flatten({ background: 'white' })
      .toColourspace('b-w'),
  )
  return { ...page, tilt: await tiltOf(page.data) }
}

/** `room`: what is nowhere as high and wide, such as the stroke of a large figure, is no ground. */
export async function clearPage(page: OpenPage, lineHeight: number, room = 0): Promise<GreyPicture> {
  const writing = await darkWriting(page.data, lineHeight, page.tilt !== 0, room)
  const level = await pngOf(levelled(writing, page))
  return await pngOf(await withoutRules(level.data))
}

/**
 * Where nothing is darker, the engine takes the faintest grain of a photo for writing, and can look for lines in it for
 * minutes.
 */
export async function withoutGrain({ data, info }: GreyPicture): Promise<GreyPicture> {
  const greys = await sharp(data).toColourspace('b-w').raw().toBuffer()
  const dark = greys.map((grey) => (grey < FAINT ? grey : 255))
  return await pngOf(sharp(dark, { raw: { width: info.width, height: info.height, channels: 1 } }))
}

/** As it is, only level. */
export function levelPage(page: OpenPage): Promise<GreyPicture> {
  return pngOf(levelled(sharp(page.data), page))
}

function levelled(picture: Sharp, { tilt }: OpenPage): Sharp {
  return tilt === 0 ? picture : picture.rotate(tilt, { background: 'white' })
}

/** As many times as large, if that is not more pixels than a page needs. */
export async function scaled(page: OpenPage, times: number, maxPixels = MAX_PIXELS): Promise<OpenPage> {
  const { data, info, tilt } = page
  const scale = Math.min(times, Math.sqrt(maxPixels / (info.width * info.height)))
  return { ...(await pngOf(sharp(data).resize(Math.ceil(info.width * scale)))), tilt }
}

export function pngOf(picture: Sharp): Promise<GreyPicture> {
  return picture.png({ compressionLevel: 0 }).toBuffer({ resolveWithObject: true })
}
