/** Tells the lines of a page apart: the prose of stories, and menus, whatever elements they are built with. */
import type { TextRange } from './tag-scanner'

/** A line of this length is taken for sentences; Chinese ones are short. */
const PROSE_CHARS = 40
/** So many lines in a row that are nothing but links, save for a bullet or a bar, are a menu. */
const MENU = Object.freeze({ lines: 4, strayChars: 3 })

export class PageLines {
  /** Characters of prose so far, without those of links. */
  prose = 0
  readonly menus: TextRange[] = []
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

  /** Ends the line at this place in the page's text, and answers how much prose it added. */
  endLine(at: number): number {
    const plain = this.#plain
    const linked = this.#linked
    if (plain + linked === 0) return 0
    if (plain > MENU.strayChars) this.endMenu()
    else if (linked > 0) {
      const { from, lines, chars } = this.#links
      this.#links = { from: lines === 0 ? this.#lineStart : from, lines: lines + 1, chars: chars + linked }
    }
    this.#lineStart = at
    this.#plain = 0
    this.#linked = 0
    const prose = plain < PROSE_CHARS ? 0 : plain
    this.prose += prose
    return prose
  }

  endMenu(): void {
    const { from, lines, chars } = this.#links
    if (lines >= MENU.lines) {
      this.menus.push({ from, to: this.#lineStart })
      this.menuChars += chars
    }
    this.#links = { from: 0, lines: 0, chars: 0 }
  }
}
