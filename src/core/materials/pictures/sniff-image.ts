/** Type and size of the two kinds of picture that a vendor is sent, from the header alone. */
import type { OutgoingPicture } from '../picture-plan-types'
import {
  asBuffer,
  isFrameHeader,
  isJpeg,
  isPng,
  isRestart,
  jpegHeaderSegments,
  MARKER,
} from './picture-bytes'

export type SniffedImage = {
  readonly mediaType: OutgoingPicture['mediaType']
  readonly width: number
  readonly height: number
}

/**
 * Null where the picture is neither format, or where its header ends before the size.
 */
export function sniffImage(bytes: Uint8Array): SniffedImage | null {
  if (isPng(bytes)) return sniffPng(asBuffer(bytes))
  return isJpeg(bytes) ? sniffJpeg(asBuffer(bytes)) : null
}

function sniffPng(png: Buffer): SniffedImage | null {
  // The signature takes 8 bytes, then the chunk's length and type 4 each: the type stands at 12,
  // the width at 16, and the height ends at 24.
  if (png.length < 24 || png.toString('latin1', 12, 16) !== 'IHDR') return null
  return { mediaType: 'image/png', width: png.readUInt32BE(16), height: png.readUInt32BE(20) }
}

function sniffJpeg(jpeg: Buffer): SniffedImage | null {
  const hasNoLength = (marker: number) =>
    marker <= MARKER.standalone || marker === MARKER.start || isRestart(marker)
  for (const { marker, at } of jpegHeaderSegments(jpeg, hasNoLength)) {
    if (!isFrameHeader(marker)) continue
    // After marker (2 bytes), length (2) and precision (1) comes the height at 5, then the width
    // at 7, which ends at 9.
    if (at + 9 > jpeg.length) break
    return { mediaType: 'image/jpeg', width: jpeg.readUInt16BE(at + 7), height: jpeg.readUInt16BE(at + 5) }
  }
  return null
}
