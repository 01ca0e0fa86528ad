/** Makes a picture fit to be sent: without metadata, upright, and small enough for one place in a seat call. */
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ownTurn } from '../../tasks/steps'
import type { DocumentPicture, MaterialReading } from '../material-reading'
import { withChatFile } from '../tools/extraction-file'
import type { PictureConversion, PictureTools } from '../tools/picture-tools'
import { type ExifOrientation, readExifOrientation } from './exif-orientation'
import { isJpeg } from './picture-bytes'
import { stripImageMetadata } from './strip-metadata'

export const IMAGE_FIT = Object.freeze({
  /** Exactly the 1,400,000 base64 characters that one picture of a call may take. */
  maxBytes: 1_050_000,
  ladder: Object.freeze([
    { edge: 1568, quality: 80 },
    { edge: 1568, quality: 65 },
    { edge: 1280, quality: 65 },
    { edge: 1024, quality: 60 },
  ]),
})

const UPRIGHT_JPEG_QUALITY = 90

/** The reading with its pictures fitted, and without those that cannot be. */
export async function hygienePictures(
  reading: MaterialReading,
  tools: PictureTools,
  deadline: number,
): Promise<MaterialReading> {
  const { image: own, pictures: pages = [], ...rest } = reading
  if (own === undefined && pages.length === 0) return reading
  const image = own && (await fitPicture(own, tools, deadline))
  const pictures: DocumentPicture[] = []
  for (const page of pages) {
    // Most pages need no program, and would follow each other without a pause.
    await ownTurn()
    const png = await fitPicture(page.png, tools, deadline)
    if (png !== null) pictures.push({ label: page.label, png })
  }
  return { ...rest, ...(image && { image }), ...(pictures.length > 0 && { pictures }) }
}

/** Null when no such picture can be made in time. A PNG that has to shrink comes out as a JPEG. */
export async function fitPicture(
  picture: Uint8Array,
  tools: PictureTools,
  deadline: number,
): Promise<Uint8Array | null> {
  try {
    // Cleaning takes the orientation away with the rest.
    const orientation = readExifOrientation(picture) ?? 1
    const cleaned = stripImageMetadata(picture)
    const upright = orientation === 1 ? cleaned : await turnUpright(cleaned, orientation, tools, deadline)
    return upright.length <= IMAGE_FIT.maxBytes ? upright : await shrink(upright, tools, deadline)
  } catch {
    // Whatever went wrong, the caller's choice is the same: to refuse the file or to go on without the picture.
    return null
  }
}

function turnUpright(
  picture: Uint8Array,
  orientation: ExifOrientation,
  tools: PictureTools,
  deadline: number,
): Promise<Uint8Array> {
  const { name, ...encoding } = isJpeg(picture)
    ? ({ name: 'upright.jpg', format: 'jpeg', quality: UPRIGHT_JPEG_QUALITY } as const)
    : ({ name: 'upright.png', format: 'png' } as const)
  return withChatFile(picture, 'png', (source) =>
    converted({ source, output: join(dirname(source), name), orientation, ...encoding }, tools, deadline),
  )
}

function shrink(picture: Uint8Array, tools: PictureTools, deadline: number): Promise<Uint8Array | null> {
  return withChatFile(picture, 'png', async (source) => {
    const { width, height } = await tools.pictureSize(source, deadline)
    for (const { edge, quality } of IMAGE_FIT.ladder) {
      const output = join(dirname(source), `fit-${edge}-${quality}.jpg`)
      const longEdge = Math.min(edge, Math.max(width, height))
      const smaller = await converted({ source, output, format: 'jpeg', quality, longEdge }, tools, deadline)
      if (smaller.length <= IMAGE_FIT.maxBytes) return smaller
    }
    return null
  })
}

/** Cleaned again, since a converter writes metadata of its own. */
async function converted(
  conversion: PictureConversion,
  tools: PictureTools,
  deadline: number,
): Promise<Uint8Array> {
  await tools.convertPictures([conversion], deadline)
  return stripImageMetadata(await readFile(conversion.output))
}
