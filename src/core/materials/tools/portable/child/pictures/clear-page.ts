/** Makes a page of a picture, as the engine reads it best: level, dark on light, and without the lines of its tables. */
import { darkWriting } from './dark-writing'
import { type GreyPicture, greysOf, pictureOf } from './greys'
import { openPicture } from './open-picture'
import { withoutRules } from './ruled-lines'
import { tiltOf } from './tilt'

/** A page at about 250 dpi. More reads no better, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = 6_000_000

/** `tilt`: by how many degrees it must be turned to be level. */
export type OpenPage = GreyPicture & { readonly tilt: number }

export async function openPage(path: string): Promise<OpenPage> {
  const { size, decode } = await openPicture(path)
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (size.width * size.height)))
  const picture = await decode()
  const { density: dpi = 0 } = await picture.metadata()
  const page = await greysOf(picture.resize(Math.ceil(size.width * scale)).flatten({ background: 'white' }))
  return { ...page, dpi, tilt: await tiltOf(page) }
}

/** `room`: what is nowhere as high and wide, such as the stroke of a large figure, is no ground. */
export async function clearPage(page: OpenPage, lineHeight: number, room = 0): Promise<GreyPicture> {
  const writing = await darkWriting(page, lineHeight, page.tilt !== 0, room)
  return withoutRules(await levelPage({ ...writing, tilt: page.tilt }))
}

/** As it is, only level. */
export async function levelPage(page: OpenPage): Promise<GreyPicture> {
  if (page.tilt === 0) return page
  return { ...page, ...(await greysOf(pictureOf(page).rotate(page.tilt, { background: 'white' }))) }
}

/** As many times as large, if that is not more pixels than a page needs. */
export async function scaled(page: OpenPage, times: number, maxPixels = MAX_PIXELS): Promise<OpenPage> {
  const { width, height } = page.info
  const scale = Math.min(times, Math.sqrt(maxPixels / (width * height)))
  return { ...page, ...(await greysOf(pictureOf(page).resize(Math.ceil(width * scale)))) }
}
