/**
 * Rewrites a PNG or JPEG so that it keeps only what draws the picture: camera and place data, comments,
 * profiles and thumbnails never reach a vendor. What is kept is listed; nothing is decoded.
 */
import {
  asBuffer,
  CHUNK_FRAME_BYTES,
  isFrameHeader,
  isJpeg,
  isPng,
  isRestart,
  MARKER,
  PNG_SIGNATURE,
} from './picture-bytes'

export class ImageHygieneError extends Error {
  override readonly name = 'ImageHygieneError'

  constructor(
    readonly code: 'IMAGE_CORRUPT' | 'IMAGE_UNSUPPORTED',
    reason: string,
  ) {
    super(`${code}: ${reason}`)
  }
}

const corrupt = (reason: string) => new ImageHygieneError('IMAGE_CORRUPT', reason)
const unsupported = (reason: string) => new ImageHygieneError('IMAGE_UNSUPPORTED', reason)

// biome-ignore format: one list, read as a whole
const PNG_KEPT: ReadonlySet<string> = new Set([
  'IHDR', 'PLTE', 'IDAT', 'IEND', 'tRNS', 'gAMA', 'cHRM', 'sRGB', 'sBIT', 'bKGD',
])
const IHDR_BYTES = 13

/** Quantisation and Huffman tables, arithmetic conditioning, restart interval, number of lines. */
const JPEG_TABLES: ReadonlySet<number> = new Set([0xdb, 0xc4, 0xcc, 0xdd, 0xdc])

/** The cleaned picture, in the same format. Throws an `ImageHygieneError`. */
export function stripImageMetadata(bytes: Uint8Array): Uint8Array {
  if (isPng(bytes)) return stripPng(asBuffer(bytes))
  if (isJpeg(bytes)) return stripJpeg(asBuffer(bytes))
  throw unsupported('only PNG and JPEG pictures are handled')
}

function stripPng(png: Buffer): Buffer {
  const kept: Buffer[] = [PNG_SIGNATURE]
  let hasData = false
  for (let at = PNG_SIGNATURE.length; at < png.length; ) {
    const { type, end } = checkedChunk(png, at)
    if (PNG_KEPT.has(type)) kept.push(png.subarray(at, end))
    else if (/^[A-Z]/.test(type)) throw unsupported(`critical chunk ${type}`)
    hasData ||= type === 'IDAT'
    if (type === 'IEND') {
      if (!hasData) throw corrupt('no image data')
      return Buffer.concat(kept)
    }
    at = end
  }
  throw corrupt('no IEND chunk')
}

function checkedChunk(png: Buffer, at: number): { readonly type: string; readonly end: number } {
  if (png.length - at < CHUNK_FRAME_BYTES) throw corrupt('a chunk is cut short')
  const length = png.readUInt32BE(at)
  const end = at + CHUNK_FRAME_BYTES + length
  if (end > png.length) throw corrupt('a chunk is longer than the file')
  const type = png.toString('latin1', at + 4, at + 8)
  if (!/^[A-Za-z]{4}$/.test(type)) throw corrupt('a chunk type is not four letters')
  const isFirst = at === PNG_SIGNATURE.length
  if (isFirst && (type !== 'IHDR' || length !== IHDR_BYTES)) throw corrupt('the first chunk is not IHDR')
  if (!isFirst && type === 'IHDR') throw corrupt('a second IHDR')
  return { type, end }
}

function stripJpeg(jpeg: Buffer): Buffer {
  const kept = [jpeg.subarray(0, 2)]
  let hasFrame = false
  let hasScan = false
  for (let next = 2; ; ) {
    const at = markerAt(jpeg, next)
    const marker = jpeg.readUInt8(at + 1)
    if (marker === MARKER.end) {
      if (!hasFrame) throw corrupt('no frame header')
      if (!hasScan) throw corrupt('no scan')
      return Buffer.concat([...kept, jpeg.subarray(at, at + 2)])
    }
    if (marker === MARKER.standalone) {
      next = at + 2
      continue
    }
    next = segmentEnd(jpeg, at, marker)
    if (marker === MARKER.scan) {
      if (!hasFrame) throw corrupt('a scan before any frame header')
      hasScan = true
      next = scanEnd(jpeg, next)
    } else if (isFrameHeader(marker)) {
      checkFrameHeader(jpeg.subarray(at + 2, next))
      hasFrame = true
    } else if (!JPEG_TABLES.has(marker)) continue
    kept.push(jpeg.subarray(at, next))
  }
}

/** Where the marker that must stand at `from` begins, past any fill bytes. */
function markerAt(jpeg: Buffer, from: number): number {
  if (jpeg[from] !== MARKER.lead) throw corrupt('expected a marker')
  const second = afterFill(jpeg, from)
  if (second === jpeg.length) throw corrupt('the file ends inside a marker')
  return second - 1
}

function afterFill(jpeg: Buffer, from: number): number {
  let at = from
  while (jpeg[at] === MARKER.lead) at += 1
  return at
}

function segmentEnd(jpeg: Buffer, at: number, marker: number): number {
  if (marker === MARKER.stuffed || marker === MARKER.start || isRestart(marker)) {
    throw corrupt('a marker that cannot start a segment')
  }
  if (at + 4 > jpeg.length) throw corrupt('a segment is cut short')
  const length = jpeg.readUInt16BE(at + 2)
  if (length < 2 || at + 2 + length > jpeg.length) throw corrupt('a segment is longer than the file')
  return at + 2 + length
}

/** `header` begins with the segment's length. */
function checkFrameHeader(header: Buffer): void {
  const components = header[7]
  if (components === undefined) throw corrupt('a frame header is too short')
  // Their colours mean nothing without the application segment that is dropped.
  if (components === 4) throw unsupported('four components (CMYK)')
  if (components === 0) throw corrupt('a frame without components')
}

/** The first marker after a scan's data; stuffed bytes and restart markers belong to the data. */
function scanEnd(jpeg: Buffer, from: number): number {
  for (let at = jpeg.indexOf(MARKER.lead, from); at !== -1; ) {
    const second = afterFill(jpeg, at)
    const marker = jpeg[second]
    if (marker === undefined) break
    if (marker !== MARKER.stuffed && !isRestart(marker)) return at
    at = jpeg.indexOf(MARKER.lead, second)
  }
  throw corrupt('the scan has no end')
}
