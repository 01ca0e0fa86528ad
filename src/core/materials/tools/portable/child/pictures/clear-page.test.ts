/*
 * Draws bold words on a white page and checks whether `clearPages` gives a second version of it
 * beside the first.
 */
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { scratchFolder } from '../../../../../../../test/support/scratch-folder'
import { clearPages, openPage } from './clear-page'

const LINE_HEIGHT = 24

test.each([
  ['a heading', 2.5, false],
  ['a balance', 4, true],
])('%s, %d times as high as a line: cleared in two ways is %s', async (_, times, isTwofold) => {
  const path = join(scratchFolder(), 'page.png')
  const words = `<text x="40" y="200" font-family="sans-serif" font-weight="bold" font-size="${times * LINE_HEIGHT}">Total 58.36</text>`
  const page = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="500"><rect width="900" height="500" fill="white"/>${words}</svg>`
  await sharp(Buffer.from(page)).png().toFile(path)
  const [, thick] = await clearPages(await openPage(path), LINE_HEIGHT)
  expect(thick !== null).toBe(isTwofold)
})
