/** The text layer of a page, as the engine holds it. */
import { drawnSign } from '../../../../documents/symbol-font'
import { type Box, type Placed, turned } from '../../../page-layout/places'
import { isReadable, isWriting } from '../../../readable-text'
import { bareFunctions, boxAt, memoryOf, type Pdfium, readBox, withMemory } from './pdfium-memory'
import { typesetLetter } from './typeset'

/** The share of a letter's box below its line. Fonts disagree on it, and beside the "−" of some a 5 would look raised. */
const BELOW_LINE = 0.2

/** Where fonts of symbols have theirs, in an area without letters. */
const PLACE_OF_SIGN = /[\uf020-\uf0ff]/
const FONT_NAME_BYTES = 100

/** In sizes of its font. A font of many scripts may give its highest letter for the height of all, and lines would overlap. */
const HIGHEST = 1.7

/** `quarters`: by how many it is turned to the right, before the page itself is. */
export type Letter = Placed & { readonly quarters: number }

export class TextLayer {
  /** Whether it tells what a person reads on the page. */
  readonly isLegible: boolean
  /** The fonts do not name their letters, but number them as TeX does. */
  readonly #isTypeset: boolean
  readonly #handle: number
  readonly #count: number
  readonly #functions: ReturnType<typeof bareFunctions>

  constructor(
    private readonly engine: Pdfium,
    private readonly page: number,
  ) {
    this.#functions = bareFunctions(engine)
    this.#handle = engine.FPDFText_LoadPage(page)
    this.#count = Math.max(0, engine.FPDFText_CountChars(this.#handle))
    const guesses = this.#guesses()
    const isNamed = isReadable(this.#wholeText(), guesses.length)
    this.#isTypeset = !isNamed && isWriting(guesses)
    this.isLegible = isNamed || this.#isTypeset
  }

  close(): void {
    this.engine.FPDFText_ClosePage(this.#handle)
  }

  /** In the order in which the text runs, with the blanks and line ends between them. */
  visibleCharacters(): readonly Letter[] {
    const [left, bottom, right, top] = this.#sheet()
    const isVisible = ([x1, y1, x2, y2]: Box) =>
      x1 + x2 > 2 * left && x1 + x2 < 2 * right && y1 + y2 > 2 * bottom && y1 + y2 < 2 * top
    return this.#characters().filter(({ text, box }) => text.trim() === '' || isVisible(box))
  }

  #characters(): readonly Letter[] {
    // Four floats, then two doubles.
    return withMemory(this.engine, 32, (address) =>
      Array.from({ length: this.#count }, (_, at) => {
        const quarters =
          Math.round(this.#functions.FPDFText_GetCharAngle(this.#handle, at) / (Math.PI / 2)) % 4
        return { text: this.#letter(at), box: this.#box(at, quarters, address), quarters }
      }),
    )
  }

  #box(at: number, quarters: number, address: number): Box {
    this.#functions.FPDFText_GetLooseCharBox(this.#handle, at, address)
    this.#functions.FPDFText_GetCharOrigin(this.#handle, at, address + 16, address + 24)
    const memory = memoryOf(this.engine)
    const x = memory.readDoubleLE(address + 16)
    const y = memory.readDoubleLE(address + 24)
    const upright = turned(boxAt(memory, address), 4 - quarters)
    const line = turned([x, y, x, y], 4 - quarters)[1]
    const height = Math.min(upright[3] - upright[1], this.#mostHeight(at, address))
    const bottom = line - BELOW_LINE * height
    return turned([upright[0], bottom, upright[2], bottom + height], quarters)
  }

  #mostHeight(at: number, address: number): number {
    // Only letters that are drawn as pictures have a font without a name, and its size says nothing.
    if (this.#functions.FPDFText_GetFontInfo(this.#handle, at, 0, 0, 0) <= 1) return Infinity
    this.#functions.FPDFText_GetMatrix(this.#handle, at, address)
    const memory = memoryOf(this.engine)
    const scale = Math.hypot(memory.readFloatLE(address + 8), memory.readFloatLE(address + 12))
    return HIGHEST * scale * Math.abs(this.#functions.FPDFText_GetFontSize(this.#handle, at))
  }

  #wholeText(): string {
    // Room for two UTF-16 units a character, and for the closing zero.
    return withMemory(this.engine, 4 * this.#count + 2, (address) => {
      const units = this.engine.FPDFText_GetText(this.#handle, 0, this.#count, address)
      return memoryOf(this.engine).toString('utf16le', address, address + 2 * Math.max(0, units - 1))
    })
  }

  /** The glyphs of which the font does not say what they mean. The engine gives their numbers for characters. */
  #guesses(): string {
    const guesses: string[] = []
    for (let at = 0; at < this.#count; at++) if (this.#isGuess(at)) guesses.push(this.#character(at))
    return guesses.join('')
  }

  #isGuess(at: number): boolean {
    return this.#functions.FPDFText_HasUnicodeMapError(this.#handle, at) === 1
  }

  #letter(at: number): string {
    const character = this.#character(at)
    if (this.#isTypeset && this.#isGuess(at)) return typesetLetter(character)
    return PLACE_OF_SIGN.test(character) ? drawnSign(character, this.#font(at)) : character
  }

  #font(at: number): string {
    return withMemory(this.engine, FONT_NAME_BYTES, (address) => {
      const bytes = this.engine.FPDFText_GetFontInfo(this.#handle, at, address, FONT_NAME_BYTES, 0)
      return bytes > FONT_NAME_BYTES ? '' : memoryOf(this.engine).toString('latin1', address, address + bytes)
    })
  }

  #character(at: number): string {
    return String.fromCodePoint(this.#functions.FPDFText_GetUnicode(this.#handle, at))
  }

  #sheet(): Box {
    return readBox(this.engine, (address) => this.engine.FPDF_GetPageBoundingBox(this.page, address))
  }
}
