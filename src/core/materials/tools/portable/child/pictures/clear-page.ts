/** Makes a page of a picture, as the engine reads it best: level, dark on light, and without the lines of its tables. */
import type { Sharp } from 'sharp'
import type { PictureSize } from '../../../picture-tools'
import { darkWriting, type Grounds, groundsOf } from './dark-writing'
import { openPicture } from './open-picture'
import { withoutRules } from './ruled-lines'
import { sharp } from './sharp'
import { tiltOf } from './tilt'
import { wideGrounds } from './wide-grounds'

/** A page at about 250 dpi. More reads no better, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = 6_000_000

export type GreyPicture = { readonly data: Buffer; readonly info: PictureSize }
/** `tilt`: by how many degrees it must be turned to be level. */
type OpenPage = GreyPicture & { readonly tilt: number }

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

export async function clearPage(page: OpenPage, lineHeight: number): Promise<GreyPicture> {
  return await clearOn(await groundsOf(page.data, lineHeight), page)
}

/** Only where it has figures far larger than a line, such as those of a balance, there is a second one, which keeps them whole. */
export async function clearPages(
  page: OpenPage,
  lineHeight: number,
): Promise<readonly [GreyPicture, GreyPicture | null]> {
  const grounds = await groundsOf(page.data, lineHeight)
  const greys = wideGrounds(grounds)
  return [await clearOn(grounds, page), greys && (await clearOn({ ...grounds, greys }, page))]
}

/** Of each of two pictures of one page only the rows where they differ, and so many around these. Null where they are the same. */
export async function differingRows(
  one: GreyPicture,
  other: GreyPicture,
  around: number,
): Promise<readonly [GreyPicture, GreyPicture] | null> {
  const { width, height } = one.info
  const rowsOf = async ({ data }: GreyPicture) => {
    const greys = await sharp(data).toColourspace('b-w').raw().toBuffer()
    return Array.from({ length: height }, (_, row) => greys.subarray(row * width, (row + 1) * width))
  }
  const [rows, others] = [await rowsOf(one), await rowsOf(other)]
  const differs = rows.map((row, at) => !row.equals(others[at] ?? row))
  if (!differs.includes(true)) return null
  const isNear = (_: Buffer, at: number) =>
    differs.slice(Math.max(0, at - around), at + around + 1).includes(true)
  const pictureOf = (kept: readonly Buffer[]) =>
    pngOf(sharp(Buffer.concat(kept), { raw: { width, height: kept.length, channels: 1 } }))
  return [await pictureOf(rows.filter(isNear)), await pictureOf(others.filter(isNear))]
}

async function clearOn(grounds: Grounds, page: OpenPage): Promise<GreyPicture> {
  const level = await pngOf(levelled(darkWriting(grounds, page.tilt !== 0), page))
  return await pngOf(await withoutRules(level.data))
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

function pngOf(picture: Sharp): Promise<GreyPicture> {
  return picture.png({ compressionLevel: 0 }).toBuffer({ resolveWithObject: true })
}
