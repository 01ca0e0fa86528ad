/*
 * Checks that openPicture accepts an overlong SVG when an embedded photo accounts for the length,
 * and refuses it when a path does.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../../../../test/support/scratch-folder'
import { openPicture } from './open-picture'

/** More than the parser takes for one attribute. */
const LONG = 10_500_000

function open(content: string) {
  // The ending matters: openPicture throws for an SVG under any other.
  const path = join(scratchFolder(), 'drawing.svg')
  writeFileSync(path, `<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4">${content}</svg>`)
  return openPicture(path)
}

test('a large photo in a drawing is shown', async () => {
  // Uncompressed, 1650 × 1650 × 3 gives about 8.17 million bytes, which base64 turns into some
  // 10.89 million characters, above LONG.
  const red = { width: 1_650, height: 1_650, channels: 3, background: 'red' } as const
  const photo = (await sharp({ create: red }).png({ compressionLevel: 0 }).toBuffer()).toString('base64')
  expect(photo.length).toBeGreaterThan(LONG)
  const drawing = await open(`<image width="4" height="4" href="data:image/png;base64,${photo}"/>`)
  const pixels = await (await drawing.decode()).raw().toBuffer()
  expect([...pixels.subarray(0, 3)]).toEqual([255, 0, 0])
})

test('a path as long is refused beside a photo too, since to draw it takes minutes', async () => {
  const photo = '<image href="data:image/png;base64,AAAA"/>'
  // Without the photo's data over 10.5 million characters remain, more than PARSER_LIMIT, so the
  // parser keeps its limit.
  await expect(open(`${photo}<path d="M0 0${'h1'.repeat(LONG / 2)}"/>`)).rejects.toThrow('limit')
})
