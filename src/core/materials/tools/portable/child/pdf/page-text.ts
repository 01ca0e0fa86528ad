/** The text layer of a page, as far as it is what a person sees there. */
import { type Box, filledPage, isFilled, type PageText, type Placed, turned } from '../../../filled-form'
import { isReadable, isWriting } from '../../../readable-text'
import { hasAccents, withAccents } from './accents'
import { hasLigatures, withLigaturesTurned } from './ligatures'
import { memoryOf, type Pdfium, readBox, withMemory } from './pdfium-memory'
import { typesetLetter } from './typeset'

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u
/** The engine turns the brackets of such a text round, though most programs have already done so. */
const TURNED_BRACKETS = /(?<!\S)\)(?=\S)([^()\n]*)(?<=\S)\((?![^\s\p{P}])/gu

/** What the engine gives for a hyphen at a line's end: in a whole text, and as a character. The line end is in it. */
const HYPHEN = Object.freeze({ inText: '\ufffe', alone: '\u0002' })

/** `placed`: what was filled in or typed over the page. */
export function pageText(engine: Pdfium, page: number, placed: readonly Placed[]): PageText {
  const layer = engine.FPDFText_LoadPage(page)
  try {
    const guesses = guessedCharacters(engine, layer)
    const isNamed = isReadable(wholeText(engine, layer), guesses.length)
    const isTypeset = !isNamed && isWriting(guesses)
    const isLegible = isNamed || isTypeset
    if (!isFilled(placed)) return { text: isLegible ? ownText(engine, page, layer, isTypeset) : '' }
    const quarters = engine.FPDFPage_GetRotation(page)
    const asShown = ({ text, box }: Placed) => ({
      text: text.replace(HYPHEN.alone, '-'),
      box: turned(box, quarters),
    })
    const characters = isLegible ? asWritten(visibleCharacters(engine, page, layer, isTypeset)) : []
    const { text, filledIn } = filledPage(characters.map(asShown), placed.map(asShown))
    return { text: tidy(text), ...(filledIn && { filledIn: tidy(filledIn) }) }
  } finally {
    engine.FPDFText_ClosePage(layer)
  }
}

function ownText(engine: Pdfium, page: number, layer: number, isTypeset: boolean): string {
  const whole = wholeText(engine, layer)
  const isCut = hasTextOutside(engine, page, layer)
  if (!isCut && !isTypeset && !hasAccents(whole) && !hasLigatures(whole)) return tidy(whole)
  const characters = isCut
    ? visibleCharacters(engine, page, layer, isTypeset)
    : charactersOf(engine, layer, isTypeset)
  return tidy(
    asWritten(characters)
      .map(({ text }) => text)
      .join(''),
  )
}

/** Letters that the page draws in several parts, or several in one. */
function asWritten(characters: readonly Placed[]): readonly Placed[] {
  return withAccents(withLigaturesTurned(characters))
}

function wholeText(engine: Pdfium, layer: number): string {
  const count = countOf(engine, layer)
  // Room for two UTF-16 units a character, and for the closing zero.
  return withMemory(engine, 4 * count + 2, (address) => {
    const units = engine.FPDFText_GetText(layer, 0, count, address)
    return memoryOf(engine).toString('utf16le', address, address + 2 * Math.max(0, units - 1))
  })
}

/** The glyphs of which the font does not say what they mean. The engine gives their numbers for characters. */
function guessedCharacters(engine: Pdfium, layer: number): string {
  const guesses: string[] = []
  for (let at = countOf(engine, layer) - 1; at >= 0; at -= 1) {
    if (isGuess(engine, layer, at)) guesses.push(String.fromCodePoint(engine.FPDFText_GetUnicode(layer, at)))
  }
  return guesses.join('')
}

function isGuess(engine: Pdfium, layer: number, at: number): boolean {
  return engine.FPDFText_HasUnicodeMapError(layer, at) === 1
}

function hasTextOutside(engine: Pdfium, page: number, layer: number): boolean {
  const sheet = sheetOf(engine, page)
  const runs = Array.from({ length: engine.FPDFText_CountRects(layer, 0, -1) }, (_, at) => at)
  return withMemory(engine, 32, (address) =>
    runs.some((at) => {
      const [left, top, right, bottom] = [0, 8, 16, 24].map((offset) => address + offset)
      engine.FPDFText_GetRect(layer, at, left ?? 0, top ?? 0, right ?? 0, bottom ?? 0)
      const memory = memoryOf(engine)
      const side = (offset: number) => memory.readDoubleLE(address + offset)
      return side(0) < sheet[0] || side(24) < sheet[1] || side(16) > sheet[2] || side(8) > sheet[3]
    }),
  )
}

/** With the blanks and line ends between them. */
function visibleCharacters(
  engine: Pdfium,
  page: number,
  layer: number,
  isTypeset: boolean,
): readonly Placed[] {
  const [left, bottom, right, top] = sheetOf(engine, page)
  const isVisible = ([x1, y1, x2, y2]: Box) =>
    x1 + x2 > 2 * left && x1 + x2 < 2 * right && y1 + y2 > 2 * bottom && y1 + y2 < 2 * top
  return charactersOf(engine, layer, isTypeset).filter(
    ({ text, box }) => text.trim() === '' || isVisible(box),
  )
}

function charactersOf(engine: Pdfium, layer: number, isTypeset: boolean): readonly Placed[] {
  return Array.from({ length: countOf(engine, layer) }, (_, at) => ({
    text: characterAt(engine, layer, at, isTypeset),
    box: readBox(engine, (address) => engine.FPDFText_GetLooseCharBox(layer, at, address)),
  }))
}

/** `isTypeset`: what the font does not say is known from how TeX numbers its letters. */
function characterAt(engine: Pdfium, layer: number, at: number, isTypeset: boolean): string {
  const number = engine.FPDFText_GetUnicode(layer, at)
  return isTypeset && isGuess(engine, layer, at) ? typesetLetter(number) : String.fromCodePoint(number)
}

function sheetOf(engine: Pdfium, page: number): Box {
  return readBox(engine, (address) => engine.FPDF_GetPageBoundingBox(page, address))
}

function countOf(engine: Pdfium, layer: number): number {
  return Math.max(0, engine.FPDFText_CountChars(layer))
}

/** Control characters are glyphs without a meaning. */
function tidy(text: string): string {
  return (RIGHT_TO_LEFT.test(text) ? text.replace(TURNED_BRACKETS, '($1)') : text)
    .replaceAll(HYPHEN.inText, '-\n')
    .replaceAll(HYPHEN.alone, '-\n')
    .replace(/\r\n?/g, '\n')
    .replace(/[^\P{Cc}\n\t]/gu, '')
}
