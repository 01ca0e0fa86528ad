/**
 * Writes a formula on one line, where brackets tell how far a bar or a root reaches. Word and MathML have the same parts
 * under other names, and MathML tells some of them by their place alone.
 */
import { raisedDigits } from '../../shared/basics/raised-digits'

/** What is not in the text of a part, by Word's names: brackets, what parts a list, the sign of a sum, a root's degree. */
type Signs = Partial<Record<'begChr' | 'endChr' | 'sepChr' | 'chr' | 'deg', string | undefined>>

type Part = {
  readonly name: string
  /** What it is to the part around it, by Word's name. */
  readonly role: string
  readonly signs: Signs
  /** How many parts it has had so far. */
  count: number
  text: string
  /** The last piece of the text, if that is short. */
  end: string
}

const ROLES: Readonly<Record<string, readonly string[]>> = Object.freeze({
  ...{ mfrac: ['num', 'den'], mroot: ['e', 'deg'], msup: ['e', 'sup'], mover: ['e', 'sup'] },
  ...{
    msub: ['e', 'sub'],
    munder: ['e', 'sub'],
    msubsup: ['e', 'sub', 'sup'],
    munderover: ['e', 'sub', 'sup'],
  },
})
/** What stands between the parts of a list or a table. */
const BETWEEN: Readonly<Record<string, string>> = Object.freeze({
  ...{ d: '|', mfenced: ',', mr: ' ', mtr: ' ', m: '; ', mtable: '; ', eqArr: '; ', func: ' ' },
})

/** What nests deeper is written as if it were no part. */
const DEEPEST = 100
/** Only short pieces are looked at: to search all the text at each level would take long. */
const SHORT = 100
/** A word or a number, with its exponent, or something in brackets. */
const SINGLE = /^(?:(?:\p{L}+|[\d.,]+)[\p{No}⁻]*|\([^()]*\))$/u

export class Formula {
  readonly #open: Part[] = []

  get isOpen(): boolean {
    return this.#open.length > 0
  }

  open(name: string, signs: Signs = {}): void {
    const around = this.#open.at(-1)
    const role = (around && ROLES[around.name]?.[around.count++]) ?? ''
    if (this.#open.length < DEEPEST) this.#open.push({ name, role, signs, count: 0, text: '', end: '' })
  }

  /** Of the open part. */
  setSign(name: keyof Signs, sign: string): void {
    const part = this.#open.at(-1)
    if (part) part.signs[name] = sign
  }

  /** Gives the text back when no formula is open. */
  write(text: string): string {
    const part = this.#open.at(-1)
    if (part) add(part, text)
    return part ? '' : text
  }

  /** Closes a part, with those in it whose end tags are missing. Gives the text of the outermost one. */
  close(name: string): string {
    const at = this.#open.findLastIndex((part) => part.name === name)
    return at === -1 ? '' : this.#closeFrom(at)
  }

  end(): string {
    return this.#closeFrom(0)
  }

  #closeFrom(at: number): string {
    let text = ''
    while (this.#open.length > at) {
      const part = this.#open.pop()
      const around = this.#open.at(-1)
      if (!part) break
      text = written(part.role, written(part.name, part.text, part.signs), part.signs)
      if (around && (part.name === 'deg' || part.role === 'deg')) around.signs.deg = text
      else if (around) add(around, text, /^m?f(?:rac)?$/.test(part.name))
    }
    return at === 0 ? text : ''
  }
}

function add(part: Part, text: string, isFraction = false): void {
  if (text === '') return
  const end = text.length > SHORT ? '' : text
  const isApart =
    // The power of one letter would take in the next, and two and a half read 21/2.
    (/[_^/][\p{L}\d]+$/u.test(part.end) && /^[\p{L}\d]/u.test(end)) ||
    (isFraction && /\d$/.test(part.end) && /^\d/.test(end))
  if (part.text !== '') part.text += part.signs.sepChr ?? BETWEEN[part.name] ?? ''
  part.text += isApart ? ` ${text}` : text
  part.end = end
}

/** `kind`: the name or the role of a part. */
function written(kind: string, text: string, signs: Signs): string {
  switch (kind) {
    case 'd':
    case 'mfenced':
      return `${signs.begChr ?? '('}${text}${signs.endChr ?? ')'}`
    case 'nary':
      return `${signs.chr ?? '∫'}${text}`
    // The source of the formula, which may stand beside it.
    case 'annotation':
    case 'annotation-xml':
      return ''
  }
  if (text === '') return ''
  switch (kind) {
    case 'num':
      return grouped(text)
    case 'den':
      return `/${grouped(text)}`
    case 'rad':
    case 'msqrt':
    case 'mroot':
      return `${signs.deg ?? ''}√${grouped(text)}`
    case 'sup':
    case 'deg':
      return isShort(text, /^[-+−]?\d+$/) ? raisedDigits(text) : script('^', text)
    case 'sub':
    case 'lim':
      return isShort(text, /^\d+$/) ? loweredDigits(text) : script('_', text)
    case 'acc':
      return text + (signs.chr ?? '\u0302')
    case 'bar':
      return `${text}¯`
    default:
      return text
  }
}

/** A look at a long text would copy it together anew at each level. */
function isShort(text: string, form: RegExp): boolean {
  return text.length <= SHORT && form.test(text)
}

function grouped(text: string): string {
  return isShort(text, SINGLE) ? text : `(${text})`
}

/** Signs without a letter or digit, as a prime or an accent, say what they are. */
function script(mark: string, text: string): string {
  return isShort(text, /^[^\p{L}\p{N}]*$/u) ? text : mark + grouped(text)
}

function loweredDigits(text: string): string {
  return text.replace(/\d/g, (digit) => String.fromCharCode(0x2080 + Number(digit)))
}
