/** The text of a page as the scan meets it, and which part of that text the page is about. */
import { MergedCells } from './merged-cells'
import { Divisions, Elements } from './page-elements'
import { PageLines } from './page-lines'
import type { ScannedTag, TextRange } from './tag-scanner'
import { BLOCK_TAGS, separatorOf } from './tidy-text'

/** The shortest text that counts as a story, or as a page. */
export const MIN_READABLE_CHARS = 80

/** Comments and teasers are articles too, and a main element may hold none of the story. */
const STORY_SHARE_OF_PROSE = 1 / 3

/** The division with this much of the prose is what the page is about, with every list of links in it. */
const CORE = Object.freeze({ tags: new Set(['div', 'section', 'td']), shareOfProse: 3 / 4 })

/** How the characters below are read aloud. The end tags may be left out. */
const READINGS = new Set(['rt', 'rp'])
/** What stands in these is no part of the text. */
const DROP_TAGS = new Set(['template', 'svg', 'canvas', 'nav', 'head', ...READINGS])
const PIECES_PER_PART = 4096

export class PageOutline {
  /** Pieces are joined into parts on the way, so that no single join has millions to do. */
  readonly #parts: string[] = []
  #pieces: string[] = []
  #length = 0

  /** How many elements of each dropped kind are open; a kind with none has no entry. */
  readonly #dropped = new Map<string, number>()
  readonly #lines = new PageLines()
  readonly #merged = new MergedCells()
  readonly #articles = new Elements()
  readonly #mains = new Elements()
  readonly #divisions = new Divisions(CORE.shareOfProse)
  /** Footers and side columns. */
  readonly #besides = new Elements()
  #inLink = false
  #bodyStart: number | undefined
  #bodyEnd: number | undefined

  get dropping(): boolean {
    return this.#dropped.size > 0
  }

  /** Whether the scan is inside an article or a main element. */
  get inContent(): boolean {
    return this.#articles.depth > 0 || this.#mains.depth > 0
  }

  /** Outermost articles that were closed. */
  get articleCount(): number {
    return this.#articles.closed
  }

  addText(text: string): void {
    if (text === '' || this.dropping) return
    this.#lines.addText(text, this.#inLink || this.#besides.depth > 0)
    this.#append(text)
  }

  addTag(tag: ScannedTag): void {
    this.#followDropped(tag)
    const separator = this.#merged.meet(tag) + separatorOf(tag)
    if (separator === '\n') this.#endLine()
    this.#followPlace(tag)
    if (separator !== '' && !this.dropping) this.#append(separator)
  }

  /** The article or else the main element that tells the page's story; without one, the body but for its menus. */
  chosenText(): string {
    this.#endLine()
    this.#lines.endMenu()
    const { prose } = this.#lines
    const whole = [...this.#parts, ...this.#pieces].join('')
    for (const { fullest } of [this.#articles, this.#mains]) {
      if (fullest === null || fullest.prose < STORY_SHARE_OF_PROSE * prose) continue
      const story = whole.slice(fullest.from, fullest.to)
      if (story.trim().length >= MIN_READABLE_CHARS) return story
    }

    const body = { from: this.#bodyStart ?? 0, to: this.#bodyEnd ?? whole.length }
    return textOutside(this.#menusAround(this.#divisions.innermost(prose) ?? body), whole, body)
  }

  /** None on a page that is mostly links: it is about them. */
  #menusAround(core: TextRange): TextRange[] {
    const { menus, menuChars, prose } = this.#lines
    return menuChars > prose ? [] : menus.filter(({ from, to }) => to <= core.from || from >= core.to)
  }

  #append(text: string): void {
    this.#length += text.length
    if (this.#pieces.push(text) < PIECES_PER_PART) return
    this.#parts.push(this.#pieces.join(''))
    this.#pieces = []
  }

  #endLine(): void {
    const prose = this.#lines.endLine(this.#length)
    this.#articles.addProse(prose)
    this.#mains.addProse(prose)
  }

  #followPlace(tag: ScannedTag): void {
    const { name, closing } = tag
    if (name === 'a') this.#inLink = tag.attributes.has('href')
    else if (name === 'article') this.#articles.meet(tag, this.#length)
    else if (name === 'main') this.#mains.meet(tag, this.#length)
    else if (name === 'aside' || name === 'footer') this.#besides.meet(tag, this.#length)
    else if (CORE.tags.has(name)) this.#divisions.meet(tag, this.#length, this.#lines.prose)
    else if (name === 'body' && !closing) this.#bodyStart ??= this.#length
    else if (name === 'body' && this.#bodyStart !== undefined) this.#bodyEnd ??= this.#length
  }

  #followDropped({ name, closing, selfClosing }: ScannedTag): void {
    if (this.dropping && !closing && (name === 'body' || BLOCK_TAGS.has(name))) {
      // The end tag of a head may be left out, and no drawing holds a paragraph.
      this.#dropped.delete('head')
      this.#dropped.delete('svg')
    }
    if (READINGS.has(name) || name === 'ruby' || name === 'rb') {
      for (const reading of READINGS) this.#dropped.delete(reading)
    }
    if (!DROP_TAGS.has(name) || (selfClosing && !closing)) return
    const open = (this.#dropped.get(name) ?? 0) + (closing ? -1 : 1)
    if (open > 0) this.#dropped.set(name, open)
    else this.#dropped.delete(name)
  }
}

/** `ranges` are in order and apart. */
function textOutside(ranges: readonly TextRange[], text: string, { from, to }: TextRange): string {
  const kept: string[] = []
  let at = from
  for (const range of ranges) {
    if (range.from > at) kept.push(text.slice(at, Math.min(to, range.from)))
    at = Math.max(at, range.to)
  }
  return kept.join('') + text.slice(at, Math.max(at, to))
}
