/** Tells PNG, JPEG, GIF and WebP apart by their bytes, with their size and whether they are still and whole. */
import {
  asBuffer,
  isFrameHeader,
  isJpeg,
  isPng,
  jpegHeaderSegments,
  MARKER,
  pngChunks,
} from './picture-bytes'

const MIME_BY_EXTENSION = Object.freeze({
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
} as const)

type ImageExtension = keyof typeof MIME_BY_EXTENSION

export type ImageFacts = {
  readonly mime: (typeof MIME_BY_EXTENSION)[ImageExtension]
  readonly extension: ImageExtension
  /** 0 where the header could not be read. */
  readonly width: number
  readonly height: number
  readonly animated: boolean
  /** The bytes end exactly where the format says that they end. */
  readonly complete: boolean
}

type Size = Pick<ImageFacts, 'width' | 'height'>

const GIF_BLOCK = Object.freeze({ trailer: 0x3b, extension: 0x21, image: 0x2c })
const GIF_DESCRIPTOR_BYTES = 9

/** Null for bytes that begin with none of the four signatures. */
export function detectedImage(picture: Uint8Array): ImageFacts | null {
  const bytes = asBuffer(picture)
  const text = (from: number, to: number) => bytes.toString('latin1', from, to)
  if (isPng(bytes)) return pngInfo(bytes)
  if (isJpeg(bytes)) return jpegInfo(bytes)
  if (text(0, 6) === 'GIF87a' || text(0, 6) === 'GIF89a') return gifInfo(bytes)
  return text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP' ? webpInfo(bytes) : null
}

/** The facts of a picture whose header is too short to read. */
export function invalidImage(extension: ImageExtension): ImageFacts {
  const mime = MIME_BY_EXTENSION[extension]
  return { mime, extension, width: 0, height: 0, animated: false, complete: false }
}

function pngInfo(png: Buffer): ImageFacts {
  // The signature takes 8 bytes and the header chunk 25, so the size fields at 16 and 20 can be
  // read from here on.
  if (png.length < 33) return invalidImage('png')
  let [hasData, animated, complete] = [false, false, false]
  for (const { type, data, end } of pngChunks(png)) {
    hasData ||= type === 'IDAT'
    animated ||= type === 'acTL'
    if (type !== 'IEND') continue
    // The end chunk must be empty, follow some image data and close the file; bytes after it make
    // the picture incomplete.
    complete = hasData && data.length === 0 && end === png.length
    break
  }
  return {
    ...invalidImage('png'),
    width: png.readUInt32BE(16),
    height: png.readUInt32BE(20),
    animated,
    complete,
  }
}

function jpegInfo(jpeg: Buffer): ImageFacts {
  let size: Size | null = null
  const hasNoLength = (marker: number) => marker === MARKER.start || marker === MARKER.standalone
  for (const { marker, at, length } of jpegHeaderSegments(jpeg, hasNoLength)) {
    // Counted from the marker, the height stands at 5 and the width at 7, so a segment length of 7
    // is the least that covers both.
    if (!isFrameHeader(marker) || length < 7 || at + 2 + length > jpeg.length) continue
    size = { width: jpeg.readUInt16BE(at + 7), height: jpeg.readUInt16BE(at + 5) }
  }
  return {
    ...invalidImage('jpg'),
    ...size,
    complete: jpeg.at(-2) === MARKER.lead && jpeg.at(-1) === MARKER.end,
  }
}

export function gifInfo(picture: Uint8Array): ImageFacts {
  const gif = asBuffer(picture)
  if (gif.length < 14) return invalidImage('gif')
  let frames = 0
  // The signature and screen descriptor take 13 bytes, and the flags at 10 tell how large a colour
  // table follows.
  let at = 13 + colourTableBytes(gif.readUInt8(10))
  for (;;) {
    // Two bytes, the introducer and the label, come before the sub-blocks of an extension.
    if (gif[at] === GIF_BLOCK.extension) at = afterSubBlocks(gif, at + 2)
    else if (gif[at] === GIF_BLOCK.image && at + GIF_DESCRIPTOR_BYTES < gif.length) {
      const flags = at + GIF_DESCRIPTOR_BYTES
      // A frame may bring its own colour table. After it comes one byte for the code size, and
      // then the sub-blocks.
      const codeSize = flags + 1 + colourTableBytes(gif.readUInt8(flags))
      at = afterSubBlocks(gif, codeSize + 1)
      frames += 1
    } else break
  }
  return {
    ...invalidImage('gif'),
    width: gif.readUInt16LE(6),
    height: gif.readUInt16LE(8),
    animated: frames > 1,
    complete: frames > 0 && gif[at] === GIF_BLOCK.trailer && at === gif.length - 1,
  }
}

function colourTableBytes(flags: number): number {
  // The low three bits give the size as a power of two, at three bytes a colour: flags of 0xf7
  // mean 256 colours, so 768 bytes.
  return flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0
}

function afterSubBlocks(gif: Buffer, from: number): number {
  let at = from
  // Stops at the zero size that closes the chain, or past the end of the bytes, where the size is
  // undefined. With sizes 3 and 0 from position 20 on, the zero is at 24 and the result is 25. In
  // a truncated file the result lies beyond the end, so gifInfo finds no trailer there.
  for (let size = gif[at]; size; size = gif[at]) at += 1 + size
  return at + 1
}

function webpInfo(webp: Buffer): ImageFacts {
  // The furthest field that webpSize reads ends at byte 29.
  if (webp.length < 30) return invalidImage('webp')
  const form = webp.toString('latin1', 12, 16)
  // An unknown form gives a null size, which spreads to nothing and leaves the zeros in place.
  return {
    ...invalidImage('webp'),
    ...webpSize(webp, form),
    animated: form === 'VP8X' && (webp.readUInt8(20) & 0b10) !== 0,
    complete: webp.readUInt32LE(4) + 8 === webp.length,
  }
}

function webpSize(webp: Buffer, form: string): Size | null {
  const low14 = (bits: number) => bits & 0x3fff
  switch (form) {
    case 'VP8X':
      return { width: webp.readUIntLE(24, 3) + 1, height: webp.readUIntLE(27, 3) + 1 }
    case 'VP8 ':
      // The two bits above each 14-bit size hold a scaling hint and are masked off.
      return { width: low14(webp.readUInt16LE(26)), height: low14(webp.readUInt16LE(28)) }
    case 'VP8L':
      // Both sizes are stored less one in a single number: 802915 holds 99 in its low 14 bits and
      // 49 in the next 14, which means 100 by 50.
      return { width: low14(webp.readUInt32LE(21)) + 1, height: low14(webp.readUInt32LE(21) >>> 14) + 1 }
    default:
      return null
  }
}
