/** How long a photo of 12 megapixels takes until its text can be recognised, and to be fitted for a seat call. */
import { performance } from 'node:perf_hooks'
import sharp from 'sharp'
import { fitPicture } from '../../src/core/materials/pictures/fit-picture'
import { readChatImage } from '../../src/core/materials/pictures/read-image'
import { chatReaderTools } from '../../src/core/materials/tools'
import type { ReaderTools } from '../../src/core/materials/tools/reader-tools'
import { sampleBytes } from '../support/sample-files'
import { median, type Row } from './rows'

/**
 * Times three ways with one generated photo: reading it up to recognition, fitting the picture
 * that such a reading hands on, and fitting the photo itself. One reading runs untimed beforehand,
 * because the second row needs its `image`. `row` awaits each round before the next and holds all
 * three to the same limit.
 */
const ROUNDS = 5
const SIZE = Object.freeze({ width: 4000, height: 3000 })

export async function run(): Promise<Row[]> {
  const photo = await cameraPhoto()
  const tools: ReaderTools = {
    ...chatReaderTools(),
    // Answers at once, so the timed reading ends where recognition would begin.
    recognizeText: async () => ({
      status: 'unavailable',
      engine: '',
      reason: 'recognition_failed',
      durationMs: 0,
    }),
  }
  // The deadline is set at each call, so later rounds have as much time as the first.
  const read = () => readChatImage(photo, 'jpg', Date.now() + 60_000, tools)
  const fitting = async (picture: Uint8Array | undefined) => {
    const fitted = picture && (await fitPicture(picture, tools, Date.now() + 60_000))
    // Without this, a missing picture would skip the fitting and count as a very fast round.
    if (!fitted) throw new Error('The photo was not fitted')
  }
  const { image } = await read()
  return [
    await row('12 megapixels, until recognition starts', read),
    await row('its copy for the seats fitted', () => fitting(image)),
    await row('12 megapixels turned and fitted directly', () => fitting(photo)),
  ]
}

/** On its side and with a sensor's grain, as a camera writes it. */
async function cameraPhoto(): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const
  // Orientation 6 stores the picture lying down, so a reader has to turn it before use.
  return await sharp(sampleBytes('photo.jpg'))
    .resize(SIZE)
    .composite([{ input: { create: { ...SIZE, channels: 3, background: 'grey', noise } }, blend: 'overlay' }])
    .withMetadata({ orientation: 6 })
    .jpeg({ quality: 90 })
    .toBuffer()
}

async function row(name: string, work: () => Promise<unknown>): Promise<Row> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return { name, value: median(times), unit: 'ms', limit: 1_000 }
}
