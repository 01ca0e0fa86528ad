/*
 * Builds PNG and JPEG bytes piece by piece, or encodes a real photo, and checks what the byte
 * readers and the cleaner make of them. `stripImageMetadata` has to drop whatever does not draw
 * the picture and refuse bytes that it cannot follow, while `sniffImage`, `readExifOrientation`
 * and `detectedImage` have to cope with damaged input without throwing. Shared chunks and segments
 * are recombined from case to case, so that one piece out of place makes the difference.
 */
import sharp from 'sharp'
import { describe, expect, test } from 'vitest'
import {
  chunk,
  exifBlock,
  exifSegment,
  headerChunk,
  hex,
  JPEG_FRAME,
  JPEG_SCAN,
  jpegOf,
  plainPng,
  pngOf,
  segment,
} from '../../../../test/support/materials/pictures'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { detectedImage } from './detected-image'
import { readExifOrientation } from './exif-orientation'
import { sniffImage } from './sniff-image'
import { ImageHygieneError, stripImageMetadata } from './strip-metadata'

const [IHDR, IDAT, IEND] = [headerChunk(), chunk('IDAT', hex('00')), chunk('IEND')]
const SECRET = Buffer.from('where I live')
const photo = () => sharp(sampleBytes('photo.jpg'))

describe('cleaning', () => {
  test('a PNG keeps only the chunks that draw it, in their order', () => {
    // PNG marks a chunk as optional by a small first letter, so the unknown `abCD` may be dropped,
    // while `ABCD` further down must be refused.
    const dropped = ['tEXt', 'iTXt', 'eXIf', 'iCCP', 'acTL', 'abCD'].map((type) => chunk(type, SECRET))
    const kept = [chunk('gAMA'), chunk('PLTE'), chunk('tRNS')]
    expect(stripImageMetadata(pngOf(IHDR, ...dropped, ...kept, IDAT, ...dropped, IEND, SECRET))).toEqual(
      pngOf(IHDR, ...kept, IDAT, IEND),
    )
  })

  test('a JPEG keeps its tables, frame and scans, also with segments between the scans', () => {
    const dropped = [0xe0, 0xe1, 0xe2, 0xed, 0xee, 0xfe].map((marker) => segment(marker, SECRET))
    const table = segment(0xdb, hex('00'))
    // `ff01` is a marker without a length, and `ffff` are fill bytes before the table's own `ff`;
    // neither may come back in the cleaned file.
    const jpeg = jpegOf(...dropped, hex('ff01 ffff'), table, JPEG_FRAME, JPEG_SCAN, ...dropped, JPEG_SCAN)
    expect(stripImageMetadata(Buffer.concat([jpeg, SECRET]))).toEqual(
      jpegOf(table, JPEG_FRAME, JPEG_SCAN, JPEG_SCAN),
    )
  })

  test('a real progressive photo loses its metadata and not one pixel', async () => {
    const tagged = await photo()
      .withExif({ IFD0: { Artist: SECRET.toString() } })
      .jpeg({ progressive: true })
      .toBuffer()
    const cleaned = Buffer.from(stripImageMetadata(tagged))
    // That the secret is in the tagged file is checked too, since its absence afterwards would
    // otherwise prove nothing.
    expect([tagged.includes(SECRET), cleaned.includes(SECRET)]).toEqual([true, false])
    expect((await sharp(cleaned).raw().toBuffer()).equals(await sharp(tagged).raw().toBuffer())).toBe(true)
  })

  // The IHDR of 12 bytes has the right name but not the 13 bytes that the format demands, and
  // `ffffffff` is a length of 4,294,967,295.
  test.each([
    ['UNSUPPORTED: only PNG and JPEG pictures are handled', Buffer.from('GIF89a')],
    ['UNSUPPORTED: critical chunk ABCD', pngOf(IHDR, chunk('ABCD'), IDAT, IEND)],
    ['UNSUPPORTED: four components (CMYK)', jpegOf(segment(0xc0, hex('08 0002 0003 04')), JPEG_SCAN)],
    ['CORRUPT: a chunk is longer than the file', pngOf(IHDR, hex('ffffffff'), IDAT)],
    ['CORRUPT: the first chunk is not IHDR', pngOf(chunk('IHDR', Buffer.alloc(12)), IDAT, IEND)],
    ['CORRUPT: a second IHDR', pngOf(IHDR, IHDR, IDAT, IEND)],
    ['CORRUPT: no image data', pngOf(IHDR, IEND)],
    ['CORRUPT: no IEND chunk', pngOf(IHDR, IDAT)],
    ['CORRUPT: a marker that cannot start a segment', jpegOf(hex('ffd0'), JPEG_FRAME, JPEG_SCAN)],
    ['CORRUPT: a scan before any frame header', jpegOf(JPEG_SCAN, JPEG_FRAME)],
    ['CORRUPT: no scan', jpegOf(JPEG_FRAME)],
    ['CORRUPT: the scan has no end', jpegOf(JPEG_FRAME, JPEG_SCAN).subarray(0, -1)],
  ])('%s', (message, bytes) => {
    expect(() => stripImageMetadata(bytes)).toThrow(`IMAGE_${message}`)
  })
})

// An orientation counts only as a single SHORT from 1 to 8. The LONG holds `0006` in its first two
// bytes, so a reader that ignored the type would answer 6.
test.each([
  ['big-endian', exifBlock(6), 6],
  ['little-endian', hex('4949 2a00 08000000 0100 1201 0300 01000000 0800 0000'), 8],
  ['out of range', exifBlock(9), null],
  ['stored as a LONG', hex('4d4d 002a 00000008 0001 0112 0004 00000001 00060000'), null],
  ['given twice', hex(`4d4d 002a 00000008 0002 ${'0112 0003 00000001 00060000'.repeat(2)}`), null],
  ['cut short', exifBlock(6).subarray(0, -1), null],
])('an orientation %s', (_, block, orientation) => {
  // The first 0xe1 segment holds no EXIF block, so the reader has to go on to the next one.
  expect(readExifOrientation(jpegOf(segment(0xe1, SECRET), exifSegment(block), JPEG_FRAME))).toBe(orientation)
  expect(readExifOrientation(pngOf(IHDR, chunk('eXIf', block), IDAT, IEND))).toBe(orientation)
})

test.each([
  ['fill bytes', hex('ff')],
  ['markers', hex('ff01')],
  ['segments', segment(0xe0, Buffer.alloc(0))],
])('a JPEG header of thousands of %s is not read to its end', (_, unit) => {
  const after = (count: number) =>
    jpegOf(...Array<Buffer>(count).fill(unit), exifSegment(exifBlock(6)), JPEG_FRAME)
  const read = (count: number) => [sniffImage(after(count))?.width, readExifOrientation(after(count))]
  // `jpegHeaderSegments` gives up after 4096 steps: 1,000 units leave the frame within reach,
  // 10,000 do not, and then neither width nor orientation is found.
  expect([read(1_000), read(10_000)]).toEqual([
    [3, 6],
    [undefined, null],
  ])
})

describe('telling pictures apart', () => {
  test.each([
    ['png', () => photo().png()],
    ['jpg', () => photo().jpeg()],
    ['gif', () => photo().gif()],
    ['webp', () => photo().webp()],
    ['webp', () => photo().webp({ lossless: true })],
    ['webp', () => photo().ensureAlpha(0.5).webp()],
  ])('a real %s is whole, and no longer with a byte more', async (extension, encode) => {
    const bytes = await encode().toBuffer()
    const facts = { extension, width: 300, height: 200, animated: false }
    expect(detectedImage(bytes)).toMatchObject({ ...facts, complete: true })
    // `complete` means that the picture ends exactly where the bytes do, so a single byte behind
    // it undoes that and leaves the other facts alone.
    expect(detectedImage(Buffer.concat([bytes, hex('00')]))).toMatchObject({ ...facts, complete: false })
  })

  test('more than one frame is an animation', async () => {
    const frames = sharp([sampleBytes('photo.jpg'), await photo().flip().toBuffer()], {
      join: { animated: true },
    })
    const animations = [
      await frames.gif().toBuffer(),
      await frames.webp().toBuffer(),
      pngOf(IHDR, chunk('acTL'), IDAT, IEND),
    ]
    for (const bytes of animations)
      expect(detectedImage(bytes)).toMatchObject({ animated: true, complete: true })
  })

  test('a picture cut at any byte is never whole, and makes no reader stumble', async () => {
    const tiny = photo().resize(4).withMetadata({ orientation: 3 })
    const real = [await tiny.gif().toBuffer(), await tiny.webp().toBuffer()]
    for (const whole of [...real, plainPng(), jpegOf(exifSegment(exifBlock(3)), JPEG_FRAME, JPEG_SCAN)]) {
      for (let length = 0; length < whole.length; length += 1) {
        const cut = whole.subarray(0, length)
        expect(detectedImage(cut)?.complete).not.toBe(true)
        expect(() => [sniffImage(cut), readExifOrientation(cut)]).not.toThrow()
        // GIF and WebP are refused by the cleaner at any length, as it handles only PNG and JPEG;
        // the other two show that each cut is noticed.
        expect(() => stripImageMetadata(cut)).toThrow(ImageHygieneError)
      }
    }
  })
})
