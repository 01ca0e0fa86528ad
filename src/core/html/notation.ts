/**
 * Keeps on the line what a page says by the place and the look of its signs: an exponent reads "10³" and not "103", a
 * fraction "1/2" and not "12", the raised number of a footnote "[3]", and struck words are marked.
 */
import { raisedDigits } from '../../shared/basics/raised-digits'
import { Formula } from './formula'
import { struck } from './struck-words'
import type { ScannedTag } from './tag-scanner'
import { separatorOf } from './tidy-text'

const NOTE_NUMBER = /^\s*(\d{1,3})\s*$/
const STRIKES = new Set(['s', 'del', 'strike'])

export class Notation {
  #raised = false
  /** The scan is in a link to a place in a page, and has met no text of it yet. */
  #opensNoteLink = false
  readonly #formula = new Formula()
  #struck = false
  /** How many blocks are open within the struck element. */
  #struckBlocks = 0
  /** It has text outside of them, and so stands in a line. */
  #struckInLine = false

  /** Gives the formula that ends with this tag. It stands in front of what the tag itself adds. */
  meet(tag: ScannedTag): string {
    const { name, closing, attributes } = tag
    if (separatorOf(tag) !== '') {
      // An end tag may be missing.
      const formula = this.end()
      this.#raised = false
      if (this.#struck) this.#followBlocks(tag)
      return formula
    }
    if (name === 'math' || this.#formula.isOpen) return this.#shown(meetFormula(this.#formula, tag))
    if (name === 'sup') this.#raised = !closing
    else if (name === 'a') this.#opensNoteLink = attributes.get('href')?.includes('#') ?? false
    else if (STRIKES.has(name)) {
      this.#struck = !closing
      this.#struckBlocks = 0
      this.#struckInLine = false
    }
    return ''
  }

  /** Gives the formula that is open when the page ends. */
  end(): string {
    return this.#shown(this.#formula.end())
  }

  write(text: string): string {
    if (this.#formula.isOpen) return text.trim() === '' ? '' : this.#formula.write(text)
    return this.#shown(this.#onLine(text))
  }

  #shown(text: string): string {
    if (!this.#struck) return text
    this.#struckInLine ||= this.#struckBlocks === 0 && text.trim() !== ''
    return struck(text)
  }

  /** The end of the block around the struck element ends it too, as does the next block after text of its own. */
  #followBlocks({ name, closing }: ScannedTag): void {
    if (name === 'br' || name === 'hr') return
    if (this.#struckBlocks === 0 && (closing || this.#struckInLine)) this.#struck = false
    else this.#struckBlocks += closing ? -1 : 1
  }

  #onLine(text: string): string {
    if (!this.#raised) {
      this.#opensNoteLink &&= text.trim() === ''
      return text
    }
    const note = this.#opensNoteLink ? NOTE_NUMBER.exec(text)?.[1] : undefined
    this.#opensNoteLink = false
    // Some pages bracket the sign themselves.
    this.#raised = !text.includes('[')
    if (note !== undefined) return `[${note}]`
    return this.#raised ? raisedDigits(text) : text
  }
}

function meetFormula(formula: Formula, { name, closing, selfClosing, attributes }: ScannedTag): string {
  if (!closing) {
    formula.open(name, {
      begChr: attributes.get('open'),
      endChr: attributes.get('close'),
      sepChr: attributes.get('separators')?.slice(0, 1),
    })
  }
  return closing || selfClosing ? formula.close(name) : ''
}
