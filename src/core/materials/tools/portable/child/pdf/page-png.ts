/** A rendered page as a PNG. Written here because loading a picture library would take longer than the page. */
import { crc32, deflateSync } from 'node:zlib'
import type { Pixels } from './pdfium'

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
/** Eight bits a channel, red, green and blue, and the standard methods. */
const PIXEL_FORMAT = [8, 2, 0, 0, 0]
/** Higher levels take several times as long for a few percent. */
const DEFLATE_LEVEL = 3
/** A channel darker than this is ink; the paper of a scan is seldom quite white. */
const INK_BELOW = 240

export function pagePng({ width, height, stride, data }: Pixels): Buffer {
  const rowBytes = 3 * width
  // Each row begins with its filter, 0 for none.
  const rows = Buffer.alloc((1 + rowBytes) * height)
  for (let y = 0; y < height; y++) {
    rows.set(data.subarray(y * stride, y * stride + rowBytes), y * (1 + rowBytes) + 1)
  }
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', Buffer.concat([uint32(width), uint32(height), Buffer.from(PIXEL_FORMAT)])),
    chunk('IDAT', deflateSync(rows, { level: DEFLATE_LEVEL })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** The share of the page that is not paper. */
export function inkFraction({ width, height, stride, data }: Pixels): number {
  let inked = 0
  for (let y = 0; y < height; y++) {
    for (let at = y * stride, end = at + 3 * width; at < end; at += 3) {
      if (Math.min(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0) < INK_BELOW) inked++
    }
  }
  return inked / (width * height)
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))])
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
