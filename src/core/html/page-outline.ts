/** The text of a page as the scan meets it, and where in that text its articles, main element and body lie. */
import type { ScannedTag, TextRange } from './tag-scanner'
import { BLOCK_TAGS, separatorOf } from './tidy-text'

/** The shortest text that counts as an article, or as a page. */
export const MIN_READABLE_CHARS = 80

/** What stands in these is no part of the text. */
const DROP_TAGS = new Set(['template', 'svg', 'canvas', 'nav', 'head'])
const PIECES_PER_PART = 4096

/** Follows elements of one name, of which only the outermost count. */
class Nesting {
  depth = 0
  #start = 0

  /** Answers the range of an outermost element when the tag closes one. */
  meet({ closing }: ScannedTag, position: number): TextRange | null {
    if (!closing) {
      if (this.depth === 0) this.#start = position
      this.depth += 1
      return null
    }
    if (this.depth === 0) return null
    this.depth -= 1
    return this.depth === 0 ? { from: this.#start, to: position } : null
  }
}

export class PageOutline {
  /** Outermost articles that were closed. */
  articleCount = 0

  /** Pieces are joined into parts on the way, so that no single join has millions to do. */
  readonly #parts: string[] = []
  #pieces: string[] = []
  #length = 0

  /** How many elements of each dropped kind are open; a kind with none has no entry. */
  readonly #dropped = new Map<string, number>()
  readonly #articles = new Nesting()
  readonly #mains = new Nesting()
  #longestArticle: TextRange | null = null
  #main: TextRange | null = null
  #bodyStart: number | undefined
  #bodyEnd: number | undefined

  get dropping(): boolean {
    return this.#dropped.size > 0
  }

  /** Whether the scan is inside an article or the first main element. */
  get inContent(): boolean {
    return this.#articles.depth > 0 || this.#mains.depth > 0
  }

  addText(text: string): void {
    if (text === '' || this.dropping) return
    this.#length += text.length
    if (this.#pieces.push(text) < PIECES_PER_PART) return
    this.#parts.push(this.#pieces.join(''))
    this.#pieces = []
  }

  addTag(tag: ScannedTag): void {
    this.#followDropped(tag)
    if (tag.name === 'article') this.#followArticle(tag)
    else if (tag.name === 'main') this.#main ??= this.#mains.meet(tag, this.#length)
    else if (tag.name === 'body' && !tag.closing) this.#bodyStart ??= this.#length
    else if (tag.name === 'body' && this.#bodyStart !== undefined) this.#bodyEnd ??= this.#length
    this.addText(separatorOf(tag))
  }

  /** The longest article when it has something to say, else the main element, else the body, else everything. */
  chosenText(): string {
    const whole = [...this.#parts, ...this.#pieces].join('')
    const article = this.#longestArticle && whole.slice(this.#longestArticle.from, this.#longestArticle.to)
    if (article !== null && article.trim().length >= MIN_READABLE_CHARS) return article
    return this.#main
      ? whole.slice(this.#main.from, this.#main.to)
      : whole.slice(this.#bodyStart, this.#bodyEnd)
  }

  #followDropped({ name, closing, selfClosing }: ScannedTag): void {
    // The end tag of a head may be left out.
    if (this.dropping && !closing && (name === 'body' || BLOCK_TAGS.has(name))) this.#dropped.delete('head')
    if (!DROP_TAGS.has(name) || (selfClosing && !closing)) return
    const open = (this.#dropped.get(name) ?? 0) + (closing ? -1 : 1)
    if (open > 0) this.#dropped.set(name, open)
    else this.#dropped.delete(name)
  }

  #followArticle(tag: ScannedTag): void {
    const article = this.#articles.meet(tag, this.#length)
    if (article === null) return
    this.articleCount += 1
    const longest = this.#longestArticle
    if (longest === null || article.to - article.from > longest.to - longest.from)
      this.#longestArticle = article
  }
}
