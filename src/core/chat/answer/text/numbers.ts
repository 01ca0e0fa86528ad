/**
 * The numbers that a text writes: whether they are known from another one, however that writes them, and the text with those
 * masked that are not. Numbers inside web addresses are part of the address.
 */
import { splitAddresses } from '../../../../shared/web-addresses'
import { spelledNumbers } from './spelled-numbers'

/** Stands in a text where a number was taken out. */
const MASK = '…'

/** What can stand for the zeros of a number, as in "70k" and "3万". */
const ZEROS: Readonly<Record<string, number>> = Object.freeze({
  ...{ k: 3, tsd: 3, thousand: 3, tausend: 3, mil: 3, mille: 3, 千: 3 },
  ...{ 万: 4, 萬: 4, 百万: 6, 千万: 7, 亿: 8, 億: 8, 万亿: 12 },
  ...{ m: 6, mn: 6, mln: 6, mio: 6, million: 6, millions: 6, millionen: 6, millones: 6 },
  ...{ b: 9, bn: 9, mrd: 9, mld: 9, milliard: 9, milliards: 9, milliarde: 9, milliarden: 9 },
})

/**
 * With separators, with decimals or without; where more follow, as in a date or in "1,2,3", each is a number by itself.
 * None goes on in the next line or cell.
 */
const DIGITS = [
  String.raw`[0-9]{1,3}([.,'’ \u00a0\u2009\u202f])[0-9]{3}(?:\2[0-9]{3})*(?:[.,][0-9]+)?(?![0-9])`,
  '(?<![0-9][.,])[0-9]+[.,][0-9]+(?![.,]?[0-9])',
  '[0-9]+',
].join('|')
/** The end of a range, which has the zeros for both, as in "60–70k". */
const RANGE_END = String.raw`\s?[-–~～至到]\s?[$€£¥]?[0-9][0-9.,]*`
/** The longer ones first: "千万" begins as "千" does. */
const WORDS = Object.keys(ZEROS).sort((one, other) => other.length - one.length)
const WORD = `(${WORDS.join('|')})(?<![a-z](?=[a-zà-ž]))`

/** A currency sign, the digits and a percent sign, and behind them what stands for the zeros. */
const NUMBER = new RegExp(String.raw`[$€£¥]?(${DIGITS})(?:\s?[%％])?(?=(?:${RANGE_END})?\s?${WORD}|)`, 'gi')

/**
 * The values that the numbers in a text can have: digits and decimal point only, so that "$1,200" and "1200" are the same
 * value, but "3" and "3.0" are not.
 */
export function numbersIn(text: string): string[] {
  return [...figuresIn(text).flatMap(([figure, word]) => valuesOf(figure, word)), ...spelledNumbers(text)]
}

/** Whether all numbers of a text are among the known ones. */
export function numbersAreKnown(text: string, known: ReadonlySet<string>): boolean {
  return figuresIn(text).every(([figure, word]) => isKnown(figure, word, known))
}

/** The text with every number masked that is not known. */
export function maskNumbers(text: string, known: ReadonlySet<string>): string {
  const masked = (whole: string, figure: string, _: string | undefined, word: string | undefined) =>
    isKnown(figure, word, known) ? whole : MASK
  return [...splitAddresses(text)]
    .map((part) => ('address' in part ? part.address : part.text.replace(NUMBER, masked)))
    .join('')
}

function figuresIn(text: string): (readonly [figure: string, word: string | undefined])[] {
  return [...splitAddresses(text)].flatMap((part) =>
    'address' in part
      ? []
      : [...part.text.matchAll(NUMBER)].map(([, figure = '', , word]) => [figure, word] as const),
  )
}

function isKnown(figure: string, word: string | undefined, known: ReadonlySet<string>): boolean {
  return valuesOf(figure, word).some((value) => known.has(value))
}

/** With the comma or the point for the decimals, and with and without the zeros: "m" can also stand for metres. */
function valuesOf(figure: string, word: string | undefined): string[] {
  const digits = figure.replace(/[^0-9.,]|^0+(?=[0-9])/g, '')
  const values = [
    /^[0-9]+(?:,[0-9]{3})*(?:\.[0-9]+)?$/.test(digits) ? digits.replaceAll(',', '') : [],
    /^[0-9]+(?:\.[0-9]{3})*(?:,[0-9]+)?$/.test(digits) ? digits.replaceAll('.', '').replace(',', '.') : [],
  ].flat()
  const zeros = ZEROS[word?.toLowerCase() ?? '']
  return zeros === undefined ? values : [...values, ...values.map((value) => withZeros(value, zeros))]
}

function withZeros(value: string, zeros: number): string {
  const [whole = '', decimals = ''] = value.split('.')
  const moved = whole + decimals.slice(0, zeros).padEnd(zeros, '0')
  const rest = decimals.slice(zeros)
  return moved.replace(/^0+(?=[0-9])/, '') + (rest && `.${rest}`)
}
