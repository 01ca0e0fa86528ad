/** The child's job that reads the text in a picture, English and Chinese, with the installed language data. */
import { copyFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { type Block, createWorker, type Line, OEM, type OutputFormats, type Page, PSM } from 'tesseract.js'
import { sumOf } from '../../../../../../shared/basics/sum-of'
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

/** Per cent of confidence, and the part of a text that has it even where a receipt lies on gravel. */
const CLEAR = Object.freeze({ confidence: 85, share: 0.15 })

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
  const read = async (mode: PSM) =>
    ((await run(mode, picture, { blocks: true })).blocks ?? []).map((block) => linesIn(block))
  const rows = isTable ? await read(PSM.SINGLE_BLOCK) : []
  const columns = isLegible(rows.flat())
    ? rows.map((lines) => lines.map(withoutScraps))
    : await read(PSM.AUTO)
  const trusted = new Set(trustedLines(columns.flat()))
  return columns.flatMap((lines) => writtenOut(lines.filter((line) => trusted.has(line))))
}

function writtenOut(lines: readonly Line[]): readonly string[] {
  const isUpright = lines.some(({ bbox: { x0, y0, x1, y1 } }) => x1 - x0 > y1 - y0)
  return isUpright ? textInOrder(lines.flatMap(placedWords)).split('\n') : lines.map(({ text }) => text)
}

function linesIn({ paragraphs }: Block): readonly Line[] {
  return paragraphs.flatMap(({ lines }) => lines)
}

/** Infinite where there is none. */
function medianHeight(lines: readonly Box[]): number {
  const heights = lines.map(({ y0, y1 }) => y1 - y0).sort((a, b) => a - b)
  return heights[Math.floor(heights.length / 2)] ?? Infinity
}

/** The lines of a page that lies on its side are not, when they are read as rows. */
function isLegible(lines: readonly Line[]): boolean {
  const words = lines.flatMap((line) => line.words)
  const clear = words.filter(({ confidence }) => confidence >= CLEAR.confidence)
  const length = (some: typeof words) => sumOf(some, ({ text }) => text.length)
  return length(clear) > CLEAR.share * length(words)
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
