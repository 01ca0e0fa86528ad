/*
 * Checks rasterizePdf from both ends. Most tests make a PDF, hand it to the real renderer through
 * `render`, and look at the pages in the parsed report. The table of faulty reports puts a
 * scripted run in the renderer's place, so that the checks on the report are reached with known
 * numbers. All of them start from one REQUEST and replace the fields they care about.
 */
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { barFont } from '../../../../../test/support/materials/font-maker'
import { type MadePage, pdfOf } from '../../../../../test/support/materials/pdf-maker'
import { scratchFolder } from '../../../../../test/support/scratch-folder'
import { chatReaderTools } from '../../tools'
import { type RasterRequest, rasterizePdf } from './rasterize'

const { pdfrender, runner } = chatReaderTools()
const REQUEST: RasterRequest = {
  rasterizer: pdfrender ?? [''],
  pdf: '',
  outdir: '',
  dpi: 110,
  maxPages: 100,
  timeoutMs: 60_000,
}

/**
 * The output folder is named after a PDF in a new scratch folder, so it does not exist yet, as the
 * request demands. `request` is spread last and so wins over the defaults. A failed run throws its
 * reason and stderr, which puts both in the test's message.
 */
async function render(pages: readonly MadePage[], request: Partial<RasterRequest> = {}) {
  const pdf = join(scratchFolder(), 'input.pdf')
  writeFileSync(pdf, pdfOf(pages))
  const result = await rasterizePdf(runner, { ...REQUEST, pdf, outdir: `${pdf}.pages`, ...request })
  if (!result.ok) throw new Error(`${result.reason} ${result.stderr}`)
  return result.output.pages
}

// 909 by 1286 pixels at 110 dpi is about 595 by 842 points, an A4 sheet.
test('the chosen pages come in the order asked, as pictures that show them', async () => {
  const [half, blank] = await render([{}, {}, { ink: 0.5 }], { pageIndices: [3, 1] })
  expect(blank).toMatchObject({ index: 1, width: 909, height: 1286, ink_fraction: 0, scale_reduced: false })
  expect(half?.ink_fraction).toBeCloseTo(0.5)
  const pixels = await sharp(half?.png).raw().toBuffer()
  // Three bytes a pixel, so no alpha channel. The first byte is white and the last black: the ink
  // reaches the end of the picture.
  expect([pixels.length, pixels.at(0), pixels.at(-1)]).toEqual([909 * 1286 * 3, 255, 0])
})

// A poster of 14,000 points would be about 21,389 pixels a side at 110 dpi, far over 4 million in
// all. The strip of 14,400 by 3 has only about 100,000 pixels, yet is reduced too.
test('huge pages are scaled down into the budget, and ordinary ones stay sharp', async () => {
  const poster: MadePage = { size: [14_000, 14_000] }
  const pages = await render([poster, {}, poster, { size: [14_400, 3] }], { maxTotalPixels: 4_000_000 })
  expect(pages.map((page) => page.scale_reduced)).toEqual([true, false, true, true])
})

// A page holds 50 lines of 441 characters, so a hundred pages come to 2.2 million. At 2 dpi the
// pictures cost next to nothing.
test('the report on a hundred crowded pages stays readable', async () => {
  const text = `${'many words '.repeat(40)}\n`.repeat(50)
  expect(
    await render(
      Array.from({ length: 100 }, () => ({ text })),
      { dpi: 2 },
    ),
  ).toHaveLength(100)
})

/** Has the system name this font for Chinese. A Mac is not asked: it has its own in known places. */
function installFont(font: Buffer): void {
  const folder = scratchFolder()
  writeFileSync(join(folder, 'font.ttf'), font)
  // Answers whatever it is asked with the path of the font. Without the executable bit it could
  // not be run.
  writeFileSync(join(folder, 'fc-match'), `#!/bin/sh\nprintf %s '${folder}/font.ttf'`, { mode: 0o755 })
  // In front of the old PATH, so that it is found before a real fc-match.
  vi.stubEnv('PATH', folder + delimiter + process.env['PATH'])
  onTestFinished(() => void vi.unstubAllEnvs())
}

test('Chinese in a font that the file only names is drawn', async () => {
  installFont(barFont({ 一: 0.1, 藏: 0.8, 赢: 0.8, 餐: 0.8 }))
  const [one, dense] = await render([{ chinese: '一一一' }, { chinese: '藏赢餐' }])
  expect(dense?.text).toBe('藏赢餐')
  expect(one?.ink_fraction).toBeGreaterThan(0)
  expect(dense?.ink_fraction).toBeGreaterThan(3 * Number(one?.ink_fraction))
})

// Pages 1 and 2 of 3 are asked for. The doubled 1 and the page 4 fail the coverage check before
// the order is compared. Two pages of 10 by 10 make 200 pixels, one over the budget of 199. The
// last case fails because a stop deadline is set and the scripted run does not say that its
// termination was confirmed.
test.each([
  [[2, 1], {}, 'raster:page_selection_mismatch'],
  [[1, 1], {}, 'raster:invalid_coverage'],
  [[1, 4], {}, 'raster:invalid_coverage'],
  [[0], {}, 'raster:unparsable_output'],
  [[1, 2], { maxTotalPixels: 199 }, 'raster:pixel_budget'],
  [[1, 2], { stopDeadline: { remaining: () => 1 } }, 'raster:termination_unconfirmed'],
])('a report of the pages %j, asked with %j, is %s', async (numbers, request, reason) => {
  const row = { width: 10, height: 10, png: '/p.png', ink_fraction: 0, text_len: 0, text: '' }
  const pages = numbers.map((index) => ({ ...row, index }))
  const stdout = JSON.stringify({ page_count: 3, rendered_pages: pages.length, dpi: 110, pages })
  const run = async () => ({ exitCode: 0, signal: null, timedOut: false, stdout, stderr: '', durationMs: 1 })
  expect(await rasterizePdf(run, { ...REQUEST, pageIndices: [1, 2], ...request })).toMatchObject({ reason })
})

// An empty list, a duplicate, a number above RASTER_LIMITS.pageNumber and a fraction: each is
// refused before anything is started.
test.each([[[]], [[1, 1]], [[10_001]], [[1.5]]])('the pages %j cannot be asked for', async (pageIndices) => {
  await expect(rasterizePdf(runner, { ...REQUEST, pageIndices })).rejects.toThrow('OfficePageIndicesInvalid')
})
