/** Real pictures through the tools of the system that the tests run on, whichever it is. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { expect, test, vi } from 'vitest'
import { grain, plainPng } from '../../../../test/support/materials/pictures'
import { SAMPLE_WORDS, sampleBytes, sampleFile } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import type { ImageExtension } from '../../../shared/material-limits'
import { bodyOf } from '../material-reading'
import { chatReaderTools } from '../tools'
import { validateImageBytes } from './decode-check'
import { detectedImage, invalidImage } from './detected-image'
import { fitPicture, hygienePictures, IMAGE_FIT } from './fit-picture'
import { OCR_NOTE, readChatImage } from './read-image'

// A reading starts several programs, which a busy machine makes slow.
vi.setConfig({ testTimeout: 90_000 })

const tools = chatReaderTools()
/**
 * A new pipeline for each call, because sharp's methods change the instance they are called on.
 */
const lease = () => sharp(sampleBytes('lease.png'))

// `unflatten` makes the white paper of the WebP transparent, so the words must also be read where
// nothing lies behind them.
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
/**
 * The type demands a sample for every extension that may be attached except `svg`, so a new one
 * cannot pass the type check without being tried here.
 */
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
  // Only the long edge is asked for; the samples are not higher than wide, so it is their width
  // that becomes 32.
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

type Text = readonly [x: number, y: number, text: string]
type Look = {
  readonly size?: number
  readonly ink?: string
  readonly paper?: string
  readonly lines?: string
}

/** `texts`: what stands where, as its left edge, its baseline and itself. `lines`: a path. */
function written(width: number, height: number, texts: readonly Text[], look: Look = {}): Sharp {
  // The texts go into the SVG unescaped, which lets a caller pass a `tspan` as text; a plain `&`
  // or `<` would have to be written as an entity. Lines are an eighth of the letter size thick,
  // 3.75 pixels at 30.
  const { size = 30, ink = 'black', paper = 'white', lines = '' } = look
  const marks = texts.map(([x, y, text]) => `<text x="${x}" y="${y}">${text}</text>`)
  const style = `font-family="sans-serif" font-size="${size}" fill="${ink}"`
  return sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" ${style}><rect width="100%" height="100%" fill="${paper}"/><path d="${lines}" stroke="${ink}" stroke-width="${size / 8}"/>${marks.join('')}</svg>`,
    ),
  )
}

test('a long screenshot is read in parts, and none of its lines is cut', async () => {
  // At 600 by 2400 the picture counts as tall: it is higher than 1568 and than three times its
  // width, 1800. The last baseline lies at 60 + 45 * 50 = 2310, still inside.
  const rows = Array.from({ length: 46 }, (_, index) => `Payment ${200 + index} of ${10 + index}.35`)
  const screenshot = written(
    600,
    2400,
    rows.map((row, index) => [40, 60 + index * 50, row]),
  )
  const reading = await readChatImage(await screenshot.png().toBuffer(), 'png', farDeadline(), tools)
  expect(bodyOf(reading).split('\n')).toEqual(rows)
  const { image, pictures = [] } = await hygienePictures(reading, tools, farDeadline())
  // The whole picture is shrunk to the seat limit, while the first part, checked below, keeps its
  // full width of 600.
  expect((await sharp(image).metadata()).height).toBe(1568)
  expect(pictures.map(({ label }) => label)).toEqual(['part 1 of 2', 'part 2 of 2'])
  expect((await sharp(pictures[0]?.png).metadata()).width).toBe(600)
})

// Skipped on macOS, so this layout is promised for the other systems only.
test.runIf(process.platform !== 'darwin').each([
  ['straight', 0],
  ['askew', -3],
  ['very askew', 8],
])('on a receipt that lies %s each price stands beside its item', async (_, degrees) => {
  const items = ['Eggs', 'Milk', 'Bread', 'Butter', 'Apples', 'Coffee', 'Rice', 'Cheese']
  // The prices run from 1.20 to 8.27 and differ in each row, so one that slips to a neighbouring
  // line is noticed.
  const price = (index: number) => `${index + 1}.${index + 20}`
  const cells = items.flatMap((item, index) => [
    [50, 80 + index * 44, item] as const,
    [480, 80 + index * 44, price(index)] as const,
  ])
  const photo = await written(620, 480, cells).rotate(degrees, { background: '#6b5a48' }).jpeg().toBuffer()
  const lines = bodyOf(await readChatImage(photo, 'jpg', farDeadline(), tools)).split('\n')
  expect(lines.map((line) => line.trim().replace(/ +/, ' '))).toEqual(
    items.map((item, index) => `${item} ${price(index)}`),
  )
})

test.runIf(process.platform !== 'darwin')('an empty first cell of a scanned table shows', async () => {
  const days = ['1 March', '', '3 March', '4 March', '']
  const cells = days.flatMap((day, index) => [
    [50, 80 + index * 50, day] as const,
    [300, 80 + index * 50, `Payment ${index + 1}`] as const,
    [700, 80 + index * 50, `${index + 21}.50`] as const,
  ])
  const scan = await written(900, 380, cells).png().toBuffer()
  const lines = bodyOf(await readChatImage(scan, 'png', farDeadline(), tools)).split('\n')
  // Two or more spaces are taken as the border of a column: the second line becomes `Payment 2 |
  // 22.50`, without a day before it.
  expect(lines.map((line) => line.trim().replace(/ {2,}/g, ' | '))).toEqual(
    days.map((day, index) => `${day && `${day} | `}Payment ${index + 1} | ${index + 21}.50`),
  )
  // A row without a day must begin with nine spaces or more, and a row with one must not.
  expect(lines.map((line) => /^ {9}/.test(line))).toEqual(days.map((day) => day === ''))
})

/**
 * Empty cells stand in each column but the first, so a figure that slides into the gap beside it
 * ends up under the wrong heading.
 */
const REPORT = [
  ['Test', 'Result', 'Limit', 'Before'],
  ['Iron', '11.2', '', '12.0'],
  ['Haemoglobin', '', '16.0', '14.7'],
  ['Glucose', '5.4', '5.8', ''],
  ['Other substance', '8.7', '', '9.1'],
  ['Sodium', '139', '145', '141'],
  ['Potassium', '', '5.1', '4.1'],
]

/** The report with letters of that size, and lines around its cells. */
function report({ isRuled = false, size = 30, ...look }: Look & { readonly isRuled?: boolean }): Sharp {
  // All measures are multiples of the letter size: at 30 the columns begin at 30, 360, 510 and
  // 660, and 810 is the right edge of the table.
  const lefts = [1, 12, 17, 22, 27].map((left) => left * size)
  const rows = REPORT.map((_, row) => (1 + 2 * row) * size)
  const bottom = (1 + 2 * rows.length) * size
  const lines = [
    ...lefts.map((x) => `M${x} ${size}V${bottom}`),
    ...[...rows, bottom].map((y) => `M${size} ${y}H${27 * size}`),
  ]
  // Each row is two letter sizes high and its text sits a little above the lower line: at 30 the
  // first baseline is 72, between lines at 30 and 90.
  const texts = REPORT.flatMap((cells, row) =>
    cells.map((cell, at) => [(lefts[at] ?? 0) + size / 2, (2.4 + 2 * row) * size, cell] as const),
  )
  return written(28 * size, bottom + size, texts, { ...look, size, lines: isRuled ? lines.join('') : '' })
}

const DARK = { ink: '#ddd', paper: '#1c1c1e' }

test.runIf(process.platform !== 'darwin').each([
  ['a scan', report({})],
  ['a dark screenshot', report(DARK)],
  ['small print', report({ size: 11 })],
  ['a table with thick lines', report({ isRuled: true })],
  ['a dark one with thick lines', report({ ...DARK, isRuled: true })],
  ['one that lies askew', report({ isRuled: true }).rotate(2.4, { background: 'white' })],
])('in %s each figure stands under its heading', async (_, picture) => {
  const reading = await readChatImage(await picture.png().toBuffer(), 'png', farDeadline(), tools)
  const [head = '', ...rows] = bodyOf(reading).split('\n')
  // A letter's width to the left is still below it.
  const starts = REPORT[0]?.map((heading) => Math.max(0, head.indexOf(heading) - 1)) ?? []
  // Each row is cut at the positions of the headings; for the last column `starts[at + 1]` is
  // undefined, so the cut runs to the end of the line.
  const cells = rows.map((row) => starts.map((from, at) => row.slice(from, starts[at + 1]).trim()))
  expect([head.trim().split(/ +/), ...cells]).toEqual(REPORT)
})

const CARDS = [
  ['#2e7d32', 'Balance', '13.34'],
  ['#1565c0', 'This month', '-34.21'],
  ['#7e57c2', 'Savings', '17.56'],
  ['#263238', 'Last week', '1,088.81'],
] as const
const BELOW = [
  'Groceries at the corner shop 12.30',
  'Monthly rent of the flat 640.00',
  'Train to the coast 38.50',
]

test.runIf(process.platform !== 'darwin').each([
  ['twice', 66, 'normal'],
  ['four times', 120, 'bold'],
])('figures %s as high as the other lines are read whole on cards of any colour', async (_, size, weight) => {
  const [width, height] = [size * 6, size + 90]
  const cards = CARDS.map(async ([paper, title, amount], at) => {
    const figures = `<tspan font-size="${size}" font-weight="${weight}">${amount}</tspan>`
    const texts = [[20, 42, title] as const, [20, 60 + size * 0.8, figures] as const]
    const input = await written(width, height, texts, { paper, ink: 'white' }).png().toBuffer()
    // Two cards to a row, 30 pixels apart: at 66 a card is 396 by 156, so the second begins 456
    // from the left and the third 216 from the top.
    return { input, left: 30 + (at % 2) * (width + 30), top: 30 + Math.floor(at / 2) * (height + 30) }
  })
  const top = 140 + 2 * height
  const rows = BELOW.map((row, at) => [30, top + at * 60, row] as const)
  const page = written(2 * width + 90, top + 180, rows).composite(await Promise.all(cards))
  const text = bodyOf(await readChatImage(await page.png().toBuffer(), 'png', farDeadline(), tools))
  // The titles hold no digits, so this must find just the amounts of the cards, row by row, and
  // then those of the lines below. A lost sign, comma or digit breaks it.
  expect(text.match(/-?\d[\d.,]*/g)).toEqual([
    ...CARDS.map(([, , amount]) => amount),
    '12.30',
    '640.00',
    '38.50',
  ])
})

const LEFT = [
  ...['They found apple trees and roses', 'and a pond that nobody in the', 'village remembered. Since then'],
  ...['a group of neighbours has met', 'there on Saturdays to clear the', 'paths and to mend the old walls.'],
]
const RIGHT = [
  ...[
    'The work is slow, but everybody',
    'brings something to eat, and in',
    'the evening there is music. Next',
  ],
  ...['year the school will plant beans', 'along the south wall and sell', 'them at the market in the town.'],
]

test('a letter in two columns is read column by column', async () => {
  // The columns begin at 60 and 700 and share their baselines, so reading straight across would
  // mix a left line with a right one.
  const columns = [LEFT, RIGHT].flatMap((lines, column) =>
    lines.map((line, row) => [60 + column * 640, 80 + row * 44, line] as const),
  )
  const letter = await written(1300, 400, columns).png().toBuffer()
  const reading = await readChatImage(letter, 'png', farDeadline(), tools)
  expect(bodyOf(reading).split('\n')).toEqual([...LEFT, ...RIGHT])
})

test.runIf(process.platform !== 'darwin')('a letter that lies on its side is read', async () => {
  const texts = [...LEFT, ...RIGHT].map((line, row) => [60, 80 + row * 44, line] as const)
  // The pixels themselves are turned and no orientation is recorded, so only the look of the text
  // tells which way is up.
  const letter = await written(640, 640, texts).rotate(90).png().toBuffer()
  const reading = await readChatImage(letter, 'png', farDeadline(), tools)
  expect(bodyOf(reading).split('\n')).toEqual([...LEFT, ...RIGHT])
})

const DIARY = [
  'Measured at 07:15, before breakfast.',
  'Your target is 4.4 to 7.2. Talk to your',
  'doctor if it is often higher than that.',
]
/**
 * The unit stands outside the `tspan` and keeps the page's size of 30, so small letters follow
 * figures up to five times as high on one line.
 */
const large = (size: number, figure: string, unit = '') =>
  `<text x="40" y="190"><tspan font-size="${size}" font-weight="bold" fill="#d32f2f">${figure}</tspan> ${unit}</text>`

// The heading is large without being a lone figure: its words must survive as well as its year.
test.runIf(process.platform !== 'darwin').each([
  ['a reading in a diary', large(150, '16.7', 'mmol/L'), '16.7 mmol/L'],
  ['a smaller one', large(90, '5.6', 'mmol/L'), '5.6 mmol/L'],
  ['a share', large(150, '76 %'), '76 %'],
  ['a heading', large(66, 'Garden of 1974'), 'Garden of 1974'],
])('%s, far higher than the other lines, is read as it stands', async (_, marks, text) => {
  const lines = DIARY.map((line, row) => `<text x="40" y="${270 + row * 44}">${line}</text>`).join('')
  const page = `<svg xmlns="http://www.w3.org/2000/svg" width="660" height="400" font-family="sans-serif" font-size="30"><rect width="100%" height="100%" fill="white"/>${marks}${lines}</svg>`
  const picture = await sharp(Buffer.from(page)).png().toBuffer()
  const read = bodyOf(await readChatImage(picture, 'png', farDeadline(), tools)).split('\n')
  expect(read.map((line) => line.trim().replace(/ +/g, ' '))).toEqual([text, ...DIARY])
})

test('a single line, cut out of a screenshot, is read', async () => {
  const line = await written(330, 24, [[4, 18, 'Paid on Friday: 24550']], { size: 18 })
    .png()
    .toBuffer()
  expect(bodyOf(await readChatImage(line, 'png', farDeadline(), tools))).toBe('Paid on Friday: 24550')
})

test('a tall photo stays whole', async () => {
  // 500 by 2000 counts as tall and so may be cut, but without any text `readChatImage` leaves the
  // parts out and only the whole picture remains.
  const photo = await sharp(sampleBytes('photo.jpg')).resize(500, 2000, { fit: 'fill' }).jpeg().toBuffer()
  const { image, pictures } = await readChatImage(photo, 'jpg', farDeadline(), tools)
  expect((await sharp(image).metadata()).height).toBe(1568)
  expect(pictures).toBeUndefined()
})

test.each([
  ['of gravel, full of what may be letters,', () => grain(1_200, 900, 128, 60).resize(2_400)],
  ['of a white wall, with nothing but faint grain,', () => grain(750, 1_000, 230, 30).resize(3_000)],
])('a photo %s is read in its time', async (_, photo) => {
  const { text } = await readChatImage(await photo().jpeg().toBuffer(), 'jpg', farDeadline(), tools)
  // Grain must not be taken for letters, and a reading without text stays the empty string, with
  // no note added to it.
  expect(text).toBe('')
})

test('a photo gives no text, and arrives upright, inside its limit and without its metadata', async () => {
  // The photo is stored as 3000 by 2000, and orientation 6 says that it lies on its side. Upright
  // it is 2000 by 3000, and 2000 * 1568 / 3000 gives the width of 1045 expected below.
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
  // Six different greys in three by two pixels give each turn and mirroring a pattern of its own.
  // Orientation 1 is left out of the list, as it is upright already.
  const sixGreys = sharp(Buffer.from([0, 50, 100, 150, 200, 250]), {
    raw: { width: 3, height: 2, channels: 1 },
  })
  const lying = await sixGreys.withMetadata({ orientation }).png().toBuffer()
  const fitted = (await fitPicture(lying, tools, farDeadline())) ?? undefined
  const pixels = (picture: Sharp) => picture.removeAlpha().raw().toBuffer()
  // sharp's own turning is the measure; the colour profile is ignored so that no conversion alters
  // the greys.
  expect(await pixels(sharp(fitted))).toEqual(await pixels(sharp(lying, { ignoreIcc: true }).autoOrient()))
})

test.each([
  ['a cut JPEG', 'jpg', sampleBytes('photo.jpg').subarray(0, 3_000)],
  ['a text', 'png', sampleBytes('lease.txt')],
])('%s is not read', async (_, extension, bytes) => {
  // The cut JPEG still passes `beginsLikeRaster`, which looks at the first bytes alone, so a later
  // step has to refuse it; both cases come out under the same code.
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
  // The two run side by side, so the end of the one after 20 ms must not take the other down with
  // it.
  expect(await Promise.all([recognize(60_000), recognize(20)])).toMatchObject([
    { status: 'complete' },
    { reason: 'timeout' },
  ])
  // A missing file is reported as an outcome; the promise does not reject.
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
    // The file that the SVG names does exist beside it, so an empty result means that it was not
    // drawn, not that it was not there.
    writeFileSync(join(folder, 'photo.jpg'), sampleBytes('photo.jpg'))
    await tools.convertPictures([{ source, output, format: 'png', longEdge: 300 }], farDeadline())
    expect(await sharp(output).metadata()).toMatchObject({ width: 300, height: 200 })
    // The last channel is the alpha; a maximum of 0 means that every pixel is transparent.
    expect((await sharp(output).stats()).channels.at(-1)?.max).toBe(0)
    // Under another ending it would pass by the sanitiser.
    await expect(readChatImage(svg, 'png', farDeadline(), tools)).rejects.toThrow(
      'ATTACHMENT_EXTRACTION_FAILED',
    )
  },
)
