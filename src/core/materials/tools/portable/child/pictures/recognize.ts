/** The child's job that reads the text in a picture, English and Chinese, with the installed language data. */
import { copyFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Sharp } from 'sharp'
import { type Block, createWorker, type Line, OEM, type OutputFormats, type Page, PSM } from 'tesseract.js'
import { sumOf } from '../../../../../../shared/basics/sum-of'
import type { PictureSize } from '../../../picture-tools'
import { openPicture } from './open-picture'
import { readsAcross } from './reads-across'
import { sharp } from './sharp'
import { tiltOf } from './tilt'
import { trustedLines } from './trusted-lines'

/** In this order: with Chinese first, English words come out with wrong letters and capitals. */
const LANGUAGES = ['eng', 'chi_sim']

/** A page at about 250 dpi, and at 150. More shows no more, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = Object.freeze({ text: 6_000_000, places: 2_200_000 })

/** Per cent of confidence, and the part of a text that must have it. Rows with rules between their cells have not. */
const CLEAR = Object.freeze({ confidence: 85, share: 0.75 })

export async function recognizeText(
  { path }: { readonly path: string },
  workFolder: string,
): Promise<readonly string[]> {
  const [picture, engine] = await Promise.all([onWhitePaper(path).then(levelled), startEngine(workFolder)])
  const small = await atMost(sharp(picture), await sharp(picture).metadata(), MAX_PIXELS.places).toBuffer()
  const run = async (mode: PSM, image: Buffer, output: Partial<OutputFormats>) => {
    await engine.setParameters({ tessedit_pageseg_mode: mode })
    return (await engine.recognize(image, {}, { text: false, ...output })).data
  }
  /** Far quicker than reading the lines. */
  const placesOfLines = async (mode: PSM) => {
    const layout = await run(mode, small, { layoutBlocks: true })
    // The engine's published types leave it out.
    const { layoutBlocks } = layout as Page & { readonly layoutBlocks: readonly Block[] | null }
    return linesIn(layoutBlocks).map(({ bbox }) => bbox)
  }

  if (readsAcross(await placesOfLines(PSM.AUTO), await placesOfLines(PSM.SPARSE_TEXT))) {
    const rows = linesIn((await run(PSM.SINGLE_BLOCK, picture, { blocks: true })).blocks)
    if (isClear(rows)) return indented(trustedLines(rows))
  }
  const { blocks } = await run(PSM.AUTO, picture, { blocks: true })
  return trustedLines(linesIn(blocks)).map(({ text }) => text)
}

function linesIn(blocks: readonly Block[] | null): readonly Line[] {
  return (blocks ?? []).flatMap((block) => block.paragraphs).flatMap(({ lines }) => lines)
}

function isClear(lines: readonly Line[]): boolean {
  const clear = lines.filter(({ confidence }) => confidence >= CLEAR.confidence)
  const length = (some: readonly Line[]) => sumOf(some, ({ text }) => text.length)
  return length(clear) >= CLEAR.share * length(lines)
}

/** A row whose first cells are empty begins further right. */
function indented(lines: readonly Line[]): readonly string[] {
  const left = Math.min(...lines.map(({ bbox }) => bbox.x0))
  const width = sumOf(lines, ({ bbox }) => bbox.x1 - bbox.x0)
  const perPixel = sumOf(lines, ({ text }) => text.trim().length) / width
  return lines.map(({ text, bbox }) => ' '.repeat(Math.round((bbox.x0 - left) * perPixel)) + text.trim())
}

async function levelled(picture: Buffer): Promise<Buffer> {
  const tilt = await tiltOf(picture)
  if (tilt === 0) return picture
  return await sharp(picture).rotate(tilt, { background: 'white' }).png({ compressionLevel: 0 }).toBuffer()
}

async function onWhitePaper(path: string): Promise<Buffer> {
  const { size, decode } = await openPicture(path)
  return await atMost(await decode(), size, MAX_PIXELS.text)
    .flatten({ background: 'white' })
    .toColourspace('b-w')
    .toBuffer()
}

function atMost(picture: Sharp, { width, height }: PictureSize, pixels: number): Sharp {
  const scale = Math.min(1, Math.sqrt(pixels / (width * height)))
  return picture.resize(Math.ceil(width * scale)).png({ compressionLevel: 0 })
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
