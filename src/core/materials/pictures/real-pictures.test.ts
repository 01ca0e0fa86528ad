/** Real pictures through the tools of the system that the tests run on, whichever it is. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { expect, test, vi } from 'vitest'
import { plainPng } from '../../../../test/support/materials/pictures'
import { SAMPLE_WORDS, sampleBytes, sampleFile } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import type { ImageExtension } from '../../../shared/material-limits'
import { chatReaderTools } from '../tools'
import { validateImageBytes } from './decode-check'
import { detectedImage, invalidImage } from './detected-image'
import { fitPicture, hygienePictures, IMAGE_FIT } from './fit-picture'
import { OCR_NOTE, readChatImage } from './read-image'

// A reading starts several programs, which a busy machine makes slow.
vi.setConfig({ testTimeout: 90_000 })

const tools = chatReaderTools()
const lease = () => sharp(sampleBytes('lease.png'))

test.each([
  ['png', async () => sampleBytes('lease.png')],
  ['heic', async () => sampleBytes('lease.heic')],
  ['bmp', async () => sampleBytes('lease.bmp')],
  ['tiff', () => lease().tiff().toBuffer()],
  ['webp', () => lease().unflatten().webp({ lossless: true }).toBuffer()],
])('the English and Chinese words of a %s are read', async (extension, make) => {
  const { text, tool, image, limitations } = await readChatImage(
    await make(),
    extension,
    farDeadline(),
    tools,
  )
  expect(limitations).toEqual([OCR_NOTE])
  expect(text).toContain(SAMPLE_WORDS.en)
  expect(text).toContain(SAMPLE_WORDS.zh.slice(0, 4))
  expect(tool).toBe(tools.ocrTool)
  expect((await sharp(image).metadata()).width).toBe((await lease().metadata()).width)
})

const small = () => lease().resize(64)
const SAMPLES: Readonly<Record<Exclude<ImageExtension, 'svg'>, () => Promise<Buffer>>> = {
  png: () => small().png().toBuffer(),
  jpg: () => small().jpeg().toBuffer(),
  jpeg: () => small().jpeg().toBuffer(),
  webp: () => small().webp().toBuffer(),
  gif: () => small().gif().toBuffer(),
  tif: () => small().tiff().toBuffer(),
  tiff: () => small().tiff().toBuffer(),
  avif: () => small().avif().toBuffer(),
  heic: async () => sampleBytes('lease.heic'),
  heif: async () => sampleBytes('lease.heic'),
  bmp: async () => sampleBytes('lease.bmp'),
}

test.each(Object.entries(SAMPLES))('a %s, which can be attached, can be opened', async (extension, make) => {
  const folder = scratchFolder()
  const [source, output] = [join(folder, `input.${extension}`), join(folder, 'output.png')]
  writeFileSync(source, await make())
  await tools.convertPictures([{ source, output, format: 'png', longEdge: 32 }], farDeadline())
  expect((await sharp(output).metadata()).width).toBe(32)
})

test('a scan of several pages does not pass for read whole', async () => {
  const page = sampleBytes('lease.png')
  const scan = await sharp([page, page], { join: { animated: true } })
    .tiff()
    .toBuffer()
  const { text, partial } = await readChatImage(scan, 'tif', farDeadline(), tools)
  expect(text).toContain(SAMPLE_WORDS.en)
  expect(text).toContain('only the first page is read')
  expect(partial).toBe(true)
})

test('a photo gives no text, and arrives upright, inside its limit and without its metadata', async () => {
  const photo = await sharp(sampleBytes('photo.jpg'))
    .resize(3000)
    .withMetadata({ orientation: 6 })
    .withExifMerge({ IFD0: { Artist: 'Ada Private' } })
    .toBuffer()
  const { image = Buffer.alloc(0), ...reading } = await hygienePictures(
    await readChatImage(photo, 'jpg', farDeadline(), tools),
    tools,
    farDeadline(),
  )
  expect(reading).toEqual({ text: '', tool: tools.ocrTool, limitations: [OCR_NOTE] })
  expect(detectedImage(image)).toMatchObject({ width: 1045, height: 1568, complete: true })
  expect(image.length).toBeLessThanOrEqual(IMAGE_FIT.maxBytes)
  expect(Buffer.from(image).includes('Ada Private')).toBe(false)
})

test.each([2, 3, 4, 5, 6, 7, 8])('orientation %i is brought upright', async (orientation) => {
  const sixGreys = sharp(Buffer.from([0, 50, 100, 150, 200, 250]), {
    raw: { width: 3, height: 2, channels: 1 },
  })
  const lying = await sixGreys.withMetadata({ orientation }).png().toBuffer()
  const fitted = (await fitPicture(lying, tools, farDeadline())) ?? undefined
  const pixels = (picture: Sharp) => picture.removeAlpha().raw().toBuffer()
  expect(await pixels(sharp(fitted))).toEqual(await pixels(sharp(lying, { ignoreIcc: true }).autoOrient()))
})

test.each([
  ['a cut JPEG', 'jpg', sampleBytes('photo.jpg').subarray(0, 3_000)],
  ['a text', 'png', sampleBytes('lease.txt')],
])('%s is not read', async (_, extension, bytes) => {
  await expect(readChatImage(bytes, extension, farDeadline(), tools)).rejects.toThrow(
    'ATTACHMENT_EXTRACTION_FAILED',
  )
})

test.each([
  ['INVALID_CONTENT', plainPng()],
  ['SIZE_LIMIT', plainPng({ width: 4097, height: 4096 })],
])('the decode check refuses with %s', async (code, bytes) => {
  const facts = detectedImage(bytes) ?? invalidImage('png')
  await expect(validateImageBytes(bytes, facts, 'a.png', farDeadline(), tools)).rejects.toThrow(
    `ATTACHMENT_${code}: a.png`,
  )
})

test('a recognition ends at its own time-out, and leaves another one running', async () => {
  const recognize = (timeoutMs: number) => tools.recognizeText(sampleFile('lease.png'), timeoutMs)
  expect(await Promise.all([recognize(60_000), recognize(20)])).toMatchObject([
    { status: 'complete' },
    { reason: 'timeout' },
  ])
  expect(await tools.recognizeText(join(scratchFolder(), 'gone.png'))).toMatchObject({
    reason: 'file_missing',
  })
})

test.runIf(process.platform !== 'darwin')(
  'the bundled renderer shows nothing of the files beside an SVG',
  async () => {
    const folder = scratchFolder()
    const [source, output] = [join(folder, 'input.svg'), join(folder, 'raster.png')]
    const svg = Buffer.from(
      '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><image href="photo.jpg" width="30" height="20"/></svg>',
    )
    writeFileSync(source, svg)
    writeFileSync(join(folder, 'photo.jpg'), sampleBytes('photo.jpg'))
    await tools.convertPictures([{ source, output, format: 'png', longEdge: 300 }], farDeadline())
    expect(await sharp(output).metadata()).toMatchObject({ width: 300, height: 200 })
    expect((await sharp(output).stats()).channels.at(-1)?.max).toBe(0)
    // Under another ending it would pass by the sanitiser.
    await expect(readChatImage(svg, 'png', farDeadline(), tools)).rejects.toThrow(
      'ATTACHMENT_EXTRACTION_FAILED',
    )
  },
)
