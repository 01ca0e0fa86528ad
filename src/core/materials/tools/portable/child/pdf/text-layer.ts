/** The text layer of a page, as the engine holds it. */
import type { Box, Placed } from '../../../filled-form'
import { isReadable, isWriting } from '../../../readable-text'
import { memoryOf, type Pdfium, readBox, withMemory } from './pdfium-memory'
import { typesetLetter } from './typeset'

/** `quarters`: by how many it is turned to the right, before the page itself is. */
export type Letter = Placed & { readonly quarters: number }

export class TextLayer {
  readonly text: string
  /** Whether it tells what a person reads on the page. */
  readonly isLegible: boolean
  /** The fonts do not name their letters, but number them as TeX does. */
  readonly isTypeset: boolean
  readonly #handle: number
  readonly #count: number

  constructor(
    private readonly engine: Pdfium,
    private readonly page: number,
  ) {
    this.#handle = engine.FPDFText_LoadPage(page)
    this.#count = Math.max(0, engine.FPDFText_CountChars(this.#handle))
    this.text = this.#wholeText()
    const guesses = this.#guesses()
    const isNamed = isReadable(this.text, guesses.length)
    this.isTypeset = !isNamed && isWriting(guesses)
    this.isLegible = isNamed || this.isTypeset
  }

  close(): void {
    this.engine.FPDFText_ClosePage(this.#handle)
  }

  /** In the order in which the text runs, with the blanks and line ends between them. */
  characters(): readonly Letter[] {
    return Array.from({ length: this.#count }, (_, at) => ({
      text: this.#letter(at),
      box: readBox(this.engine, (address) => this.engine.FPDFText_GetLooseCharBox(this.#handle, at, address)),
      quarters: Math.round(this.engine.FPDFText_GetCharAngle(this.#handle, at) / (Math.PI / 2)),
    }))
  }

  visibleCharacters(): readonly Letter[] {
    const [left, bottom, right, top] = this.#sheet()
    const isVisible = ([x1, y1, x2, y2]: Box) =>
      x1 + x2 > 2 * left && x1 + x2 < 2 * right && y1 + y2 > 2 * bottom && y1 + y2 < 2 * top
    return this.characters().filter(({ text, box }) => text.trim() === '' || isVisible(box))
  }

  hasTextOutside(): boolean {
    const { engine } = this
    const sheet = this.#sheet()
    const runs = Array.from({ length: engine.FPDFText_CountRects(this.#handle, 0, -1) }, (_, at) => at)
    return withMemory(engine, 32, (address) =>
      runs.some((at) => {
        const [left, top, right, bottom] = [0, 8, 16, 24].map((offset) => address + offset)
        engine.FPDFText_GetRect(this.#handle, at, left ?? 0, top ?? 0, right ?? 0, bottom ?? 0)
        const memory = memoryOf(engine)
        const side = (offset: number) => memory.readDoubleLE(address + offset)
        return side(0) < sheet[0] || side(24) < sheet[1] || side(16) > sheet[2] || side(8) > sheet[3]
      }),
    )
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
    return this.engine.FPDFText_HasUnicodeMapError(this.#handle, at) === 1
  }

  #letter(at: number): string {
    return this.isTypeset && this.#isGuess(at) ? typesetLetter(this.#character(at)) : this.#character(at)
  }

  #character(at: number): string {
    return String.fromCodePoint(this.engine.FPDFText_GetUnicode(this.#handle, at))
  }

  #sheet(): Box {
    return readBox(this.engine, (address) => this.engine.FPDF_GetPageBoundingBox(this.page, address))
  }
}
