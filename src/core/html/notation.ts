/**
 * Keeps on the line what a page says by the place of its signs: an exponent reads "10³" and not "103", a fraction
 * "1/2" and not "12", and the raised number of a footnote "[3]".
 */
import { raisedDigits } from '../../shared/basics/raised-digits'
import type { ScannedTag } from './tag-scanner'
import { separatorOf } from './tidy-text'

const NOTE_NUMBER = /^\s*(\d{1,3})\s*$/

export class Notation {
  #raised = false
  /** The scan is in a link to a place in a page, and has met no text of it yet. */
  #opensNoteLink = false
  #formula: Formula | null = null

  meet(tag: ScannedTag): void {
    const { name, closing, attributes } = tag
    if (name === 'math') this.#formula = closing || tag.selfClosing ? null : new Formula()
    else if (name === 'sup') this.#raised = !closing
    else if (name === 'a') this.#opensNoteLink = attributes.get('href')?.includes('#') ?? false
    else if (separatorOf(tag) !== '') {
      // An end tag may be missing.
      this.#raised = false
      this.#formula = null
    } else this.#formula?.meet(tag)
  }

  write(text: string): string {
    if (this.#formula !== null) return this.#formula.write(text)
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

/** Powers and fractions are elements of two parts, each of them one element. */
class Formula {
  /** The open ones, with how many elements are open in each. */
  readonly #parted: { readonly name: string; open: number }[] = []
  #raised = false
  #bar = ''

  meet({ name, closing, selfClosing }: ScannedTag): void {
    const within = this.#parted.at(-1)
    if (!closing) {
      if (within && !selfClosing) within.open += 1
      if (name === 'msup' || name === 'mfrac') this.#parted.push({ name, open: 0 })
      return
    }
    if (name === within?.name) {
      this.#parted.pop()
      this.#raised = false
      this.#bar = ''
    }
    const around = this.#parted.at(-1)
    if (around === undefined) return
    around.open -= 1
    if (around.open > 0) return
    this.#raised = around.name === 'msup'
    this.#bar = around.name === 'mfrac' ? '/' : ''
  }

  write(text: string): string {
    if (text.trim() === '') return ''
    const written = this.#bar + (this.#raised ? raisedDigits(text) : text)
    this.#bar = ''
    return written
  }
}
