/** Tells the lines of a page apart: the prose of stories, and menus, whatever elements they are built with. */
import type { TextRange } from './tag-scanner'

/** A line of this length is taken for sentences; Chinese ones are short. */
const PROSE_CHARS = 40
/** So many lines in a row that are nothing but links, save for a bullet or a bar, are a menu. */
const MENU = Object.freeze({ lines: 8, strayChars: 3 })

export class PageLines {
  /** What stands beside a story, in order and apart from each other. */
  readonly besides: TextRange[] = []
  /** Characters of all menus. */
  menuChars = 0

  #lineStart = 0
  #plain = 0
  #linked = 0
  /** The lines of links that may become a menu. */
  #links = { from: 0, lines: 0, chars: 0 }

  addText(text: string, inLink: boolean): void {
    const { length } = text.trim()
    if (inLink) this.#linked += length
    else this.#plain += length
  }

  /** Ends the line at this place in the page's text, and answers how many characters of prose it has. */
  endLine(at: number): number {
    const [plain, linked] = [this.#plain, this.#linked]
    if (plain > MENU.strayChars) this.endMenu()
    else if (linked > 0) {
      const { from, lines, chars } = this.#links
      this.#links = { from: lines === 0 ? this.#lineStart : from, lines: lines + 1, chars: chars + linked }
    }
    this.#lineStart = at
    this.#plain = 0
    this.#linked = 0
    return plain < PROSE_CHARS ? 0 : plain
  }

  endMenu(): void {
    const { from, lines, chars } = this.#links
    if (lines >= MENU.lines) {
      this.besides.push({ from, to: this.#lineStart })
      this.menuChars += chars
    }
    this.#links = { from: 0, lines: 0, chars: 0 }
  }

  /** For an element that stands beside a story. Menus end where it begins and where it ends. */
  addBeside(element: TextRange): void {
    while ((this.besides.at(-1)?.from ?? -1) >= element.from) this.besides.pop()
    this.besides.push(element)
  }
}
