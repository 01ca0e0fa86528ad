/** Finds the raised words in a `text`, since "10" with a raised 3 must not read "103". */
import { raisedDigits } from '../../../../shared/basics/raised-digits'
import type { ScannedTag } from '../../../html/tag-scanner'

const SHIFT_IN_STYLE = /(?:^|[;\s])baseline-shift\s*:\s*([^;]{0,80})/i
/** Any unit will do, since a program keeps to one. A list, with a length for each letter, is not followed. */
const LENGTH = /^\s{0,9}([-+]?[\d.]{1,99})[a-z%]{0,9}\s{0,9}$/i
/** Other words may be lifted, too: an amount behind its small currency, or " of 150" and ".00" beside a large figure. */
const EXPONENT = /^[-+\u2010-\u2013\u2212]?\d[^\p{L}]{0,2}$/u
/** What an exponent stands behind. Behind a blank, a currency or an arrow stands an amount. */
const BASE = /[\p{L}\d)\]]\u200b?$/u

/** In a `text`, their words are no part of the line. */
const NOTES = new Set(['title', 'desc'])

/** Raised whatever it says, only lifted above the line, or neither. */
type Height = 'raised' | 'lifted' | null

export class RaisedWords {
  /** The height of the line, and how far below it the next words stand. */
  #line = 0
  #below = 0
  /** Without words in front of them, the lifted ones are the line: so some programs centre a label. */
  #hasWords = false
  #isBase = false
  /** Of each open `tspan`. */
  readonly #heights: Height[] = []

  meet({ name, closing, selfClosing, attributes }: ScannedTag): void {
    if (name === 'text' || NOTES.has(name)) this.#startLine(attributes.get('y'))
    if (name !== 'tspan') return
    if (closing) this.#heights.pop()
    else {
      const height = this.#heightOf(attributes)
      if (!selfClosing) this.#heights.push(height)
    }
  }

  write(text: string): string {
    this.#hasWords ||= text.trim() !== ''
    const height = this.#heights.at(-1)
    const isRaised = height === 'raised' || (height === 'lifted' && this.#isBase && EXPONENT.test(text))
    if (text !== '') this.#isBase = BASE.test(text.slice(-3))
    return isRaised ? raisedDigits(text) : text
  }

  #startLine(y?: string): void {
    if (y !== undefined) this.#line = Number(y)
    this.#below = 0
    this.#hasWords = false
  }

  #heightOf(attributes: ScannedTag['attributes']): Height {
    const placed = this.#placed(attributes)
    const inStyle = SHIFT_IN_STYLE.exec(attributes.get('style') ?? '')?.[1]
    const shift = inStyle ?? attributes.get('baseline-shift') ?? ''
    if (shift.startsWith('super')) return 'raised'
    return this.#hasWords && Number.parseFloat(shift) > 0 ? 'lifted' : placed
  }

  #placed(attributes: ScannedTag['attributes']): Height {
    const [x, y, dy] = [attributes.get('x'), attributes.get('y'), attributes.get('dy')]
    if (x === undefined && y === undefined && dy === undefined) return this.#heights.at(-1) ?? null
    if (x !== undefined || !this.#hasWords) {
      this.#startLine(y)
      return null
    }
    const before = this.#below
    if (y !== undefined) this.#below = Number(y) - this.#line
    if (dy !== undefined) this.#below += Number(LENGTH.exec(dy)?.[1])
    // Behind a lowered word, as in "H₂O", the next ones are lifted back to the line, or near it.
    const moved = this.#below - before
    return moved < 0 && this.#below < moved / 3 ? 'lifted' : null
  }
}
