/** What every reader of PNG and JPEG bytes needs to know of the two formats. */

export const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])

/** Length, type and checksum around the data of a PNG chunk. */
export const CHUNK_FRAME_BYTES = 12

/** The second byte of the JPEG markers; the first is always `lead`. */
export const MARKER = Object.freeze({
  lead: 0xff,
  stuffed: 0x00,
  standalone: 0x01,
  start: 0xd8,
  end: 0xd9,
  scan: 0xda,
  exif: 0xe1,
})

/** The same memory, with the methods that read numbers and text. */
export function asBuffer(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}

export function isPng(bytes: Uint8Array): boolean {
  return PNG_SIGNATURE.equals(bytes.subarray(0, PNG_SIGNATURE.length))
}

export function isJpeg(bytes: Uint8Array): boolean {
  return bytes[0] === MARKER.lead && bytes[1] === MARKER.start
}

/** GIF, WebP, TIFF and BigTIFF, BMP, and the first box of HEIC and AVIF. */
const OTHER_RASTER_SIGNATURES = /^(?:GIF8[79]a|RIFF.{4}WEBP|II[*+]\0|MM\0[*+]|BM|\0\0..ftyp)/s

/** Whether the bytes begin like a picture of pixels in any format that may be attached. */
export function beginsLikeRaster(bytes: Uint8Array): boolean {
  return (
    isPng(bytes) || isJpeg(bytes) || OTHER_RASTER_SIGNATURES.test(asBuffer(bytes).toString('latin1', 0, 12))
  )
}

export function isFrameHeader(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc
}

export function isRestart(marker: number): boolean {
  return marker >= 0xd0 && marker <= 0xd7
}

type PngChunk = { readonly type: string; readonly data: Buffer; readonly end: number }

/** The chunks of a PNG, up to the first that is not whole. */
export function* pngChunks(png: Buffer): Generator<PngChunk> {
  for (let at = PNG_SIGNATURE.length; at + CHUNK_FRAME_BYTES <= png.length; ) {
    const end = at + CHUNK_FRAME_BYTES + png.readUInt32BE(at)
    if (end > png.length) return
    yield { type: png.toString('latin1', at + 4, at + 8), data: png.subarray(at + 8, end - 4), end }
    at = end
  }
}

/** `at` is where the marker stands; `length` counts itself and may reach past the end of the bytes. */
type JpegSegment = { readonly marker: number; readonly at: number; readonly length: number }

/** No camera writes so many segments and fill bytes. Millions of them would hold the event loop. */
const MOST_STEPS = 4096

/** The segments before a JPEG's first scan, up to the first thing that is no segment. */
export function* jpegHeaderSegments(
  jpeg: Buffer,
  hasNoLength: (marker: number) => boolean,
): Generator<JpegSegment> {
  let at = 2
  for (let steps = 0; steps < MOST_STEPS && at + 4 <= jpeg.length && jpeg[at] === MARKER.lead; steps += 1) {
    const marker = jpeg.readUInt8(at + 1)
    if (marker === MARKER.scan || marker === MARKER.end) return
    if (marker === MARKER.lead) at += 1
    else if (hasNoLength(marker)) at += 2
    else {
      const length = jpeg.readUInt16BE(at + 2)
      if (length < 2) return
      yield { marker, at, length }
      at += 2 + length
    }
  }
}
