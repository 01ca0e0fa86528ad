/** Follows the elements of a page while it is scanned, and finds those that hold its prose. */
import type { ScannedTag, TextRange } from './tag-scanner'

/** Browsers nest no deeper. */
const MOST_OPEN = 512

type Stretch = TextRange & { readonly prose: number }

/** Elements of one kind, of which only the outermost count. */
export class Elements {
  depth = 0
  closed = 0
  /** The one with the most prose outside the elements within it; of equals the longest, and of those the first. */
  fullest: (Stretch & { readonly ownProse: number }) | null = null

  #from = 0
  #prose = 0
  #ownProse = 0

  addProse(chars: number): void {
    if (this.depth > 0) this.#prose += chars
    if (this.depth === 1) this.#ownProse += chars
  }

  meet({ closing }: ScannedTag, position: number): void {
    if (closing && this.depth === 0) return
    this.depth += closing ? -1 : 1
    if (this.depth === 0) this.#close(position)
    else if (!closing && this.depth === 1) {
      this.#from = position
      this.#prose = 0
      this.#ownProse = 0
    }
  }

  #close(to: number): void {
    const element = { from: this.#from, to, prose: this.#prose, ownProse: this.#ownProse }
    const best = this.fullest ?? { from: 0, to: 0, ownProse: 0 }
    const ahead = element.ownProse - best.ownProse || to - element.from - (best.to - best.from)
    if (ahead > 0) this.fullest = element
    this.closed += 1
  }
}

/** Elements that only divide a page. A closing tag ends the last one that is open, whatever its name. */
export class Divisions {
  readonly #share: number
  readonly #open: { readonly from: number; readonly proseBefore: number }[] = []
  /** How many are open within the innermost that is followed. */
  #deeper = 0
  /** Each held its share when it ended, and more prose than the one before. */
  readonly #full: Stretch[] = []

  /** `share` is how much of the page's prose a division must hold. */
  constructor(share: number) {
    this.#share = share
  }

  /** `proseBefore` is all the prose of the page so far. */
  meet({ closing }: ScannedTag, position: number, proseBefore: number): void {
    if (!closing && this.#open.length < MOST_OPEN) this.#open.push({ from: position, proseBefore })
    else if (!closing) this.#deeper += 1
    else if (this.#deeper > 0) this.#deeper -= 1
    else this.#close(position, proseBefore)
  }

  #close(position: number, proseBefore: number): void {
    const opened = this.#open.pop()
    if (opened === undefined) return
    const prose = proseBefore - opened.proseBefore
    if (prose >= this.#share * proseBefore && prose > (this.#full.at(-1)?.prose ?? 0)) {
      this.#full.push({ from: opened.from, to: position, prose })
    }
  }

  /** The innermost division that holds its share of all the prose. */
  innermost(prose: number): TextRange | null {
    return this.#full.find((division) => division.prose >= this.#share * prose) ?? null
  }
}
