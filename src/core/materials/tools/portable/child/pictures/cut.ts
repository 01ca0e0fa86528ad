/** The child's job that cuts a tall picture, such as a long screenshot, into parts, between its lines of text. */
import { dirname, join } from 'node:path'
import type { Sharp } from 'sharp'
import { IMAGE_LIMITS } from '../../../../pictures/image-limits'
import type { PictureCopies } from '../../../picture-tools'
import { PACKING } from './convert'
import { openPicture } from './open-picture'
import { sharp } from './sharp'

/** How many times as high as wide a part is. The small copy of a phone's screen is still easy to read then. */
const PART_HEIGHT = 2.5
const MAX_PARTS = 20
/** How far a cut may lie from an even share of the height, as a part of that share. */
const LEEWAY = 0.15
/** The changes along a row without writing, as a part of those along the fullest row nearby. One letter makes more. */
const CALM = 0.01

export async function cutPicture({ source }: { readonly source: string }): Promise<readonly PictureCopies[]> {
  const picture = (await (await openPicture(source)).decode()).autoOrient().flatten({ background: 'white' })
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  const { width, channels } = info
  const rowBytes = width * channels
  const changes = changesByRow(data, rowBytes, channels)
  const ends = [...cuts(changes, width), changes.length]

  return await Promise.all(
    ends.map(async (end, index) => {
      const start = ends[index - 1] ?? 0
      // A part of the same memory: sharp's own ways to cut copy all pixels for each part.
      const rows = data.subarray(start * rowBytes, end * rowBytes)
      const part = () => sharp(rows, { raw: { width, height: end - start, channels } })
      const copy = (name: string) => join(dirname(source), `${name}-${index + 1}.png`)
      const [ocr, seat] = [copy('ocr'), copy('seat')]
      await write(part(), IMAGE_LIMITS.ocrEdge, PACKING.none, ocr)
      await write(part(), IMAGE_LIMITS.seatEdge, PACKING.quick, seat)
      return { ocr, seat }
    }),
  )
}

/** How much the pixels change along each row. */
function changesByRow(pixels: Uint8Array, rowBytes: number, channels: number): Uint32Array {
  return new Uint32Array(pixels.length / rowBytes).map((_, row) => {
    let sum = 0
    for (let at = row * rowBytes + channels, end = (row + 1) * rowBytes; at < end; at++) {
      sum += Math.abs((pixels[at] ?? 0) - (pixels[at - channels] ?? 0))
    }
    return sum
  })
}

function* cuts(changes: Uint32Array, width: number): Generator<number> {
  const partHeight = Math.max(PART_HEIGHT * width, IMAGE_LIMITS.seatEdge)
  let top = 0
  for (let parts = Math.min(MAX_PARTS, Math.ceil(changes.length / partHeight)); parts > 1; parts--) {
    const share = (changes.length - top) / parts
    const from = Math.round(top + share * (1 - LEEWAY))
    top = from + middleOfGap(changes.subarray(from, top + share * (1 + LEEWAY)))
    yield top
  }
}

/** The middle of the largest gap between lines; where there is none, the calmest row. */
function middleOfGap(changes: Uint32Array): number {
  const sorted = changes.toSorted()
  const [least, most] = [sorted[0] ?? 0, sorted.at(-1) ?? 0]
  let [gap, largest, middle] = [0, 0, 0]
  for (const [row, change] of changes.entries()) {
    gap = change <= least + CALM * (most - least) ? gap + 1 : 0
    if (gap <= largest) continue
    largest = gap
    middle = row - Math.floor(gap / 2)
  }
  return middle
}

async function write(part: Sharp, edge: number, compressionLevel: number, path: string): Promise<void> {
  await part
    .resize(edge, edge, { fit: 'inside', withoutEnlargement: true })
    .png({ compressionLevel })
    .toFile(path)
}
