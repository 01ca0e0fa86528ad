/** The text of a page as the scan meets it, and which part of that text the page is about. */
import { PageLines } from './page-lines'
import type { ScannedTag, TextRange } from './tag-scanner'
import { BLOCK_TAGS, separatorOf } from './tidy-text'

/** The shortest text that counts as a story, or as a page. */
export const MIN_READABLE_CHARS = 80

/** Comments and teasers are articles too, and a main element may hold none of the story. */
const STORY_SHARE_OF_PROSE = 1 / 3

/** What stands in these is no part of the text. */
const DROP_TAGS = new Set(['template', 'svg', 'canvas', 'nav', 'head'])
const PIECES_PER_PART = 4096

type Stretch = TextRange & { readonly prose: number; readonly ownProse: number }

/** Follows elements of one kind, of which only the outermost count. */
class Elements {
  depth = 0
  closed = 0
  /** The one with the most prose outside the elements within it; of equals the longest, and of those the first. */
  fullest: Stretch | null = null

  #from = 0
  #prose = 0
  #ownProse = 0

  addProse(chars: number): void {
    if (this.depth > 0) this.#prose += chars
    if (this.depth === 1) this.#ownProse += chars
  }

  /** Answers the range of an outermost element when the tag closes one. */
  meet({ closing }: ScannedTag, position: number): TextRange | null {
    if (closing && this.depth === 0) return null
    this.depth += closing ? -1 : 1
    if (!closing && this.depth === 1) {
      this.#from = position
      this.#prose = 0
      this.#ownProse = 0
    }
    return this.depth === 0 ? this.#close(position) : null
  }

  #close(to: number): Stretch {
    const element = { from: this.#from, to, prose: this.#prose, ownProse: this.#ownProse }
    const best = this.fullest ?? { from: 0, to: 0, ownProse: 0 }
    const ahead = element.ownProse - best.ownProse || to - element.from - (best.to - best.from)
    if (ahead > 0) this.fullest = element
    this.closed += 1
    return element
  }
}

export class PageOutline {
  /** Pieces are joined into parts on the way, so that no single join has millions to do. */
  readonly #parts: string[] = []
  #pieces: string[] = []
  #length = 0

  /** How many elements of each dropped kind are open; a kind with none has no entry. */
  readonly #dropped = new Map<string, number>()
  readonly #lines = new PageLines()
  readonly #articles = new Elements()
  readonly #mains = new Elements()
  readonly #besides = new Elements()
  #prose = 0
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
    this.#lines.addText(text, this.#inLink)
    this.#append(text)
  }

  addTag(tag: ScannedTag): void {
    this.#followDropped(tag)
    const separator = separatorOf(tag)
    if (separator === '\n') this.#endLine()
    this.#followPlace(tag)
    if (separator !== '' && !this.dropping) this.#append(separator)
  }

  /** The article or else the main element that tells the page's story; without one, the body but for its menus. */
  chosenText(): string {
    this.#endLine()
    this.#lines.endMenu()
    const whole = [...this.#parts, ...this.#pieces].join('')
    for (const { fullest } of [this.#articles, this.#mains]) {
      if (fullest === null || fullest.prose < STORY_SHARE_OF_PROSE * this.#prose) continue
      const story = whole.slice(fullest.from, fullest.to)
      if (story.trim().length >= MIN_READABLE_CHARS) return story
    }

    const body = { from: this.#bodyStart ?? 0, to: this.#bodyEnd ?? whole.length }
    const isAboutItsLinks = this.#lines.menuChars > this.#prose
    return textOutside(isAboutItsLinks ? [] : this.#lines.besides, whole, body)
  }

  #append(text: string): void {
    this.#length += text.length
    if (this.#pieces.push(text) < PIECES_PER_PART) return
    this.#parts.push(this.#pieces.join(''))
    this.#pieces = []
  }

  #endLine(): void {
    const prose = this.#lines.endLine(this.#length)
    this.#prose += prose
    this.#articles.addProse(prose)
    this.#mains.addProse(prose)
  }

  #followPlace(tag: ScannedTag): void {
    const { name, closing } = tag
    if (name === 'a') this.#inLink = tag.attributes.has('href')
    else if (name === 'article') this.#articles.meet(tag, this.#length)
    else if (name === 'main') this.#mains.meet(tag, this.#length)
    else if (name === 'aside' || name === 'footer') {
      this.#lines.endMenu()
      const beside = this.#besides.meet(tag, this.#length)
      if (beside !== null) this.#lines.addBeside(beside)
    } else if (name === 'body' && !closing) this.#bodyStart ??= this.#length
    else if (name === 'body' && this.#bodyStart !== undefined) this.#bodyEnd ??= this.#length
  }

  #followDropped({ name, closing, selfClosing }: ScannedTag): void {
    if (this.dropping && !closing && (name === 'body' || BLOCK_TAGS.has(name))) {
      // The end tag of a head may be left out, and no drawing holds a paragraph.
      this.#dropped.delete('head')
      this.#dropped.delete('svg')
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
