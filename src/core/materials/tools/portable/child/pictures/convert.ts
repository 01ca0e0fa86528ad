/** The child's jobs that measure, turn, scale and encode pictures. */
import type { Sharp } from 'sharp'
import type { ExifOrientation } from '../../../../pictures/exif-orientation'
import type { PictureConversion, PictureSize } from '../../../picture-tools'
import { openPicture } from './open-picture'
import { sharp } from './sharp'

/** sharp mirrors before it rotates, in whatever order it is told. */
const UPRIGHT: Readonly<Record<ExifOrientation, { readonly mirror: boolean; readonly degrees: number }>> =
  Object.freeze({
    1: { mirror: false, degrees: 0 },
    2: { mirror: true, degrees: 0 },
    3: { mirror: false, degrees: 180 },
    4: { mirror: true, degrees: 180 },
    5: { mirror: true, degrees: 270 },
    6: { mirror: false, degrees: 90 },
    7: { mirror: true, degrees: 90 },
    8: { mirror: false, degrees: 270 },
  })

/** Packing a large PNG takes longer than all the rest, so a file that is read once and removed gets none. */
export const PACKING = Object.freeze({ none: 0, quick: 3 })

export async function pictureSize({ path }: { readonly path: string }): Promise<PictureSize> {
  const { size } = await openPicture(path)
  if (size.width < 1 || size.height < 1) throw new Error('A picture without pixels')
  return size
}

export async function decodePicture(job: {
  readonly source: string
  readonly output: string
}): Promise<null> {
  const pixels = await (await openPicture(job.source)).decode()
  await pixels.png({ compressionLevel: PACKING.none }).toFile(job.output)
  return null
}

/** An output that a later conversion starts from is handed on as pixels, while its file is being written. */
export async function convertPictures(job: {
  readonly conversions: readonly PictureConversion[]
}): Promise<null> {
  const handedOn = new Map<string, () => Sharp>()
  const writes: Promise<unknown>[] = []
  for (const conversion of job.conversions) {
    const { source, output } = conversion
    const pixels = shaped(
      handedOn.get(source)?.() ?? (await (await openPicture(source)).decode()),
      conversion,
    )
    if (job.conversions.some((later) => later.source === output)) {
      const { data, info } = await pixels.raw().toBuffer({ resolveWithObject: true })
      const finished = () =>
        sharp(data, { raw: { width: info.width, height: info.height, channels: info.channels } })
      handedOn.set(output, finished)
      writes.push(encoded(finished(), conversion, PACKING.none).toFile(output))
    } else writes.push(encoded(pixels, conversion, PACKING.quick).toFile(output))
  }
  await Promise.all(writes)
  return null
}

function encoded(pixels: Sharp, { format, quality }: PictureConversion, compressionLevel: number): Sharp {
  if (format === 'png') return pixels.png({ compressionLevel })
  // Tables made for the picture save a few per cent, and take several times as long.
  return pixels.flatten({ background: 'white' }).jpeg({ quality, optimiseCoding: false })
}

/** sharp writes no metadata, so an orientation that the source carries has to be applied here. */
function shaped(pixels: Sharp, { orientation = 1, longEdge }: PictureConversion): Sharp {
  const { mirror, degrees } = UPRIGHT[orientation]
  const upright = pixels.autoOrient().flop(mirror).rotate(degrees)
  return longEdge === undefined ? upright : upright.resize(longEdge, longEdge, { fit: 'inside' })
}
