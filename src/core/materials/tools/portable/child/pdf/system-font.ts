/**
 * Many Chinese, Japanese and Korean PDFs only name their font. The engine sees no disk and has no such font of
 * its own, so their pages would come out blank: it is handed one of the system's when it asks.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { allocate, memoryOf, type Pdfium } from './pdfium-memory'

/** Shift JIS, Hangul, GB 2312 and Big5, by the numbers that Windows gave them. */
const EAST_ASIAN_CHARSETS = [128, 129, 134, 136]
/** For systems without fontconfig. */
const KNOWN_FONTS = [
  '/System/Library/Fonts/Supplemental/Arial Unicode.ttf',
  '/System/Library/Fonts/Hiragino Sans GB.ttc',
  '/System/Library/Fonts/STHeiti Light.ttc',
  'C:\\Windows\\Fonts\\msyh.ttc',
]
const THE_FONT = 1
const WHOLE_FILE = 0

export function offerSystemFont(engine: Pdfium): void {
  let font: Buffer | null | undefined

  function mapFont(_self: number, _weight: number, _italic: number, charset: number): number {
    if (!EAST_ASIAN_CHARSETS.includes(charset)) return 0
    if (font === undefined) font = readSystemFont()
    return font === null ? 0 : THE_FONT
  }

  /** Called first without room, to learn the size. */
  function fontData(_self: number, _font: number, table: number, address: number, room: number): number {
    if (!font || table !== WHOLE_FILE) return 0
    if (address !== 0 && room >= font.length) memoryOf(engine).set(font, address)
    return font.length
  }

  const callback = (run: (...args: number[]) => number, argumentCount: number): number =>
    engine.pdfium.addFunction(run, 'i'.repeat(1 + argumentCount))
  // The engine's record of font callbacks, in its order; 0 for one that is not offered.
  const fields = Object.values({
    version: 1,
    release: 0,
    listFonts: 0,
    mapFont: callback(mapFont, 7),
    fontByName: 0,
    fontData: callback(fontData, 5),
    faceName: 0,
    fontCharset: 0,
    deleteFont: 0,
  })
  const record = allocate(engine, 4 * fields.length)
  memoryOf(engine).set(new Uint8Array(Uint32Array.from(fields).buffer), record)
  engine.FPDF_SetSystemFontInfo(record)
}

function readSystemFont(): Buffer | null {
  const path = KNOWN_FONTS.find(existsSync) ?? fontconfigMatch()
  return path && existsSync(path) ? readFileSync(path) : null
}

function fontconfigMatch(): string | null {
  const args = ['--format=%{file}', 'sans-serif:lang=zh-cn']
  return spawnSync('fc-match', args, { encoding: 'utf8', timeout: 5_000 }).stdout
}
