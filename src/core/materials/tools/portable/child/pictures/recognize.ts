/** The child's job that reads the text in a picture, English and Chinese, with the installed language data. */
import { copyFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import {
  type Block,
  createWorker,
  type Line,
  OEM,
  type OutputFormats,
  type Page,
  PSM,
  type Word,
} from 'tesseract.js'
import { sumOf } from '../../../../../../shared/basics/sum-of'
import { textByHeight, textInOrder } from '../../../page-layout/aligned-text'
import { linesInOrder } from '../../../page-layout/lines'
import type { Placed } from '../../../page-layout/places'
import { clearPage, levelPage, openPage, scaled } from './clear-page'
import { withEvenLines } from './even-lines'
import { type GreyPicture, pictureOf } from './greys'
import { areMostlyLong, type Box, readsAcross } from './reads-across'
import { FAINT, heightOf, signsIn, widthOf } from './signs'
import { trustedLines } from './trusted-lines'

/** In this order: with Chinese first, English words come out with wrong letters and capitals. */
const LANGUAGES = ['eng', 'chi_sim']

/** Enough to see where the text stands. In a large photo of gravel the engine would look for it for a minute. */
const PLACES_PIXELS = 2_200_000

/** In bits for a pixel. Screenshots and scans have up to 3.3, photos more than 5. */
const MOST_SHADES = 4.5

/**
 * Writing covers no larger part of a picture, and its lines are at least so large a part of the ink. Among less than
 * so many pixels of ink, or so many pieces of it, looking for lines takes no time. A dense page has half as many.
 */
const INK = Object.freeze({ most: 0.1, inLines: 0.1, little: 50_000, pieces: 5_000 })

/** The height of a line in pixels: below the first, letters are mistaken for each other; the second reads well. */
const LINE = Object.freeze({ small: 18, usual: 30, clear: 36 })

/** Per cent of confidence, and the part of a text that has it even where a receipt lies on gravel. */
const CLEAR = Object.freeze({ confidence: 85, share: 0.15 })

/** A page of which no more was read clearly, of all the writing seen, is read another way too. */
const MOST = 0.6

/** Below that per cent of confidence, what holds no digit and no long word is more likely a stain. */
const SCRAP = 30
const DIGIT_OR_WORD = /\p{N}|\p{L}{5}/u
/** What is left of a ruled line or of the edge of a sheet. */
const STROKES = /^[|_]+$/

/** `length`: of what was read clearly, in widths of the page. */
type Reading = {
  readonly length: number
  readonly text: () => readonly string[]
}

export async function recognizeText(
  { path }: { readonly path: string },
  workFolder: string,
): Promise<readonly string[]> {
  const [{ page, shrunk, small, isPhoto }, engine] = await Promise.all([
    openSmall(path),
    startEngine(workFolder),
  ])
  const run = async (mode: PSM, picture: GreyPicture, output: Partial<OutputFormats>) => {
    await engine.setParameters({ tessedit_pageseg_mode: mode, user_defined_dpi: `${picture.dpi ?? 0}` })
    const file = await pictureOf(picture).toColourspace('b-w').png({ compressionLevel: 0 }).toBuffer()
    return (await engine.recognize(file, {}, { text: false, ...output })).data
  }
  const inked = withoutGrain(small)
  /** Far quicker than reading the lines. */
  const placesOfLines = async (mode: PSM) => {
    const layout = await run(mode, inked, { layoutBlocks: true })
    // The engine's published types leave it out.
    const { layoutBlocks } = layout as Page & { readonly layoutBlocks: readonly Block[] | null }
    return (layoutBlocks ?? []).flatMap(linesIn).map(({ bbox }) => bbox)
  }

  const read = async (mode: PSM, picture: GreyPicture): Promise<Reading> => {
    const found = ((await run(mode, picture, { blocks: true })).blocks ?? []).map(linesIn)
    const blocks = mode === PSM.AUTO ? found : found.map(withoutScraps)
    const words = blocks.flat().flatMap((line) => line.words)
    const clear = words.filter(({ confidence }) => confidence >= CLEAR.confidence)
    // The lines of a page that lies on its side are not legible, when they are read as rows.
    const isLegible = lettersIn(clear) > CLEAR.share * lettersIn(words)
    return {
      length: isLegible ? lengthOf(clear.map(({ bbox }) => bbox)) / picture.info.width : 0,
      text: () =>
        mode === PSM.SPARSE_TEXT ? writtenOut([blocks.flat()], textOfCells) : writtenOut(blocks, textOfRows),
    }
  }

  const scattered = (await isWriting(small, isPhoto, () => placesOfLines(PSM.AUTO)))
    ? await placesOfLines(PSM.SPARSE_TEXT)
    : []
  // The thick letters of a logo are taken for ground, and the spots in a photo are short. The figures of a chart are too.
  if (scattered.length === 0 || (isPhoto && !areMostlyLong(scattered))) {
    return (await read(PSM.AUTO, await levelPage(page))).text()
  }

  const height = (medianHeight(scattered) * page.info.width) / shrunk.info.width
  const times = height < LINE.small ? LINE.clear / height : 1
  const large = times > 1 ? await scaled(page, times) : page
  const lineHeight = (usualHeight(scattered) * large.info.width) / shrunk.info.width
  const clear = await withEvenLines(await clearPage(large, height * times), large, lineHeight)
  const ways = [
    ...(readsAcross(scattered) ? [PSM.SINGLE_BLOCK, PSM.SPARSE_TEXT] : [PSM.AUTO]).map(
      (mode) => () => read(mode, clear),
    ),
    async () => await read(PSM.AUTO, await levelPage(large)),
  ]
  const seen = lengthOf(scattered) / small.info.width
  let fullest: Reading | null = null
  for (const way of ways) {
    const reading = await way()
    if (reading.length >= (fullest?.length ?? 0)) fullest = reading
    if (reading.length > MOST * seen) break
  }
  return fullest?.text() ?? []
}

/** `shrunk`: just large enough to see where the text stands. `small`: the same, cleared. */
async function openSmall(path: string) {
  const page = await openPage(path)
  const shrunk = await scaled(page, 2, PLACES_PIXELS)
  const isPhoto = (await pictureOf(shrunk).stats()).entropy > MOST_SHADES
  return { page, shrunk, small: await clearPage(shrunk, LINE.usual), isPhoto }
}

function textOfRows(lines: readonly Line[]): string {
  return textInOrder(lines.flatMap(placedWords))
}

/** For lines in any order, each with one cell of a table or more. */
function textOfCells(lines: readonly Line[]): string {
  return textByHeight(lines.flatMap((line) => linesInOrder(placedWords(line)).flat()))
}

function writtenOut(
  blocks: readonly (readonly Line[])[],
  textOf: (lines: readonly Line[]) => string,
): readonly string[] {
  const trusted = new Set(trustedLines(blocks.flat()))
  return blocks.flatMap((block) => {
    const lines = block.filter((line) => trusted.has(line))
    const isUpright = lines.some(({ bbox: { x0, y0, x1, y1 } }) => x1 - x0 > y1 - y0)
    return isUpright ? corrected(textOf(lines)).split('\n') : lines.map(({ text }) => text)
  })
}

/** The engine takes the minus before an amount for a dash or for the Chinese one, and the English "I" for a stroke. */
function corrected(text: string): string {
  return text
    .replace(/(?<!\p{Script=Han} ?)[—一]+-?(?=\p{Sc}?\d)/gu, '-')
    .replace(/(?<!\S)\|(?= \p{Ll})/gu, 'I')
}

/** No more than a blank stands between it and the next word. A ruled line keeps more distance. */
function isPronoun({ words, bbox }: Line, at: number): boolean {
  const [stroke, next] = [words[at], words[at + 1]]
  if (!stroke || !next || !/^\p{Ll}/u.test(next.text)) return false
  return next.bbox.x0 - stroke.bbox.x1 < (bbox.y1 - bbox.y0) / 2
}

function linesIn({ paragraphs }: Block): readonly Line[] {
  return paragraphs.flatMap(({ lines }) => lines)
}

/**
 * Where nothing is darker, the engine takes the faintest grain of a photo for writing, and can look for lines in it for
 * minutes.
 */
function withoutGrain({ data, info }: GreyPicture): GreyPicture {
  return { data: data.map((grey) => (grey < FAINT ? grey : 255)), info }
}

/**
 * Cleared, a photo of fur or gravel is full of spots. Looking for scattered lines among them can take minutes. `places`
 * are those of whole paragraphs, which take less.
 */
async function isWriting(
  picture: GreyPicture,
  isPhoto: boolean,
  places: () => Promise<readonly Box[]>,
): Promise<boolean> {
  const { data, info } = picture
  const { channels } = await pictureOf(picture).stats()
  const ink = (1 - (channels[0]?.mean ?? 255) / 255) * info.width * info.height
  if (ink < INK.little) return true
  if (ink > INK.most * info.width * info.height) return false
  if (!isPhoto && signsIn(data, info.width).length < INK.pieces) return true
  return sumOf(await places(), ({ x0, y0, x1, y1 }) => (x1 - x0) * (y1 - y0)) > INK.inLines * ink
}

function medianHeight(lines: readonly Box[]): number {
  const heights = lines.map(heightOf).sort((a, b) => a - b)
  return heights[Math.floor(heights.length / 2)] ?? LINE.usual
}

/** Half of the text, by its length, stands in lines that are no higher: pieces of a large figure are short. */
function usualHeight(lines: readonly Box[]): number {
  let rest = sumOf(lines, widthOf) / 2
  const sorted = lines.toSorted((a, b) => heightOf(a) - heightOf(b))
  const usual = sorted.find((line) => {
    rest -= widthOf(line)
    return rest <= 0
  })
  return usual ? heightOf(usual) : LINE.usual
}

function lettersIn(words: readonly Word[]): number {
  return sumOf(words, ({ text }) => text.length)
}

/** Of lines or words, even on a page that lies on its side. */
function lengthOf(boxes: readonly Box[]): number {
  return sumOf(boxes, ({ x0, y0, x1, y1 }) => Math.max(x1 - x0, y1 - y0))
}

/** Between the cells of a row the engine sees signs that are none. It doubts the whole row for them; a word vouches for it. */
function withoutScraps(rows: readonly Line[]): readonly Line[] {
  return rows.map((row) => {
    const words = row.words.filter(
      ({ text, confidence }, at) =>
        (confidence >= SCRAP || DIGIT_OR_WORD.test(text)) && (!STROKES.test(text) || isPronoun(row, at)),
    )
    const vouching = words.filter(({ text }) => /[\p{L}\p{N}]/u.test(text))
    return { ...row, words, confidence: Math.max(0, ...vouching.map(({ confidence }) => confidence)) }
  })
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
