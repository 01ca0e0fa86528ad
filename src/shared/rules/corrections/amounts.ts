/**
 * The amounts of a text, each whole: number or range, with its scale and its unit, as "$5 million", "4 to 6 hours" or
 * "31 July".
 */
import { hanNumber, plainNumber } from './numbers'
import { MEASURE_OF, MONTH_OF, NUMBER_OF, ONE_WORDS, SCALE_OF, TIMES_OF, UNIT_OF } from './units'

export type Amount = {
  readonly start: number
  readonly end: number
  /** In one form, however it is written: "1.417" and "1,417" are the same. */
  readonly value: string
  readonly unit: string | null
  /** What a number without a unit may count: the word behind it. */
  readonly counted: string
  /** "A" or "one" before no unit that is written out: an amount only opposite another one. */
  readonly isArticle: boolean
}

const anyOf = (words: Iterable<string>) =>
  [...words]
    .sort((one, other) => other.length - one.length)
    .map((word) => word.replace(/[$.]/g, String.raw`\$&`))
    .join('|')

const BLANK = String.raw`[ \u00a0\u202f]`
/** Han goes on without a blank before and behind a number. */
const BEGINS = String.raw`(?<![\p{Script=Latin}\d_])`
const ENDS = String.raw`(?!\p{Script=Latin})`
const SCALE = `(?:${anyOf(SCALE_OF.keys())})${ENDS}`
const UNIT = `(?:${anyOf(UNIT_OF.keys())})${ENDS}`
/** As in "km/h", "mg/dl" and "kWh/100 km". */
const PER = String.raw`(?:\d+${BLANK}?)?(?:${UNIT}|\p{Script=Latin}{1,9}${ENDS})`
const MONTH = `(?:${anyOf(MONTH_OF.keys())})`
const DECIMAL = String.raw`(?:\d+(?:[.,'’\u00a0\u202f]\d+)*(?:${BLANK}?[½¼¾⅓⅔⅛])?|[½¼¾⅓⅔⅛])`
/** A date, a time, a fraction and "4-6" are one number each. */
const DIGITS = `${DECIMAL}(?:[-:/]${DECIMAL})*`
/** As in "am 3. Werktag" and "31. Juli". Elsewhere the point ends a sentence. */
const GERMAN_ORDINAL = String.raw`\d{1,2}\.(?=${BLANK}${MONTH})|(?<=^|\b(?:de[rmns]|die|das|zu[mr]|[ai]m|vom|bis|ab) )\d{1,2}\.(?=${BLANK}\p{L})`
const NUMBER_WORD = `(?:${anyOf([...NUMBER_OF.keys(), ...TIMES_OF.keys(), ...ONE_WORDS])})${ENDS}`
const HAN_DIGIT = '[零〇一二两三四五六七八九十百千万亿]'
const HAN_UNITS = [...UNIT_OF.keys()].filter((unit) => /\p{Script=Han}/u.test(unit))
/** "一" and its like are numbers only before what they count. */
const HAN_NUMBER = `(?<!${HAN_DIGIT})${HAN_DIGIT}+(?=${BLANK}?(?:${anyOf(HAN_UNITS)}))`
const number = (name: string) =>
  `(?<${name}>${BEGINS}(?:${GERMAN_ORDINAL}|${DIGITS}|${NUMBER_WORD})|${HAN_NUMBER})(?:${BLANK}?(?<${name}Scale>${SCALE}))?`
const TO = `(?:${BLANK}?[-–—~～至到]${BLANK}?|${BLANK}(?:to|or|bis|oder|à|ou|a|o)${BLANK})`
const AMOUNT = new RegExp(
  `(?:${BEGINS}(?<sign>[a-z]{0,3}[$€£¥])${BLANK}?|${BEGINS}(?<month>${MONTH})${BLANK})?${number('low')}(?:${TO}${number('high')})?` +
    `(?:(?:${BLANK}|-)?(?<unit>${UNIT})(?<per>/${PER})?|[+])?`,
  'gu',
)
const NEXT_WORD = /^[\s*_]*([\p{L}]+)/u
const NEXT_WORD_MAX = 40

/** Three digits are rarely the same by chance. Fewer say little without what they count. */
const TELLING_DIGITS = 3

export function amountsIn(text: string): Amount[] {
  // A pattern that ignores case takes several times as long to compile. Only "İ" has another length in small letters.
  const small = text.replaceAll('İ', 'i').toLowerCase()
  return [...small.matchAll(AMOUNT)].map(({ 0: written, index: start, groups = {} }) => {
    const { low = '', high, unit: unitWord = '' } = groups
    const end = start + written.length
    const values = [scaled(low, groups['lowScale']), ...(high ? [scaled(high, groups['highScale'])] : [])]
    const unit = unitOf(groups)
    const isOne = high === undefined && ONE_WORDS.has(low)
    return {
      start,
      end,
      value: values.join('-'),
      unit,
      counted: unit === null ? wordAt(small, end) : '',
      isArticle: isOne && unitWord.length < 2,
    }
  })
}

/** The amounts are the same, as far as they say what they count. */
export function isSameAmount(one: Amount, other: Amount): boolean {
  if (one.unit !== null && other.unit !== null) return measureOf(one) === measureOf(other)
  if (one.value !== other.value) return false
  return isTelling(one) || countsTheSame(one, other)
}

export function countsTheSame(one: Amount, other: Amount): boolean {
  if (one.unit !== other.unit) return false
  // "Tablet" and "tablets" are the same.
  return one.counted === other.counted || isBegunBy(one.counted, other.counted)
}

/** As "53" of "52.56". */
export function isRounded(exact: Amount, sought: Amount): boolean {
  const [whole = '', decimals = ''] = sought.value.split('.')
  const isExacter = (exact.value.split('.')[1] ?? '').length > decimals.length && whole.length > 1
  const isUnitSame = exact.unit === null || sought.unit === null || exact.unit === sought.unit
  return (
    isExacter && isUnitSame && Number(Number(exact.value).toFixed(decimals.length)) === Number(sought.value)
  )
}

/** Two measures or sums of money that differ by less than a hundredth, as rounding makes them. */
export function isNearlySame(one: Amount, other: Amount): boolean {
  if (one.unit === null || one.unit !== other.unit || MONTH_UNITS.has(one.unit)) return false
  const [value, given] = [Number(one.value), Number(other.value)]
  return Math.abs(value - given) < ROUNDING * Math.abs(value)
}

const ROUNDING = 0.01
/** "31 July" is a day, and no measure. */
const MONTH_UNITS: ReadonlySet<string> = new Set(MONTH_OF.values())

function measureOf({ value, unit }: Amount): string {
  const [base, factor] = MEASURE_OF[unit ?? ''] ?? [unit, 1]
  const measure = Number(value) * factor
  return `${Number.isNaN(measure) ? value : Number(measure.toPrecision(12))} ${base}`
}

export function isTelling({ value }: Pick<Amount, 'value'>): boolean {
  return value.replace(/\D/g, '').length >= TELLING_DIGITS
}

function isBegunBy(one: string, other: string): boolean {
  return one !== '' && other !== '' && (one.startsWith(other) || other.startsWith(one))
}

function unitOf({ sign, month, low = '', unit = '', per }: Partial<Record<string, string>>): string | null {
  const named = (word = '') => UNIT_OF.get(word)
  const own = sign ?? named(month) ?? (TIMES_OF.has(low) ? 'times' : named(unit))
  return own === undefined ? null : own + (per === undefined ? '' : `/${named(per.slice(1)) ?? per.slice(1)}`)
}

function wordAt(text: string, end: number): string {
  return NEXT_WORD.exec(text.slice(end, end + NEXT_WORD_MAX))?.[1] ?? ''
}

const EACH_DECIMAL = new RegExp(DECIMAL, 'g')

function scaled(word: string, scale = ''): string {
  const number =
    NUMBER_OF.get(word) ??
    TIMES_OF.get(word) ??
    (ONE_WORDS.has(word) ? '1' : (hanNumber(word) ?? digitsOf(word)))
  const value = Number(number) * Number(SCALE_OF.get(scale) ?? 1)
  // What has several numbers, such as a date, is compared as it stands.
  return Number.isNaN(value) ? number : String(Number(value.toPrecision(12)))
}

function digitsOf(word: string): string {
  return word.replace(/\.$/, '').replace(EACH_DECIMAL, plainNumber)
}
