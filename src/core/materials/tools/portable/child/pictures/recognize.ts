/** The child's job that reads the text in a picture, English and Chinese, with the installed language data. */
import { copyFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { type Block, createWorker, type Line, OEM, type OutputFormats, type Page, PSM } from 'tesseract.js'
import { textInOrder } from '../../../page-layout/aligned-text'
import type { Placed } from '../../../page-layout/places'
import { clearPage, type GreyPicture, scaled } from './clear-page'
import { areMostlyLong, type Box, readsAcross } from './reads-across'
import { trustedLines } from './trusted-lines'

/** In this order: with Chinese first, English words come out with wrong letters and capitals. */
const LANGUAGES = ['eng', 'chi_sim']

/** Enough to see where the text stands. In a large photo of gravel the engine would look for it for a minute. */
const PLACES_PIXELS = 2_200_000

/** For each line or spot, how many lines in columns the engine sees on a page with text. In gravel it is one of 60. */
const LEAST_LINES = 0.05

/** The height of a line in pixels: below the first, letters are mistaken for each other; the second reads well. */
const LINE = Object.freeze({ small: 18, clear: 36 })

/** Below that per cent of confidence, what holds no digit is more likely a stain than a word. */
const SCRAP = 30

export async function recognizeText(
  { path }: { readonly path: string },
  workFolder: string,
): Promise<readonly string[]> {
  const [page, engine] = await Promise.all([clearPage(path), startEngine(workFolder)])
  const run = async (mode: PSM, { data }: GreyPicture, output: Partial<OutputFormats>) => {
    await engine.setParameters({ tessedit_pageseg_mode: mode })
    return (await engine.recognize(data, {}, { text: false, ...output })).data
  }
  const small = await scaled(page, 1, PLACES_PIXELS)
  /** Far quicker than reading the lines. */
  const placesOfLines = async (mode: PSM) => {
    const layout = await run(mode, small, { layoutBlocks: true })
    // The engine's published types leave it out.
    const { layoutBlocks } = layout as Page & { readonly layoutBlocks: readonly Block[] | null }
    return (layoutBlocks ?? []).flatMap(linesIn).map(({ bbox }) => bbox)
  }

  const scattered = await placesOfLines(PSM.SPARSE_TEXT)
  const isTable =
    readsAcross(scattered) &&
    (areMostlyLong(scattered) || (await placesOfLines(PSM.AUTO)).length > LEAST_LINES * scattered.length)
  const height = (medianHeight(scattered) * page.info.width) / small.info.width
  const picture = height < LINE.small ? await scaled(page, LINE.clear / height) : page
  const { blocks } = await run(isTable ? PSM.SINGLE_BLOCK : PSM.AUTO, picture, { blocks: true })
  const columns = (blocks ?? []).map((block) => linesIn(block).map(isTable ? withoutScraps : (line) => line))
  const trusted = new Set(trustedLines(columns.flat()))
  return columns.flatMap((lines) =>
    textInOrder(lines.filter((line) => trusted.has(line)).flatMap(placedWords)).split('\n'),
  )
}

function linesIn({ paragraphs }: Block): readonly Line[] {
  return paragraphs.flatMap(({ lines }) => lines)
}

/** Infinite where there is none. */
function medianHeight(lines: readonly Box[]): number {
  const heights = lines.map(({ y0, y1 }) => y1 - y0).sort((a, b) => a - b)
  return heights[Math.floor(heights.length / 2)] ?? Infinity
}

/** Between the cells of a row the engine sees signs that are none. It doubts the whole row for them; a word vouches for it. */
function withoutScraps(row: Line): Line {
  const words = row.words.filter(({ text, confidence }) => confidence >= SCRAP || /\p{N}/u.test(text))
  const vouching = words.filter(({ text }) => /[\p{L}\p{N}]/u.test(text))
  return { ...row, words, confidence: Math.max(0, ...vouching.map(({ confidence }) => confidence)) }
}

/** The words of a line and the blanks between them. The engine parts Chinese words too, where there is none. */
function placedWords({ text, bbox: { y0, y1 }, words }: Line): readonly Placed[] {
  // The engine's boxes end with the ink; a line is higher.
  const edge = (y1 - y0) / 4
  let end = 0
  return words.flatMap((word) => {
    const box = [word.bbox.x0, -y1 - edge, word.bbox.x1, -y0 + edge] as const
    end = text.indexOf(word.text, end) + word.text.length
    return [
      { text: word.text, box },
      { text: /^\s?/.exec(text.slice(end))?.[0] ?? '', box },
    ]
  })
}

/** The engine wants all its languages in one folder, and would download them if it were given none. */
async function startEngine(folder: string) {
  const { resolve } = createRequire(import.meta.url)
  for (const language of LANGUAGES) {
    const file = `${language}.traineddata.gz`
    await copyFile(resolve(`@tesseract.js-data/${language}/4.0.0_best_int/${file}`), join(folder, file))
  }
  const engine = await createWorker(LANGUAGES, OEM.LSTM_ONLY, { langPath: folder, cacheMethod: 'none' })
  // Without it there is a blank between any two Chinese characters.
  await engine.setParameters({ preserve_interword_spaces: '1' })
  return engine
}
