/** Tells a whole PNG, JPEG, GIF or WebP picture by its bytes, whatever its server calls it. */

type WebImage = { readonly type: string; readonly width: number; readonly height: number }

/** Null for anything else, and for a picture whose end is missing. */
export function sniffWebImage(bytes: Buffer): WebImage | null {
  const image = png(bytes) ?? jpeg(bytes) ?? gif(bytes) ?? webp(bytes)
  return image !== null && image.width > 0 && image.height > 0 ? image : null
}

function holds(bytes: Buffer, at: number, mark: string): boolean {
  return bytes.toString('latin1', at, at + mark.length) === mark
}

function endHolds(bytes: Buffer, last: number, mark: string): boolean {
  return bytes.subarray(-last).includes(mark, 0, 'latin1')
}

function png(bytes: Buffer): WebImage | null {
  if (bytes.length < 33 || !holds(bytes, 0, '\x89PNG\r\n\x1a\n') || !holds(bytes, 12, 'IHDR')) return null
  if (!endHolds(bytes, 32, 'IEND')) return null
  return { type: 'image/png', width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

function jpeg(bytes: Buffer): WebImage | null {
  if (!holds(bytes, 0, '\xff\xd8') || !endHolds(bytes, 4096, '\xff\xd9')) return null
  for (let at = 2; at + 9 < bytes.length && bytes[at] === 0xff; ) {
    const marker = bytes.readUInt8(at + 1)
    const startsFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (startsFrame)
      return { type: 'image/jpeg', width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) }

    const length = bytes.readUInt16BE(at + 2)
    const isFill = marker === 0xff
    const standsAlone = marker === 0x01 || (marker >= 0xd0 && marker <= 0xd9)
    const startsScan = marker === 0xda
    if (isFill) at += 1
    else if (standsAlone) at += 2
    else if (startsScan || length < 2) return null
    else at += 2 + length
  }
  return null
}

function gif(bytes: Buffer): WebImage | null {
  if (bytes.length < 14 || !(holds(bytes, 0, 'GIF87a') || holds(bytes, 0, 'GIF89a'))) return null
  if (!endHolds(bytes, 8, ';')) return null
  const frame = firstFrameOf(bytes)
  if (frame === null) return null
  const width = Math.max(bytes.readUInt16LE(6), frame.width)
  return { type: 'image/gif', width, height: Math.max(bytes.readUInt16LE(8), frame.height) }
}

/** Where it is larger than the picture says of itself, a browser draws the picture that large. */
function firstFrameOf(bytes: Buffer): { readonly width: number; readonly height: number } | null {
  const tableBytes = (flags = 0) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0)
  let at = 13 + tableBytes(bytes[10])
  while (bytes[at] === 0x21) {
    // An extension: its label, then blocks that begin with their length, up to an empty one.
    at += 2
    while (bytes[at]) at += 1 + (bytes[at] ?? 0)
    at += 1
  }
  if (bytes[at] !== 0x2c || at + 9 > bytes.length) return null
  return {
    width: bytes.readUInt16LE(at + 1) + bytes.readUInt16LE(at + 5),
    height: bytes.readUInt16LE(at + 3) + bytes.readUInt16LE(at + 7),
  }
}

function webp(bytes: Buffer): WebImage | null {
  if (bytes.length < 30 || !holds(bytes, 0, 'RIFF') || !holds(bytes, 8, 'WEBP')) return null
  // The container's last byte of padding may be missing.
  if (bytes.readUInt32LE(4) + 8 > bytes.length + 1) return null
  const sized = (width: number, height: number) => ({ type: 'image/webp', width, height })
  if (holds(bytes, 12, 'VP8 ') && holds(bytes, 23, '\x9d\x01\x2a')) {
    return sized(bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff)
  }
  if (holds(bytes, 12, 'VP8L') && bytes[20] === 0x2f) {
    const sides = bytes.readUInt32LE(21)
    return sized(1 + (sides & 0x3fff), 1 + ((sides >>> 14) & 0x3fff))
  }
  return holds(bytes, 12, 'VP8X') ? sized(1 + bytes.readUIntLE(24, 3), 1 + bytes.readUIntLE(27, 3)) : null
}
