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
const LINE_THROUGH = /(?:^|[;\s])text-decoration(?:-line)?\s*:[^;]{0,80}\bline-through\b/i
/** They have no end tag, and no words that could be struck. */
const EMPTY = new Set(['br', 'hr', 'img', 'input', 'wbr'])
/** Within struck words. More are left open by mistake. */
const MOST_OPEN = 64

/** The struck element that the scan is in. */
type Strike = {
  readonly name: string
  /** The blocks that are open within it, and the elements of its own name. */
  readonly within: string[]
  /** It has text outside of these blocks, and so stands in a line. */
  inLine: boolean
}

export class Notation {
  #raised = false
  /** The scan is in a link to a place in a page, and has met no text of it yet. */
  #opensNoteLink = false
  readonly #formula = new Formula()
  #strike: Strike | null = null

  /** Gives the formula that ends with this tag. It stands in front of what the tag itself adds. */
  meet(tag: ScannedTag): string {
    const { name, closing, attributes } = tag
    const isBlock = separatorOf(tag) !== ''
    if (!isBlock && (name === 'math' || this.#formula.isOpen)) {
      return this.#shown(meetFormula(this.#formula, tag))
    }
    // An end tag may be missing.
    const formula = isBlock ? this.end() : ''
    if (isBlock) this.#raised = false
    else if (name === 'sup') this.#raised = !closing
    else if (name === 'a') this.#opensNoteLink = attributes.get('href')?.includes('#') ?? false
    if (!EMPTY.has(name)) this.#followStrike(tag, isBlock)
    return formula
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
    const strike = this.#strike
    if (strike === null) return text
    strike.inLine ||= text.trim() !== '' && strike.within.every((name) => name === strike.name)
    return struck(text)
  }

  #followStrike(tag: ScannedTag, isBlock: boolean): void {
    const strike = this.#strike
    if (strike !== null && (isBlock || tag.name === strike.name) && !goesOn(strike, tag, isBlock)) {
      this.#strike = null
    }
    if (this.#strike === null && strikes(tag)) this.#strike = { name: tag.name, within: [], inLine: false }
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

/** By its name or its own style. What a class looks like stands in the page's style sheets, which are not read. */
function strikes({ name, closing, selfClosing, attributes }: ScannedTag): boolean {
  return !closing && !selfClosing && (STRIKES.has(name) || LINE_THROUGH.test(attributes.get('style') ?? ''))
}

/**
 * Its end tag may be missing. Then it ends with the block around it, with the next block after text of its own, or where
 * the next row or item begins. Only a div has its end tag on every page.
 */
function goesOn({ name, within, inLine }: Strike, tag: ScannedTag, isBlock: boolean): boolean {
  if (tag.closing) {
    const opened = within.lastIndexOf(tag.name)
    within.splice(Math.max(0, opened))
    return opened !== -1
  }
  const isNext = isBlock && name !== 'div' && (inLine || tag.name === name)
  return !isNext && within.push(tag.name) <= MOST_OPEN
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
