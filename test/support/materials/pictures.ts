/** Pictures for tests that need a certain chunk, segment or size, built byte by byte, and the grain of a photo. */
import sharp, { type Sharp } from 'sharp'
import { PNG_SIGNATURE } from '../../../src/core/materials/pictures/picture-bytes'

export function hex(text: string): Buffer {
  return Buffer.from(text.replaceAll(' ', ''), 'hex')
}

/** With a checksum of zeros, which nothing but a decoder looks at. */
export function chunk(type: string, data: Buffer = Buffer.alloc(0)): Buffer {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  return Buffer.concat([length, Buffer.from(type, 'latin1'), data, Buffer.alloc(4)])
}

export function headerChunk(width = 2, height = 1): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  return chunk('IHDR', header)
}

export function pngOf(...chunks: readonly Buffer[]): Buffer {
  return Buffer.concat([PNG_SIGNATURE, ...chunks])
}

/** A clean PNG in form, of exactly that many bytes; it does not decode. */
export function plainPng({ bytes = 60, width = 2, height = 1 } = {}): Buffer {
  return pngOf(headerChunk(width, height), chunk('IDAT', Buffer.alloc(bytes - 57)), chunk('IEND'))
}

export function segment(marker: number, data: Buffer): Buffer {
  const head = Buffer.from([0xff, marker, 0, 0])
  head.writeUInt16BE(data.length + 2, 2)
  return Buffer.concat([head, data])
}

/** A frame header of 3 by 2 pixels, and a scan that holds a stuffed byte and a restart marker. */
export const JPEG_FRAME = segment(0xc0, hex('08 0002 0003 01'))
export const JPEG_SCAN = Buffer.concat([segment(0xda, hex('01')), hex('12 ff00 34 ffd0 56')])

export function jpegOf(...segments: readonly Buffer[]): Buffer {
  return Buffer.concat([hex('ffd8'), ...segments, hex('ffd9')])
}

/** A big-endian EXIF block that names the orientation. */
export function exifBlock(orientation: number): Buffer {
  return hex(`4d4d 002a 00000008 0001 0112 0003 00000001 000${orientation} 0000`)
}

export function exifSegment(block: Buffer): Buffer {
  return segment(0xe1, Buffer.concat([Buffer.from('Exif\0\0'), block]))
}

/** Greys that scatter around the middle one, alike at each call: in some such pictures the engine sees lines, in others none. */
export function grain(width: number, height: number, middle: number, spread: number): Sharp {
  let state = 1
  const next = () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
  const greys = Uint8ClampedArray.from(
    { length: width * height },
    () => middle + 2 * spread * (next() + next() + next() - 1.5),
  )
  return sharp(greys, { raw: { width, height, channels: 1 } })
}
