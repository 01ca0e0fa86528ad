/** Reads which way up a camera says its picture is. */
import { asBuffer, isJpeg, isPng, isRestart, jpegHeaderSegments, MARKER, pngChunks } from './picture-bytes'

const ORIENTATIONS = [1, 2, 3, 4, 5, 6, 7, 8] as const

/** 1 is upright. */
export type ExifOrientation = (typeof ORIENTATIONS)[number]

const EXIF_HEADER = Buffer.from('Exif\0\0', 'latin1')
const TIFF_MAGIC = 42
const TIFF_HEADER_BYTES = 8
const ENTRY_BYTES = 12
const ORIENTATION_TAG = 274
const SHORT = 3

/** Null when the picture names none, or not beyond doubt. */
export function readExifOrientation(bytes: Uint8Array): ExifOrientation | null {
  const picture = asBuffer(bytes)
  const block = isPng(picture) ? pngExifBlock(picture) : isJpeg(picture) ? jpegExifBlock(picture) : null
  return block === null ? null : orientationIn(block)
}

function pngExifBlock(png: Buffer): Buffer | null {
  for (const { type, data } of pngChunks(png)) {
    if (type === 'eXIf') return data
    if (type === 'IEND') break
  }
  return null
}

function jpegExifBlock(jpeg: Buffer): Buffer | null {
  const hasNoLength = (marker: number) => marker === MARKER.standalone || isRestart(marker)
  for (const { marker, at, length } of jpegHeaderSegments(jpeg, hasNoLength)) {
    if (at + 2 + length > jpeg.length) break
    const data = jpeg.subarray(at + 4, at + 2 + length)
    if (marker === MARKER.exif && EXIF_HEADER.equals(data.subarray(0, EXIF_HEADER.length))) {
      // Offsets in the block count from the TIFF header, so the prefix has to go. The PNG chunk
      // has no such prefix and is returned whole.
      return data.subarray(EXIF_HEADER.length)
    }
  }
  return null
}

function orientationIn(tiff: Buffer): ExifOrientation | null {
  const order = tiff.toString('latin1', 0, 2)
  if (tiff.length < TIFF_HEADER_BYTES || (order !== 'II' && order !== 'MM')) return null
  const short = (at: number) => (order === 'II' ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at))
  const long = (at: number) => (order === 'II' ? tiff.readUInt32LE(at) : tiff.readUInt32BE(at))

  const directory = long(4)
  // The directory cannot start inside the header, and its two-byte entry count must lie within the
  // block before it is read.
  if (short(2) !== TIFF_MAGIC || directory < TIFF_HEADER_BYTES || directory + 2 > tiff.length) return null
  // With the directory at 8 and three entries, the end is 8 + 2 + 36 = 46. A directory that runs
  // past the block is rejected as a whole.
  const end = directory + 2 + short(directory) * ENTRY_BYTES
  if (end > tiff.length) return null

  const values: number[] = []
  for (let entry = directory + 2; entry < end; entry += ENTRY_BYTES) {
    if (short(entry) !== ORIENTATION_TAG) continue
    // An orientation entry of another type or count makes the whole answer null, even if a proper
    // one stands beside it.
    if (short(entry + 2) !== SHORT || long(entry + 4) !== 1) return null
    // A short fills the first two bytes of the four-byte value field, in either byte order.
    values.push(short(entry + 8))
  }
  // Two entries give null even when they agree, and so does a value outside 1 to 8. fitPicture
  // then treats the picture as upright.
  return values.length === 1 ? (ORIENTATIONS.find((each) => each === values[0]) ?? null) : null
}
