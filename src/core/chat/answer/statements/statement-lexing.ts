/**
 * Whether every number and date that a statement writes stands in the passages it quotes. The check is
 * strict: numbers are compared as written, and a form that cannot be read with certainty fails the statement.
 */
import type { NumberCoverage } from '../../../../shared/question/statements'

type NumberScan = {
  /** As written. */
  readonly numbers: ReadonlySet<string>
  /** Year, month and day, joined by "-", without leading zeros. */
  readonly dates: ReadonlySet<string>
  /** There is a number or a date that the scan cannot read. */
  readonly unparsed: boolean
}

export function numberCoverage(statement: string, passages: readonly string[]): NumberCoverage {
  const written = scan(statement)
  if (written.unparsed) return 'unparsed'
  if (written.numbers.size === 0 && written.dates.size === 0) return 'none'

  const quoted = passages.map(scan)
  const covered =
    [...written.numbers].every((number) => quoted.some((passage) => passage.numbers.has(number))) &&
    [...written.dates].every((date) => quoted.some((passage) => passage.dates.has(date)))
  return covered ? 'ok' : 'mismatch'
}

const MONTHS = [
  'january',
  'february',
  'march',
  'april',
  'may',
  'june',
  'july',
  'august',
  'september',
  'october',
  'november',
  'december',
]

/** 1 to 12 for a month's full name or its first three letters, else 0. */
function monthOf(word: string): number {
  const name = word.toLowerCase()
  return MONTHS.findIndex((month) => month === name || month.slice(0, 3) === name) + 1
}

/** Stands for any run of words, so that a word between two numbers keeps them apart. */
const WORDS = ''

/** Numbers with their separators and percent sign, month names, the exponent's "e", and all else but blanks. */
export function lex(text: string): string[] {
  const tokens: string[] = []
  for (const [token] of text.matchAll(/[0-9]+(?:[.,:][0-9]+)*%?|[A-Za-z]+|[^ \t\r\n]/g)) {
    const isOtherWord = /^[A-Za-z]/.test(token) && monthOf(token) === 0 && !isExponentMark(token)
    if (!isOtherWord) tokens.push(token)
    // Words at the start separate nothing.
    else if (tokens.length > 0 && tokens.at(-1) !== WORDS) tokens.push(WORDS)
  }
  return tokens
}

function isExponentMark(token: string): boolean {
  return token === 'e' || token === 'E'
}

function isInteger(token: string): boolean {
  return /^[0-9]+$/.test(token)
}

function startsWithDigit(token: string): boolean {
  return /^[0-9]/.test(token)
}

/** The date in its one form, or null when the calendar has no such day. */
export function date(year: string, month: string, day: string): string | null {
  if (!/^[0-9]{4}$/.test(year) || !isInteger(month) || !isInteger(day)) return null
  const [y, m, d] = [Number(year), Number(month), Number(day)]
  const isLeapYear = (y % 4 === 0 && y % 100 !== 0) || y % 400 === 0
  const monthLengths = [31, isLeapYear ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31]
  const valid = y > 0 && d >= 1 && d <= (monthLengths[m - 1] ?? 0)
  return valid ? `${y}-${m}-${d}` : null
}

export function scan(text: string): NumberScan {
  const tokens = lex(text)
  const numbers = new Set<string>()
  const dates = new Set<string>()
  let unparsed = false
  for (let at = 0; at < tokens.length; ) {
    const written = dateAt(tokens, at)
    if (written !== null) {
      const known = date(written.year, written.month, written.day)
      if (known === null) unparsed = true
      else dates.add(known)
      at += written.length
      continue
    }
    const token = tokens[at] ?? ''
    if (isUnreadable(tokens, at)) unparsed = true
    if (startsWithDigit(token)) numbers.add(token)
    at += 1
  }
  return { numbers, dates, unparsed }
}

type WrittenDate = {
  readonly year: string
  readonly month: string
  readonly day: string
  /** How many tokens it takes. */
  readonly length: number
}

function dateAt(tokens: readonly string[], at: number): WrittenDate | null {
  const [a = '', b = '', c = '', d = '', e = '', f = ''] = tokens.slice(at, at + 6)

  const isNumeric = /^[0-9]{4}$/.test(a) && (b === '-' || b === '/') && d === b
  if (isNumeric && isInteger(c) && isInteger(e)) return { year: a, month: c, day: e, length: 5 }

  const isChinese = b === '年' && d === '月' && f === '日'
  if (isChinese && isInteger(a) && isInteger(c) && isInteger(e))
    return { year: a, month: c, day: e, length: 6 }

  if (isInteger(a) && monthOf(b) > 0 && isInteger(c)) {
    return { year: c, month: String(monthOf(b)), day: a, length: 3 }
  }

  if (monthOf(a) === 0) return null
  const dayAt = b === '.' ? 2 : 1
  const yearAt = tokens[at + dayAt + 1] === ',' ? dayAt + 2 : dayAt + 1
  const day = tokens[at + dayAt] ?? ''
  const year = tokens[at + yearAt] ?? ''
  if (!isInteger(day) || !isInteger(year)) return null
  return { year, month: String(monthOf(a)), day, length: yearAt + 1 }
}

const CHINESE_NUMERAL = /^[零〇一二三四五六七八九十百千两]$/
/** How many tokens after a Chinese numeral its unit is looked for. */
const CHINESE_NUMERAL_REACH = 12

/** Whether a form begins here that writes a number but cannot be compared. */
function isUnreadable(tokens: readonly string[], at: number): boolean {
  const [a = '', b = '', c = '', d = ''] = tokens.slice(at, at + 4)
  if (/^[０-９]/.test(a)) return true
  if (/^[+\-\u2212]$/.test(a) && startsWithDigit(b)) return true
  if (startsWithDigit(a) && isExponentMark(b)) {
    return isInteger(c) || ((c === '+' || c === '-') && isInteger(d))
  }
  if (!CHINESE_NUMERAL.test(a)) return false
  const following = tokens.slice(at + 1, at + 1 + CHINESE_NUMERAL_REACH)
  const unit = following.find((token) => !CHINESE_NUMERAL.test(token))
  return unit !== undefined && /^[年月日号]$/.test(unit)
}
