/** The child's job that reads the text in a picture, English and Chinese, with the installed language data. */
import { copyFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { createWorker, OEM, PSM } from 'tesseract.js'
import { openPicture } from './open-picture'
import { trustedLines } from './trusted-lines'

/** In this order: with Chinese first, English words come out with wrong letters and capitals. */
const LANGUAGES = ['eng', 'chi_sim']

/** A page at about 250 dpi. More reads no better, and the time that a photo takes grows steeply with it. */
const MAX_PIXELS = 6_000_000

export async function recognizeText(
  { path }: { readonly path: string },
  workFolder: string,
): Promise<readonly string[]> {
  const [picture, engine] = await Promise.all([onWhitePaper(path), startEngine(workFolder)])
  const { data } = await engine.recognize(picture, {}, { text: false, blocks: true })
  return trustedLines((data.blocks ?? []).flatMap((block) => block.paragraphs).flatMap(({ lines }) => lines))
}

async function onWhitePaper(path: string): Promise<Buffer> {
  const { size, decode } = await openPicture(path)
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (size.width * size.height)))
  return (await decode())
    .resize(Math.ceil(size.width * scale))
    .flatten({ background: 'white' })
    .toColourspace('b-w')
    .png({ compressionLevel: 0 })
    .toBuffer()
}

/** The engine wants all its languages in one folder, and would download them if it were given none. */
async function startEngine(folder: string) {
  const { resolve } = createRequire(import.meta.url)
  for (const language of LANGUAGES) {
    const file = `${language}.traineddata.gz`
    await copyFile(resolve(`@tesseract.js-data/${language}/4.0.0_best_int/${file}`), join(folder, file))
  }
  const engine = await createWorker(LANGUAGES, OEM.LSTM_ONLY, { langPath: folder, cacheMethod: 'none' })
  // Without the second setting there is a blank between any two Chinese characters.
  await engine.setParameters({ tessedit_pageseg_mode: PSM.AUTO, preserve_interword_spaces: '1' })
  return engine
}
