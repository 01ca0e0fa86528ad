/** The amounts of a text, each whole: number or range, with its scale and its unit, as "$5 million" or "4 to 6 hours". */
import { NUMBER_OF, ONE_WORDS, SCALE_OF, UNIT_OF } from './units'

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
    .map((word) => word.replace('$', String.raw`\$`))
    .join('|')

const BLANK = String.raw`[ \u00a0\u202f]`
/** Han goes on without a blank before and behind a number. */
const BEGINS = String.raw`(?<![\p{Script=Latin}\d_])`
const ENDS = String.raw`(?!\p{Script=Latin})`
const SCALE = `(?:${anyOf(SCALE_OF.keys())})${ENDS}`
const UNIT = `(?:${anyOf(UNIT_OF.keys())})${ENDS}`
const DECIMAL = String.raw`\d+(?:[.,'’\u00a0\u202f]\d+)*`
/** A date, a time, a fraction and "4-6" are one number each. */
const DIGITS = `${DECIMAL}(?:[-:/]${DECIMAL})*`
const NUMBER_WORD = `(?:${anyOf([...NUMBER_OF.keys(), ...ONE_WORDS])})${ENDS}`
const HAN_DIGITS = '一二两三四五六七八九十'
/** "一" and its like are numbers only before what they count. */
const HAN_NUMBER = `(?<![${HAN_DIGITS}])[${HAN_DIGITS}]+(?=${BLANK}?(?:${SCALE}|${UNIT}))`
const number = (name: string) =>
  `(?<${name}>${BEGINS}(?:${DIGITS}|${NUMBER_WORD})|${HAN_NUMBER})(?:${BLANK}?(?<${name}Scale>${SCALE}))?`
const TO = `(?:${BLANK}?[-–—~～至到]${BLANK}?|${BLANK}(?:to|or|bis|oder|à|ou|a|o)${BLANK})`
const AMOUNT = new RegExp(
  `(?<sign>[$€£¥]${BLANK}?)?${number('low')}(?:${TO}${number('high')})?(?:(?:${BLANK}|-)?(?<unit>${UNIT}))?`,
  'giu',
)
const NEXT_WORD = /^[\s*_]*([\p{L}]+)/u

/** Three digits are rarely the same by chance. Fewer say little without what they count. */
const TELLING_DIGITS = 3

export function amountsIn(text: string): Amount[] {
  return [...text.matchAll(AMOUNT)].map(({ 0: written, index: start, groups = {} }) => {
    const { sign, low = '', high } = groups
    const end = start + written.length
    const unit = sign ? sign.charAt(0) : (UNIT_OF.get(groups['unit']?.toLowerCase() ?? '') ?? null)
    return {
      start,
      end,
      value: [scaled(low, groups['lowScale']), ...(high ? [scaled(high, groups['highScale'])] : [])].join(
        '-',
      ),
      unit,
      counted: unit === null ? (NEXT_WORD.exec(text.slice(end, end + 40))?.[1]?.toLowerCase() ?? '') : '',
      isArticle: high === undefined && ONE_WORDS.has(low.toLowerCase()) && (groups['unit'] ?? '').length < 2,
    }
  })
}

/** The amounts of a text that the other one has not. */
export function amountsBeyond(text: string, known: string): Amount[] {
  const others = amountsIn(known)
  return amountsIn(text).filter((amount) => !others.some((other) => isSameAmount(amount, other)))
}

export function isSameAmount(one: Amount, other: Amount): boolean {
  if (one.value !== other.value) return false
  if (one.unit !== null && other.unit !== null) return one.unit === other.unit
  if (isTelling(one)) return true
  if (one.unit !== other.unit) return false
  // "Tablet" and "tablets" are the same.
  return one.counted === other.counted || (one.counted !== '' && isBegunBy(one.counted, other.counted))
}

export function isTelling({ value }: Pick<Amount, 'value'>): boolean {
  return value.replace(/\D/g, '').length >= TELLING_DIGITS
}

function isBegunBy(one: string, other: string): boolean {
  return other !== '' && (one.startsWith(other) || other.startsWith(one))
}

function scaled(written: string, scale = ''): string {
  const number = written.toLowerCase().replace(EACH_DECIMAL, plainNumber)
  const count = NUMBER_OF.get(number) ?? (ONE_WORDS.has(number) ? 1 : (hanNumber(number) ?? number))
  const value = Number(count) * Number(SCALE_OF.get(scale.toLowerCase()) ?? 1)
  // What has several numbers, such as a date, is compared as it stands.
  return Number.isNaN(value) ? number : String(Number(value.toPrecision(12)))
}

const EACH_DECIMAL = new RegExp(DECIMAL, 'g')
const THOUSANDS = /[.,'’\u00a0\u202f](?<=[1-9]\d*.)(?=\d{3}(?!\d))/g

function plainNumber(written: string): string {
  return written.replace(THOUSANDS, '').replace(/[,'’]/g, '.')
}

/** Up to 99, such as "二十五". */
function hanNumber(written: string): number | null {
  const digitOf = (letter = '') => (letter === '两' ? 2 : HAN_DIGITS.replace('两', '').indexOf(letter) + 1)
  const [tens, ones] = written.split('十')
  if (![...written].every((letter) => HAN_DIGITS.includes(letter))) return null
  return ones === undefined
    ? digitOf(tens)
    : (tens === '' ? 1 : digitOf(tens)) * 10 + (ones === '' ? 0 : digitOf(ones))
}
